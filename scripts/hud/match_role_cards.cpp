// What matters for who the player is at the moment: pitcher, catcher, batter, or on the bench.
#include "engine/core/text.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/hud/match_ink.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/sign_glyph.h"

using namespace engine;
using namespace match_ink;
using ui_kit::white;

namespace match_graphics {

static std::string_view name_of(int kind) { return pitch_physics::TYPES[size_t(kind)].name; }

Rect sign_card_box(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    if (view.mode != UserMode::pitching || view.phase != MatchPhase::ready || view.call.fingers <= 0) return {};
    constexpr Vec2 SIZE(250, 104);
    const float right = picture.layout.buttons[size_t(MatchButton::pause_match)].rect.position.x - 12;
    return {{right - SIZE.x, 24}, SIZE};
}

void sign_card(const MatchPicture& picture) {
    const Rect card = sign_card_box(picture);
    if (!card.has_area()) return;
    const MatchView::Call& call = picture.view.call;
    Canvas& canvas = picture.canvas;
    canvas.rounded(card, glass(0.8f), 14, white(0.18f), 1);
    sign_glyph::paint(canvas, card.position + Vec2(52, 54), 68, call.fingers);
    constexpr float LEFT = 104, ROOM = 134;
    const auto line = [&](std::string_view words, float size, float down, const Color& color) {
        Line(words, size).fit(ROOM, 0.6f).draw(canvas, card.position + Vec2(LEFT, down), color);
    };
    line(call.by_catcher ? "포수 리드 · 자동 코스" : "포수 추천 사인", 14, 30, ui_kit::MUTED);
    line(name_of(call.kind), 24, 60, ui_kit::ACCENT.lightened(0.25f));
    line(call.direction, 15, 84, ui_kit::WHITE);
}

void called_pitch(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    const bool led = view.mode == UserMode::pitching && view.call.by_catcher && view.call.kind_chosen;
    if (!led || view.phase != MatchPhase::ready) return;
    const Rect card(picture.layout.call_card, {210, 66});
    constexpr float INSET = 16;
    const float room = card.size.x - 2 * INSET;
    picture.canvas.rounded(card, glass(0.8f), 12, white(0.18f), 1);
    Line("포수 사인", 15).fit(room).draw(picture.canvas, card.position + Vec2(INSET, 25), ui_kit::MUTED);
    Line(name_of(view.call.kind), 22).fit(room).draw(picture.canvas, card.position + Vec2(INSET, 51), ui_kit::WHITE);
}

void call_reminder(const MatchPicture& picture) {
    const MatchView::Call& call = picture.view.call;
    if (picture.view.mode != UserMode::catching || call.shown <= 0) return;
    const Rect& mitt = picture.layout.mitt;
    const Vec2 anchor(mitt.centre().x, mitt.position.y - 54);
    const float alpha = float(call.shown);
    const Color color(0.92f, 0.82f, 0.6f, alpha);
    Canvas& canvas = picture.canvas;
    Line words(i18n::translated(name_of(call.kind)) + " · " + i18n::translated(call.direction), 20, ui_kit::bold(),
               false);
    words.fit(mitt.size.x);
    const Vec2 card(std::max(words.width(), 40.0f) + 24, 56);
    canvas.rounded({anchor - Vec2(card.x / 2, 36), card}, glass(0.8f * alpha), 12);  // clay lies behind it
    words.draw(canvas, anchor + Vec2(0, -13), color, Align::middle, 4);
    for (int row = -1; row <= 1; ++row) {
        for (int column = -1; column <= 1; ++column) {
            const bool called = IVec2(column, -row) == call.place;
            const Vec2 at = anchor + Vec2(0, 8) + 7.0f * Vec2(column, row);
            canvas.circle(at, called ? 2.7f : 1.2f, called ? color : white(0.17f / 0.78f * alpha));
        }
    }
}

void batter_countdown(const MatchPicture& picture) {
    constexpr double SECONDS = 4;
    const MatchView& view = picture.view;
    const double left = SECONDS - view.phase_age;
    if (view.mode != UserMode::batting || view.phase != MatchPhase::ready || left <= 0) return;
    const Vec2 size(310, 58);
    const Rect card({(picture.screen.size().x - size.x) / 2, 116}, size);
    Canvas& canvas = picture.canvas;
    canvas.rounded(card, ui_kit::rgb(0x17212b, 0.91f), 2);
    canvas.rect({{card.position.x, card.end().y - 4}, {size.x * float(left / SECONDS), 4}}, ui_kit::ACCENT);
    Line(format("구종 예측  ·  %d", int(std::ceil(left))), 22).fit(size.x - 30).draw_in(canvas, card, ui_kit::WHITE);
}

void swing_word(const MatchPicture& picture) {
    const Timing swing = picture.view.swing;
    if (swing == Timing::none) return;
    const bool on_time = swing == Timing::accurate;
    Line(on_time ? "적절" : words_for(swing), 23, ui_kit::black())
        .draw(picture.canvas, {picture.screen.size().x / 2, 210},
              on_time ? ui_kit::ACCENT.lightened(0.25f) : ui_kit::WHITE, Align::middle, 5);
}

void stamina_card(const MatchPicture& picture) {
    if (picture.view.mode != UserMode::pitching) return;
    constexpr float INSET = 14;
    const Rect& card = picture.layout.pitcher_card;
    const double stamina = picture.view.pitcher.stamina, share = clamp(stamina / 100, 0.0, 1.0);
    Canvas& canvas = picture.canvas;
    canvas.rounded(card, glass(0.62f), 12, white(0.14f), 1);
    Line("체력", 15).fit(130).draw(canvas, card.position + Vec2(INSET, 27), ui_kit::MUTED);
    Line(format("%.0f", stamina), 20, ui_kit::black(), false)
        .draw(canvas, {card.end().x - INSET, card.position.y + 29}, ui_kit::WHITE, Align::end);
    const Rect bar(card.position + Vec2(INSET, 38), {card.size.x - 2 * INSET, 8});
    canvas.rounded(bar, black(0.45f), 4);
    if (share <= 0.01) return;
    const Color color = share > 0.6 ? ui_kit::WHITE : share > 0.35 ? ui_kit::ACCENT : ui_kit::OUT;
    canvas.rounded({bar.position, {std::max(8.0f, bar.size.x * float(share)), bar.size.y}}, color, 4);
}

void rest_card(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    if (view.mode != UserMode::bench) return;
    Canvas& canvas = picture.canvas;
    if (view.message.empty())
        Line("덕아웃", 28, ui_kit::black())
            .draw(canvas, {picture.screen.size().x / 2, 143}, ui_kit::WHITE, Align::middle, 5);
    if (!view.recovered) return;
    const Rect& score = picture.layout.score;
    const Rect card({score.position.x, score.end().y + 16}, {280, 70});
    constexpr float INSET = 16;
    canvas.rounded(card, glass(0.8f), 10, ui_kit::BALL.with_alpha(0.25f), 1);
    Line(format("투수 휴식 · 체력 %.0f%%", view.pitcher.stamina), 18)
        .fit(card.size.x - 2 * INSET)
        .draw(canvas, card.position + Vec2(INSET, 30), ui_kit::WHITE);
    Line(format("이번 공격 회복 +%.0f", *view.recovered), 15)
        .fit(card.size.x - 2 * INSET)
        .draw(canvas, card.position + Vec2(INSET, 54), ui_kit::BALL);
}

}  // namespace match_graphics
