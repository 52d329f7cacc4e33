#include "scripts/hud/pitch_wheel.h"

#include "scripts/ball/pitch_physics.h"
#include "scripts/hud/match_ink.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/sign_glyph.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;
using Kind = PointerEvent::Kind;

static constexpr int QUARTERS = 4, POINTS = 13;       // of an arc
static constexpr float MIDDLE = 112;                  // of the hole's width is written on
static constexpr float NAMES = 20;                    // size of their letters
static constexpr Color CLAY(0.85f, 0.47f, 0.25f, 0.82f);

PitchWheel::PitchWheel() : Control("PitchWheel") {
    own_finger = true;
    set_visible(false);
}

void PitchWheel::open(std::vector<int> kinds, int current, const Rect& button) {
    _kinds = std::move(kinds);
    _current = current;
    _button = button;
    _lit = -1;
    _waits = false;
    set_visible(true);
    request_redraw();
}

void PitchWheel::close() { set_visible(_waits = false); }

float PitchWheel::_growth() const { return FittedScreen::legible_on(*this, NAMES) / NAMES; }

int PitchWheel::quarter_at(const Vec2& at) const {
    const Vec2 from_middle = (at - rect().centre()) / _growth();
    const float distance = glm::length(from_middle);
    if (distance < HOLE || distance > REACH) return -1;
    const double clockwise = std::atan2(from_middle.x, -from_middle.y) + TAU + PI / QUARTERS;
    const int quarter = int(clockwise / (TAU / QUARTERS)) % QUARTERS;
    return quarter < int(_kinds.size()) ? quarter : -1;
}

void PitchWheel::follow(const Vec2& at) {
    _lit = quarter_at(at);
    request_redraw();
}

void PitchWheel::lift(const Vec2& at, bool cancelled) {
    if (!is_open()) return;
    follow(at);
    if (!cancelled && _lit < 0 && _button.contains(at)) {
        _waits = true;
        return;
    }
    const int lit = cancelled ? -1 : _lit;
    close();
    if (lit >= 0) chosen.emit(_kinds[size_t(lit)]);
}

void PitchWheel::on_pointer(PointerEvent& event) {
    const Vec2 at = position() + event.position;
    if (event.kind == Kind::press || event.kind == Kind::move) follow(at);
    else if (event.kind != Kind::wheel) lift(at, event.kind == Kind::cancel);
}

void PitchWheel::draw(Canvas& canvas) {
    const Vec2 middle = size() / 2.0f;
    const float unit = _growth(), hole = HOLE * unit, ring = RING * unit;
    const auto name_of = [](int kind) { return pitch_physics::TYPES[size_t(kind)].name; };
    const auto write = [&](std::string_view words, const Vec2& at, float font, float room, const Color& color) {
        match_ink::Line(words, font * unit).fit(room * unit - 16, 0.5f).draw(canvas, at, color, Align::middle);
    };
    canvas.rect({{0, 0}, size()}, {0, 0, 0, 0.25f});
    for (int quarter = 0; quarter < QUARTERS; ++quarter) {
        const double towards = quarter * TAU / QUARTERS - PI / 2;
        std::vector<Vec2> outline;
        for (int i = 0; i < 2 * POINTS; ++i) {
            const bool outer = i < POINTS;
            const int step = outer ? i : 2 * POINTS - 1 - i;
            const double angle = towards + (double(step) / (POINTS - 1) - 0.5) * TAU / QUARTERS;
            outline.push_back(middle + Vec2(std::cos(angle), std::sin(angle)) * (outer ? ring : hole));
        }
        canvas.polygon(outline, quarter == _lit ? CLAY : ui_kit::NAVY_GLASS.with_alpha(0.72f));
        canvas.polyline(outline, ui_kit::white(0.35f), 2, true);
        if (quarter >= int(_kinds.size())) continue;
        const Vec2 spot = middle + Vec2(std::cos(towards), std::sin(towards)) * ((hole + ring) / 2);
        sign_glyph::paint(canvas, spot - Vec2(0, 26 * unit), 30 * unit, quarter + 1);
        write(name_of(_kinds[size_t(quarter)]), spot + Vec2(0, 34 * unit), NAMES, RING - HOLE, ui_kit::WHITE);
    }
    write(name_of(_current), middle + Vec2(0, 8), 22, MIDDLE, ui_kit::ACCENT.lightened(0.25f));
    write("구종을 눌러 선택", middle - Vec2(0, ring + 20), NAMES, 2 * RING, ui_kit::WHITE);
}
