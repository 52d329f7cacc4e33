// The match as television frames it: score, count, bases, what is said.
#include "engine/core/text.h"
#include "scripts/hud/match_ink.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/game_keys.h"
#include "scripts/platform/i18n.h"

using namespace engine;
using namespace match_ink;
using ui_kit::white;

namespace match_graphics {

// --- scoreboard

static constexpr float TEAMS_WIDTH = 244, INNING_WIDTH = 64;

static void team_row(const MatchPicture& picture, int team, const Rect& row) {
    const GameState& game = picture.view.game;
    const bool bats = game.half == team;
    const std::string& given = picture.view.teams[size_t(team)];
    Canvas& canvas = picture.canvas;
    if (bats) canvas.rounded(row, white(0.07f), 5);
    canvas.rounded({row.position + Vec2(4, 5), {6, row.size.y - 10}}, team == 0 ? ui_kit::RED : ui_kit::BLUE, 3);
    Line name(given.empty() ? "우리 팀" : given, legible(picture, 20, 14));
    name.fit(142, 1);
    const float middle = row.centre().y;
    name.draw(canvas, {row.position.x + 20, middle + name.font->cap_height(name.size) / 2}, white(bats ? 1 : 0.72f));
    const Line runs(std::to_string(game.score[size_t(team)]), legible(picture, 26, 16), ui_kit::black(), false);
    runs.draw(canvas, {row.end().x - 14, middle + runs.font->cap_height(runs.size) / 2}, white(1), Align::end);
}

static void inning_column(const MatchPicture& picture, const Rect& column) {
    const GameState& game = picture.view.game;
    Canvas& canvas = picture.canvas;
    canvas.rect(column, white(0.06f));
    const bool extra = game.inning > game.regulation_innings, top = game.half == 0;
    const float middle = column.centre().x, up = top ? -1.0f : 1.0f;
    const Vec2 mark(middle, column.position.y + (extra ? 13.0f : 17.0f));
    canvas.polygon({mark + Vec2(-7, -5 * up), mark + Vec2(0, 6 * up), mark + Vec2(7, -5 * up)}, ui_kit::STRIKE);
    const Line inning(std::to_string(game.inning), legible(picture, 26, 16), ui_kit::black(), false);
    const float below = mark.y + 8, above = column.end().y - (extra ? 20.0f : 8.0f);
    inning.draw(canvas, {middle, (below + above + inning.font->cap_height(inning.size)) / 2}, white(1), Align::middle);
    if (!extra) return;
    Line more("연장", legible(picture, 14, 11));
    more.fit(column.size.x - 8).draw(canvas, {column.centre().x, column.end().y - 9}, ui_kit::ACCENT.lightened(0.25f),
                                     Align::middle);
}

static void bases(Canvas& canvas, const GameState& game, const Vec2& middle) {
    constexpr std::array<Vec2, 3> AT{Vec2(16, 5), {0, -11}, {-16, 5}};
    for (size_t base = 0; base < AT.size(); ++base)
        ui_kit::diamond(canvas, middle + AT[base], 10, game.bases[base] >= 0, ui_kit::ACCENT);
}

static void count(const MatchPicture& picture, float middle, float line, float room) {
    struct Group {
        const char* letter;
        int lit, dots;
        Color color;
    };
    const GameState& game = picture.view.game;
    const Group groups[] = {{"B", game.balls, 3, ui_kit::rgb(0x7fd38b)},
                            {"S", game.strikes, 2, ui_kit::rgb(0xf0b24a)},
                            {"O", game.outs, 2, ui_kit::rgb(0xe8735f)}};
    float size = legible(picture, 13, 12), step = legible(picture, 12, 8), radius = legible(picture, 4.6f, 3);
    const Font& font = *ui_kit::bold();
    constexpr float GAP = 8, AFTER_LETTER = 3;
    float width = 2 * GAP;
    for (const Group& group : groups)
        width += font.width(group.letter, size) + AFTER_LETTER + step * float(group.dots);
    if (const float share = room / width; share < 1) size *= share, step *= share, radius *= share, width = room;
    float x = middle - width / 2;
    for (const Group& group : groups) {
        picture.canvas.text({x, line + font.cap_height(size) / 2}, group.letter, font, size, white(0.85f));
        x += font.width(group.letter, size) + AFTER_LETTER;
        for (int dot = 0; dot < group.dots; ++dot, x += step)
            picture.canvas.circle({x + step / 2, line}, radius, dot < group.lit ? group.color : white(0.22f));
        x += GAP;
    }
}

void scoreboard(const MatchPicture& picture) {
    const Rect box = picture.layout.score;
    Canvas& canvas = picture.canvas;
    canvas.rounded({box.position + Vec2(0, 4), box.size}, black(0.25f), 12);
    canvas.rounded(box, ui_kit::NAVY_GLASS, 12, white(0.14f), 1);
    const float high = (box.size.y - 16) / 2;
    for (int team = 0; team < 2; ++team)
        team_row(picture, team, {box.position.x + 6, box.position.y + 8 + high * float(team), TEAMS_WIDTH - 10, high});
    inning_column(picture, {box.position.x + TEAMS_WIDTH, box.position.y + 1, INNING_WIDTH, box.size.y - 2});
    const float middle = (box.position.x + TEAMS_WIDTH + INNING_WIDTH + box.end().x) / 2;
    const float line = box.end().y - 18;
    bases(canvas, picture.view.game, {middle, (box.position.y + line - 8) / 2 + 3});
    count(picture, middle, line, box.end().x - box.position.x - TEAMS_WIDTH - INNING_WIDTH - 20);
}

// --- what stands, and what to do

std::string situation_text(const GameState& game) {
    constexpr std::array OUTS{"무사", "1사", "2사", "2사"};
    std::vector<std::string> taken;
    for (size_t base = 0; base < game.bases.size(); ++base) {
        if (game.bases[base] >= 0) taken.push_back(std::to_string(base + 1));
    }
    const std::string runners = taken.empty()       ? "주자 없음"
                                : taken.size() == 3 ? "만루"
                                                    : join(taken, "·") + "루";
    return i18n::translated(OUTS[size_t(clamp(game.outs, 0, 3))] + ("  " + runners));
}

void situation_line(const MatchPicture& picture) {
    if (picture.view.mode == UserMode::bench) return;
    std::string text = situation_text(picture.view.game);
    if (!picture.faces.hint.empty()) text += "  ·  " + i18n::translated(picture.faces.hint);
    constexpr float GAP = 16, BESIDE = 18;  // to what stands left and right; within
    const float left = picture.layout.score.end().x + GAP;
    const Rect sign = sign_card_box(picture), pause = picture.layout.buttons[size_t(MatchButton::pause_match)].rect;
    const float right = (sign.has_area() ? sign : pause).position.x - GAP;
    Line line(text, legible(picture, 16, 12), ui_kit::bold(), false);
    line.fit(right - left - 2 * BESIDE);
    const Vec2 size(line.width() + 2 * BESIDE, std::max(36.0f, line.size + 16));
    const float x = clamp((picture.screen.size().x - size.x) / 2, left, std::max(left, right - size.x));
    const Rect pill({x, 26}, size);
    picture.canvas.rounded(pill, ui_kit::NAVY_GLASS, size.y / 2, white(0.12f), 1);
    line.draw_in(picture.canvas, pill, white(1));
}

// --- pause, messages, voices

void pause_panel(const MatchPicture& picture) {
    Canvas& canvas = picture.canvas;
    const Rect& panel = picture.layout.pause_panel;
    canvas.rect(picture.screen.whole_view(), black(0.55f));
    canvas.rounded(panel, ui_kit::rgb(0x17212b), 2, ui_kit::rgb(0x3c4b57), 1);
    canvas.rect({panel.position, {panel.size.x, 5}}, ui_kit::ACCENT);
    const Vec2 middle = picture.screen.size() / 2.0f;
    const MatchView& view = picture.view;
    Line(view.waits_for.empty() ? "일시 정지" : view.waits_for, 40, ui_kit::black())
        .fit(panel.size.x - 60)
        .draw(canvas, middle + Vec2(0, -118), ui_kit::WHITE, Align::middle);
    const std::string below = !view.way_out.empty() ? view.way_out
                                   : !view.earns         ? ""
                                   : view.is_kept        ? "나가도 이 타석부터 이어할 수 있습니다"
                                                         : "지금 나가면 보상 없음";
    const std::vector<std::string> lines = split(i18n::translated(below), "\n");
    float top = 202 - 11 * float(lines.size() - 1);
    for (const std::string& line : lines) {
        Line(line, legible(picture, 17, 11), ui_kit::bold(), false)
            .fit(panel.size.x - 60)
            .draw(canvas, middle + Vec2(0, top), ui_kit::MUTED, Align::middle);
        top += 24;
    }
}

// In the middle of the row, or as near as the controls there allow.
static Rect in_row(const MatchPicture& picture, const Vec2& size, float top) {
    const Vec2 free = picture.free_row(top, top + size.y);
    return {{clamp((picture.screen.size().x - size.x) / 2, free.x, std::max(free.x, free.y - size.x)), top}, size};
}

static float captions_top(const MatchPicture& picture) {
    const float usual = picture.layout.status.position.y;
    const Rect figures = pitcher_line_box(picture);
    const float above = figures.has_area() ? figures.end().y : picture.layout.score.end().y;
    return picture.captions_high ? std::min(usual, above + 8) : usual;
}
static bool captions_low(const MatchPicture& picture) { return captions_top(picture) > picture.screen.size().y / 2; }

// A pitcher whose friend lets him wait reads why where he looks.
static std::string message_of(const MatchPicture& picture) {
    constexpr double PATIENCE = 1.5;  // s
    const MatchView& view = picture.view;
    const bool waits = view.with_friend && view.mode == UserMode::pitching && view.phase == MatchPhase::ready &&
                       !view.can_pitch && view.phase_age > PATIENCE;
    return waits && view.message.empty() ? picture.faces.hint : view.message;
}

void message_band(const MatchPicture& picture) {
    const std::string message = message_of(picture);
    if (message.empty() || picture.view.dives) return;
    constexpr float BESIDE = 60;
    const float top = captions_top(picture) + 6, high = picture.layout.status.size.y - 12;
    const Vec2 free = picture.free_row(top, top + high);
    Line line(message, 50, ui_kit::black());
    line.fit(free.y - free.x - 2 * BESIDE, 0.4f);
    const Rect band = in_row(picture, {line.width() + 2 * BESIDE, high}, top);
    Canvas& canvas = picture.canvas;
    canvas.rect(band, glass(0.82f));
    canvas.rect({band.position, {band.size.x, 4}}, ui_kit::ACCENT);
    canvas.rect({{band.position.x, band.end().y - 4}, {band.size.x, 4}}, ui_kit::ACCENT);
    line.draw_in(canvas, band, ui_kit::WHITE);
}

// High up close to the message, for below stands the base that he throws to.
static float caster_top(const MatchPicture& picture) {
    const float below = picture.captions_high ? picture.layout.status.size.y + 4 : 118;
    return captions_top(picture) + (captions_low(picture) ? 122 : below);
}

float captions_begin(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    if (captions_low(picture) && !message_of(picture).empty()) return captions_top(picture);
    return captions_low(picture) && !view.caster.text.empty() ? caster_top(picture) : picture.screen.size().y;
}

void caster_line(const MatchPicture& picture) {
    const bool pitched = picture.view.mode == UserMode::catching && picture.view.phase == MatchPhase::pitch;
    if (pitched || picture.view.dives) return;  // the ball comes there
    const MatchView::Said& said = picture.view.caster;
    const float fade = float(clamp(said.left / 0.3, 0.0, 1.0));
    if (said.text.empty() || fade <= 0) return;
    const Line live("LIVE", picture.screen.legible(16), ui_kit::black(), false);
    const Vec2 chip_size(live.width() + 20, 30);
    constexpr float HIGH = 46, EDGE = 8, GAP = 16, AFTER = 30;
    const float top = caster_top(picture);
    const Vec2 free = picture.free_row(top, top + HIGH);
    Line line(said.text, 27, ui_kit::black());
    line.fit(free.y - free.x - EDGE - chip_size.x - GAP - AFTER, 0.5f);
    const Rect bar = in_row(picture, {EDGE + chip_size.x + GAP + line.width() + AFTER, HIGH}, top);
    const Rect chip(bar.position + EDGE, chip_size);
    Canvas& canvas = picture.canvas;
    canvas.rounded(bar, {0.02f, 0.03f, 0.06f, 0.8f * fade}, 10, white(0.1f * fade), 1);
    canvas.rounded(chip, {0.86f, 0.12f, 0.14f, 0.95f * fade}, 6);
    live.draw_in(canvas, chip, white(fade));
    line.draw(canvas, {chip.end().x + GAP, bar.centre().y + line.font->cap_height(line.size) / 2},
              {1, 0.97f, 0.9f, fade});
}

// --- the pitcher's figures

static std::string pitcher_text(const MatchView::PitcherLine& pitcher) {
    constexpr size_t MOST = 4;
    constexpr double HIGH_PULSE = 125;
    std::string text = i18n::translated(format("투구 %d  ·  ERA %s", int(pitcher.pitches), pitcher.era.c_str()));
    for (size_t i = 0; i < std::min(MOST, pitcher.mix.size()); ++i) {
        const auto& [kind, percent] = pitcher.mix[i];
        text += (i == 0 ? "  ·  " : "  ") + i18n::translated(kind) + format(" %.0f%%", percent);
    }
    if (pitcher.heartbeat >= HIGH_PULSE) text += format("  ·  ♥ %.0f", pitcher.heartbeat);
    return text;
}

static Line pitcher_words(const MatchPicture& picture) {
    return {pitcher_text(*picture.view.pitcher_line), legible(picture, 15, 11), ui_kit::bold(), false};
}

Rect pitcher_line_box(const MatchPicture& picture) {
    const UserMode mode = picture.view.mode;
    if (!picture.view.pitcher_line || (mode != UserMode::pitching && mode != UserMode::catching)) return {};
    const Rect& place = picture.layout.pitcher_line;
    return {place.position, {pitcher_words(picture).width() + 26, place.size.y}};
}

void pitcher_line(const MatchPicture& picture) {
    const Rect box = pitcher_line_box(picture);
    if (!box.has_area()) return;
    const Line line = pitcher_words(picture);
    picture.canvas.rounded(box, glass(0.8f), 8);
    picture.canvas.rounded({box.position, {4, box.size.y}}, CLAY, 2);
    line.draw(picture.canvas, {box.position.x + 14, box.centre().y + line.font->cap_height(line.size) / 2},
              ui_kit::WHITE);
}

// --- keys

static std::string keys_of(const MatchPicture& picture) {
    using enum GameKey;
    using game_keys::fill;
    if (picture.view.phase == MatchPhase::finished) return "";
    switch (picture.view.mode) {
        case UserMode::pitching:
            if (picture.view.with_friend)
                return fill("{} 투구, 손에서 떠날 때 한 번 더 · {} 전력 · Shift+1~3 견제", {act, full_effort});
            if (picture.view.call.by_catcher)
                return fill("{} 투구, 손에서 떠날 때 한 번 더 · 1~4 구종 · {} 전력 · Shift+1~3 견제", {act, full_effort});
            return fill("{}로 투구, 손에서 떠날 때 한 번 더 {} · 드래그 조준 · 1~4 구종 · {} 전력 · Shift+1~3 견제",
                        {act, act, full_effort});
        case UserMode::catching:
            if (picture.view.duel) return fill("{} 이동 · 드래그 시점 · {} 태그", {walk, slide});
            if (picture.view.with_friend && !picture.view.plays_ball)
                return fill("패드 끌어 미트 · {} 이동 · {} 블로킹 · {} 송구/도루 저지", {walk, act, throw_ball});
            return picture.view.plays_ball
                       ? fill("{} 이동 · 드래그 시점 · {} 공 줍기 · {} 송구", {walk, by_hand, throw_ball})
                       : fill("패드 끌어 미트 · {} 이동 · {} 블로킹 · {} 송구/도루 저지 · {} 공 요청",
                              {walk, act, throw_ball, ask});
        case UserMode::batting: return fill("{} 스윙 · {} 번트 · {} 배트 잡기", {act, bunt, grip});
        case UserMode::bench:
            if (picture.view.played_elsewhere) return "";
            return fill(picture.view.fast_forward ? "{} 경기 보기" : "{} 내 차례까지", {go_on});
        case UserMode::fielding:
        case UserMode::running: break;
        default: return "";
    }
    const bool fields = picture.view.mode == UserMode::fielding;
    if (!picture.mouse_captured) {
        return fields ? fill("{} 포구 · 화면을 클릭하면 마우스로 시점 고정 (Esc 해제)", {catch_ball})
                      : "화면을 클릭하면 마우스로 시점 고정 (Esc 해제)";
    }
    return fields
               ? fill("{} 포구 · {} 다이빙 · {} 점프 포구 · 좌클릭/{} 송구 · {} 송구 루 · {} 슬라이딩 · Esc 해제",
                      {catch_ball, dive, act, throw_ball, next_base, slide})
               : fill("{} 이동 · {}/우클릭 슬라이딩 · {} 진루 포기 · Esc 해제", {walk, slide, hold_base});
}

void key_hint(const MatchPicture& picture) {
    const std::string keys = picture.keyboard ? keys_of(picture) : "";
    if (keys.empty()) return;
    constexpr float BESIDE = 14, BELOW = 12;
    Line line(keys, legible(picture, 15, 11));
    const float high = line.size + 13, top = picture.screen.size().y - BELOW - high;
    const Vec2 free = picture.free_row(top, top + high);
    line.fit(free.y - free.x - 2 * BESIDE);
    const Rect pill = in_row(picture, {line.width() + 2 * BESIDE, high}, top);
    picture.canvas.rounded(pill, glass(0.78f), high / 2);
    line.draw_in(picture.canvas, pill, ui_kit::WHITE);
}

}  // namespace match_graphics
