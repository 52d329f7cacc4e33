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
    const Vec2 size = Vec2(250, 104) * growth(picture, 15);
    const float right = picture.layout.buttons[size_t(MatchButton::pause_match)].rect.position.x - 12;
    return {{right - size.x, 24}, size};
}

void sign_card(const MatchPicture& picture) {
    const Rect card = sign_card_box(picture);
    if (!card.has_area()) return;
    const MatchView::Call& call = picture.view.call;
    Canvas& canvas = picture.canvas;
    const float unit = growth(picture, 15);
    canvas.rounded(card, glass(0.8f), 14, white(0.18f), 1);
    sign_glyph::paint(canvas, card.position + unit * Vec2(46, 54), 68 * unit, call.fingers);
    constexpr float LEFT = 88, ROOM = 154;
    const auto line = [&](std::string_view words, float size, float down, const Color& color) {
        Line(words, size * unit).fit(ROOM * unit).draw(canvas, card.position + unit * Vec2(LEFT, down), color);
    };
    line(call.by_catcher ? "포수 리드 · 자동 코스" : "포수 추천 사인", 15, 30, ui_kit::MUTED);
    line(name_of(call.kind), 24, 60, ui_kit::ACCENT.lightened(0.25f));
    line(call.direction, 15, 84, ui_kit::WHITE);
}

void call_reminder(const MatchPicture& picture) {
    const MatchView::Call& call = picture.view.call;
    if (picture.view.mode != UserMode::catching || call.shown <= 0) return;
    const Rect& mitt = picture.layout.mitt;
    const Vec2 anchor(mitt.centre().x, mitt.position.y - 54);
    const float alpha = float(call.shown);
    const Color color(0.92f, 0.82f, 0.6f, alpha);
    Canvas& canvas = picture.canvas;
    Line words(i18n::translated(name_of(call.kind)) + " · " + i18n::translated(call.direction),
               picture.screen.legible(20), ui_kit::bold(), false);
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
    const float unit = growth(picture, 22);
    const Vec2 size = Vec2(310, 58) * unit;
    const Rect card({(picture.screen.size().x - size.x) / 2, 116}, size);
    Canvas& canvas = picture.canvas;
    canvas.rounded(card, ui_kit::rgb(0x17212b, 0.91f), 2);
    canvas.rect({{card.position.x, card.end().y - 4}, {size.x * float(left / SECONDS), 4}}, ui_kit::ACCENT);
    Line(format("구종 예측  ·  %d", int(std::ceil(left))), 22 * unit).fit(size.x - 30).draw_in(canvas, card, ui_kit::WHITE);
}

void swing_word(const MatchPicture& picture) {
    const Timing swing = picture.view.swing;
    if (swing == Timing::none) return;
    const bool on_time = swing == Timing::accurate;
    Line(on_time ? "적절" : words_for(swing), picture.screen.legible(23), ui_kit::black())
        .draw(picture.canvas, {picture.screen.size().x / 2, 210},
              on_time ? ui_kit::ACCENT.lightened(0.25f) : ui_kit::WHITE, Align::middle, 5);
}

void stamina_card(const MatchPicture& picture) {
    if (picture.view.mode != UserMode::pitching) return;
    const float unit = growth(picture, 15), inset = 14 * unit;
    const Rect& place = picture.layout.pitcher_card;
    const Rect card(place.position - Vec2(0, place.size.y * (unit - 1)), place.size * unit);
    const double stamina = picture.view.pitcher.stamina, share = clamp(stamina / 100, 0.0, 1.0);
    Canvas& canvas = picture.canvas;
    canvas.rounded(card, glass(0.62f), 12, white(0.14f), 1);
    Line("체력", 15 * unit).fit(130 * unit).draw(canvas, card.position + Vec2(inset, 27 * unit), ui_kit::MUTED);
    Line(format("%.0f", stamina), 20 * unit, ui_kit::black(), false)
        .draw(canvas, {card.end().x - inset, card.position.y + 29 * unit}, ui_kit::WHITE, Align::end);
    const Rect bar(card.position + Vec2(inset, 38 * unit), {card.size.x - 2 * inset, 8});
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
    const float unit = growth(picture, 15);
    const Rect card({score.position.x, score.end().y + 16}, Vec2(280, 70) * unit);
    constexpr float INSET = 16;
    canvas.rounded(card, glass(0.8f), 10, ui_kit::BALL.with_alpha(0.25f), 1);
    Line(format("투수 휴식 · 체력 %.0f%%", view.pitcher.stamina), 18 * unit)
        .fit(card.size.x - 2 * INSET)
        .draw(canvas, card.position + Vec2(INSET, 30 * unit), ui_kit::WHITE);
    Line(format("이번 공격 회복 +%.0f", *view.recovered), 15 * unit)
        .fit(card.size.x - 2 * INSET)
        .draw(canvas, card.position + Vec2(INSET, 54 * unit), ui_kit::BALL);
}

}  // namespace match_graphics
