#include "scripts/practice/strike_zone_guide.h"

#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/batting.h"

using namespace engine;
using namespace pitch_physics;

namespace {

constexpr Color STRIKE = ui_kit::rgb(0xf0b24a), BALL(0.8f, 0.84f, 0.88f), LINE(0.98f, 0.96f, 0.88f, 0.78f);
constexpr Color CARD = ui_kit::rgb(0x202730, 0.9f), CARD_TEXT = ui_kit::rgb(0xe5e8e9);
constexpr Color CARD_STRIKE = ui_kit::rgb(0xe5b25c), CARD_BALL = ui_kit::rgb(0xb6c8d4);
constexpr double CARD_STANDS = 4;                     // s after the crossing
constexpr double MARK_FADES = 1.8, MARK_GONE = 2.5;
constexpr double REVEAL_AGE = 1.6;                    // a revealed mark gets no older: it stays
constexpr float SCALE = 160;                          // units a metre, on the card
constexpr Vec2 ZONE(float(2 * ZONE_HALF_WIDTH), float(ZONE_HIGH - ZONE_LOW));  // m

}  // namespace

StrikeZoneGuide::StrikeZoneGuide(const Batting& batting, std::function<Show()> show)
    : FittedScreen("StrikeZoneGuide", {1280, 720}), _batting(batting), _ask(std::move(show)) {
    set_frame_steps(true);
}

const char* StrikeZoneGuide::call(bool strike, bool swung) {
    if (swung) return strike ? "헛스윙 · 스트라이크" : "헛스윙 · 볼 코스";
    return strike ? "스트라이크" : "볼";
}

bool StrikeZoneGuide::_crossed() const { return _batting.pitch.crossing && !_batting.pitch.contact; }

void StrikeZoneGuide::frame_step(double dt) {
    const Show now = _ask();
    const bool revealed = now == Show::reveal && _show != now;  // however long ago it crossed
    _age = _crossed() && !revealed ? _age + dt : 0;
    if (now == Show::reveal) _age = std::min(_age, REVEAL_AGE);
    if (now != Show::nothing || _show != Show::nothing) request_redraw();
    _show = now;
}

void StrikeZoneGuide::draw(Canvas& canvas) {
    if (_show == Show::card) return _draw_card(canvas);
    if (const Camera* eye = camera(); eye && _show != Show::nothing) _draw_outline(canvas, *eye, _show == Show::reveal);
}

// --- in the picture

void StrikeZoneGuide::_draw_outline(Canvas& canvas, const Camera& eye, bool reveals) const {
    std::array<Vec2, 4> corners;
    for (size_t i = 0; i < corners.size(); ++i) {
        const double side = i == 0 || i == 3 ? -ZONE_HALF_WIDTH : ZONE_HALF_WIDTH;
        const auto seen = seen_at(eye, Vec3(side, i < 2 ? ZONE_LOW : ZONE_HIGH, 0));
        if (!seen) return;
        corners[i] = *seen;
    }
    const bool marked = reveals && _crossed();
    const Color tone = _batting.pitch.strike ? STRIKE : BALL;
    const double flash = marked ? 1 - smoothstep(0, 0.9, _age) : 0;
    canvas.polyline(corners, {0, 0, 0, 0.45f}, 3.6f, true);
    canvas.polyline(corners, lerp(LINE, tone, float(flash)), 1.8f, true);
    if (!marked || _age >= MARK_GONE) return;
    const DVec3& crossing = *_batting.pitch.crossing;
    const auto at = seen_at(eye, Vec3(crossing.x, crossing.y, 0));
    if (at) _draw_crossing(canvas, *at, 0.085f * glm::distance(corners[0], corners[1]));
}

void StrikeZoneGuide::_draw_crossing(Canvas& canvas, const Vec2& at, float radius) const {
    const float fade = float(1 - smoothstep(MARK_FADES, MARK_GONE, _age));
    const Color tone = (_batting.pitch.strike ? STRIKE : BALL).with_alpha(fade);
    canvas.circle(at, radius, tone.with_alpha(0.35f * fade));
    canvas.ring(at, radius, tone, 2.2f);
    const int font = int(std::max(20.0f, std::round(2.4f * radius)));
    ui_kit::text(canvas, call(_batting.pitch.strike, false), at + Vec2(1.5f * radius, 0.36f * float(font)), font, tone,
                 Align::begin, nullptr, 3);
}

// --- beside it: the plate as the catcher sees it

void StrikeZoneGuide::_draw_card(Canvas& canvas) const {
    const Vec2 corner(size().x - 220, 132);
    canvas.rounded({corner, {190, 230}}, CARD, 8);
    ui_kit::text(canvas, "홈 통과 위치 · 포수 시점", corner + Vec2(14, 23), 14, CARD_TEXT);
    const Rect zone(corner + Vec2(95 - ZONE.x * SCALE / 2, 64), ZONE * SCALE);
    for (int third = 1; third < 3; ++third) {
        const Vec2 in = zone.size * (float(third) / 3);
        canvas.line(zone.position + Vec2(in.x, 0), zone.position + Vec2(in.x, zone.size.y), ui_kit::white(0.16f), 1);
        canvas.line(zone.position + Vec2(0, in.y), zone.position + Vec2(zone.size.x, in.y), ui_kit::white(0.16f), 1);
    }
    canvas.rect_outline(zone, ui_kit::white(0.8f), 1.5f);

    std::string label = "판정은 공이 홈을 지날 때";
    if (_crossed() && _age < CARD_STANDS) {
        const DVec3& crossing = *_batting.pitch.crossing;
        const Vec2 at(zone.centre().x + float(crossing.x) * SCALE,
                      zone.position.y + float(ZONE_HIGH - crossing.y) * SCALE);
        const Rect room(corner + Vec2(12, 39), {166, 142});
        const Color tone = _batting.pitch.strike ? CARD_STRIKE : CARD_BALL;
        const float radius = float(Baseball::RADIUS) * SCALE;
        const Vec2 shown = glm::clamp(at, room.position, room.end());
        canvas.circle(shown, radius, tone.with_alpha(0.3f));
        canvas.ring(shown, radius, tone, 1.5f);
        label = call(_batting.pitch.strike, _batting.stroke.swung);
        if (shown != at) label += " · 범위 밖";
    }
    ui_kit::text(canvas, label, corner + Vec2(12, 204), 13, CARD_TEXT);
}
