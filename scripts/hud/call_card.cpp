#include "scripts/hud/call_card.h"

#include <algorithm>

#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/sign_glyph.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

namespace {

constexpr Vec2 SIZE(640, 250);                       // the screen's units
constexpr double WIDE = 1.2, TALL = 1.25, TOP = 1.5;  // m, of the course box
const Rect BOX{14, 14, 213, 222};                 // the same shape
constexpr float SENT = 0.5f;                          // opacity
constexpr float SIGNS = 243, EDGE = 14, GAP = 8;      // where the buttons begin; all around; between

// A kind with its fingers beside it.
class SignButton : public PlayButton {
public:
    explicit SignButton(int fingers) : PlayButton("", "pill"), _fingers(fingers) {}
    void draw(Canvas& canvas) override {
        constexpr float BESIDE = 52, EDGE_RIGHT = 8;
        canvas.box(box(state()), {{0, 0}, size()});
        sign_glyph::paint(canvas, {28, size().y / 2 - 4}, 40, _fingers);
        const std::string kind = i18n::translated(text());  // a long one is written smaller
        const float room = size().x - BESIDE - EDGE_RIGHT, width = std::max(1.0f, font().width(kind, font_size()));
        const float fitted = font_size() * std::min(1.0f, room / width);
        canvas.text({BESIDE, (size().y + font().cap_height(fitted)) / 2}, kind, font(), fitted, text_color(state()));
    }

private:
    int _fingers;
};

}  // namespace

CallCard::CallCard() : Control("CallCard") {
    set_visible(false);
    course = &make<DragPad>("Course");
    course->set_rect(BOX);
    const auto choose = [this](const Touch& touch) {
        course_chosen.emit(course_at((touch.at - BOX.position) / BOX.size));
    };
    course->began.connect(*this, choose);
    course->moved.connect(*this, choose);

    for (int i = 0; i < int(signs.size()); ++i) {
        PlayButton& sign = *(signs[size_t(i)] = &add(std::make_unique<SignButton>(i + 1)));
        sign.pressed.connect(*this, [this, i] {
            if (i < int(_kinds.size())) kind_chosen.emit(_kinds[size_t(i)]);
        });
    }
    send = &add(std::make_unique<PlayButton>("사인 보내기", "primary"));
    send->pressed.connect(*this, [this] { sent.emit(); });
}

void CallCard::fit(const Vec2& corner, float room) {
    const float shrunk = clamp(room / SIZE.y, 0.7f, 1.0f);
    set_rect({corner, SIZE});
    set_scale(Vec2(shrunk), {0, 0});
    _letters = FittedScreen::legible_on(*this, 20) / shrunk;
    constexpr float width = (SIZE.x - SIGNS - EDGE - GAP) / 2, height = 72;
    for (int i = 0; i < int(signs.size()); ++i) {
        const Vec2 place(float(i % 2) * (width + GAP), float(i / 2) * (height + GAP));
        signs[size_t(i)]->put({Vec2(SIGNS, EDGE) + place, Vec2(width, height)}, _letters);
    }
    send->put({SIGNS, EDGE + 2 * (height + GAP), 2 * width + GAP, 62}, std::max(24.0f, _letters));
}

DVec2 CallCard::course_at(const Vec2& share) {
    const DVec2 inside = glm::clamp(DVec2(share), DVec2(0.0), DVec2(1.0));
    return {(inside.x - 0.5) * WIDE, TOP - inside.y * TALL};
}

Vec2 CallCard::share_of(const DVec2& course) { return {course.x / WIDE + 0.5, (TOP - course.y) / TALL}; }

void CallCard::show(const MatchView& view) {
    set_visible(view.call.open);
    if (!view.call.open) return;
    _call = view.call;
    _kinds = view.kinds;
    for (size_t i = 0; i < signs.size(); ++i) {
        const bool has = i < _kinds.size();
        signs[i]->show({.shown = has,
                         .text = has ? std::string(pitch_physics::TYPES[size_t(_kinds[i])].name) : "",
                         .chosen = has && _call.kind_chosen && _call.kind == _kinds[i]});
    }
    send->show({.shown = true,
                .enabled = _call.kind_chosen && _call.course && !_call.sent,
                .text = _call.sent ? "사인 보냄" : ""});
    set_opacity(_call.sent ? SENT : 1);               // it may still be changed, and stands in nobody's way
    request_redraw();
}

void CallCard::draw(Canvas& canvas) {
    ui_kit::rounded(canvas, {{0, 0}, size()}, ui_kit::NAVY_GLASS.with_alpha(0.88f), 14, ui_kit::white(0.18f), 1);
    ui_kit::rounded(canvas, BOX, {0, 0, 0, 0.35f}, 8, ui_kit::white(0.2f), 1);
    const auto at = [](double x, double y) { return BOX.position + share_of({x, y}) * BOX.size; };
    const double side = pitch_physics::ZONE_HALF_WIDTH, low = pitch_physics::ZONE_LOW, high = pitch_physics::ZONE_HIGH;
    for (int i = 0; i <= 3; ++i) {
        const double x = lerp(-side, side, i / 3.0), y = lerp(low, high, i / 3.0);
        const bool border = i == 0 || i == 3;
        const Color color = ui_kit::white(border ? 0.75f : 0.25f);
        canvas.line(at(x, low), at(x, high), color, border ? 2.5f : 1.5f);
        canvas.line(at(-side, y), at(side, y), color, border ? 2.5f : 1.5f);
    }
    if (_call.course) {
        const Vec2 spot = at(_call.course->x, _call.course->y);
        canvas.ring(spot, 13, ui_kit::ACCENT, 4);
        canvas.circle(spot, 4, ui_kit::WHITE);
    } else {
        ui_kit::text(canvas, "코스 선택", at(0, 0.32), int(_letters), ui_kit::WHITE, Align::middle);
    }
}
