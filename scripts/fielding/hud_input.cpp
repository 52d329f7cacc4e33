// What is done on the screen of free roam.
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

static constexpr float PAD_RADIUS = 82, PAD_DEAD = 24;

namespace {

// The stick with arrows on it: two taps on one of them dive.
class DirectionPad : public MoveStick {
public:
    DirectionPad() {
        rules = {.radius = PAD_RADIUS, .reach = 112, .dead = 0, .press_dead = PAD_DEAD / PAD_RADIUS,
                 .alike = 0.88f, .least_lean = PAD_DEAD / PAD_RADIUS, .most_travel = 22, .most_apart = 46,
                 .on_release = false};
    }
    void draw(Canvas& canvas) override {
        constexpr float ARROWS = 64, KNOB = 32;
        const Vec2 centre = middle() - position();
        canvas.circle(centre, PAD_RADIUS, {0.05f, 0.08f, 0.11f, 0.34f});
        canvas.ring(centre, PAD_RADIUS, ui_kit::white(0.5f), 2.5f);
        for (int i = 0; i < 8; ++i) {
            const double angle = i * PI / 4;
            const Vec2 way(std::cos(angle), std::sin(angle)), across(-way.y, way.x), tip = centre + way * (ARROWS + 5);
            canvas.polyline({tip - way * 8.0f + across * 8.0f, tip, tip - way * 8.0f - across * 8.0f},
                            ui_kit::white(0.6f), 2.5f);
        }
        canvas.circle(centre + value() * PAD_RADIUS, KNOB, ui_kit::white(held() ? 0.62f : 0.36f));
    }
};

}  // namespace

void Hud::_make_pads() {
    view_pad = &make<DragPad>("View");
    view_pad->wants = [this](const Touch&) { return !_walker.paused(); };
    view_pad->moved.connect(*this, [this](const Touch& touch) { _look(touch.by); });
    _stick = &make<DirectionPad>("Pad");
    _stick->moved.connect(*this, [this](const Vec2& way) { _walker.steer(way); });
    _stick->tapped_twice = [this](const Vec2& way) { return _dive(way); };
}

void Hud::_look(const Vec2& drag) { _walker.look(_preferences.look_delta(drag)); }

bool Hud::may_capture() const { return !_walker.paused() && !_walker.loading(); }

// --- catching and throwing

bool Hud::_catch_down(CatchKind kind) {
    if (_walker.paused() || _walker.loading()) return false;
    const bool main = kind == CatchKind::plain;
    if (main && _fungo.can_throw()) {
        _fungo.auto_throw ? _fungo.request_throw() : _fungo.begin_charge();
    } else if (_assist.enabled) {
        _assist.request(kind, true, !main);
    } else {
        _walker.hold_catch(main ? _fungo.auto_kind() : kind);
    }
    return true;
}

void Hud::_catch_up() {
    if (_fungo.charging) {
        _fungo.release_throw();
        haptics::pulse(20, 0.45);
    } else if (_assist.enabled) {
        _assist.release();
    } else {
        _walker.release_catch();
    }
}

// --- dives

static Vec2 dive_reach(CatchKind kind) {
    const Vec3 reach = motion_facts(kind).reach.value_or(Vec3(0, 0.6f, -2.4f));
    return {reach.x, reach.z};
}

static double angle_of(const Vec2& v) { return std::atan2(v.y, v.x); }

Hud::DiveChoice Hud::dive_choice(const Vec2& stick) {
    const Vec2 way = glm::length(stick) > 0.35f ? glm::normalize(stick) : Vec2(0, -1);
    const CatchKind kind = dive_towards(way);
    return {kind, clamp(wrap_angle(angle_of(dive_reach(kind)) - angle_of(way)), -1.8, 1.8)};
}

bool Hud::_dive(const Vec2& direction) {
    if (_fungo.throw_goes_on() || _walker.paused() || _walker.loading()) return false;
    if (_walker.holds_ball() || _walker.is_diving() || _walker.throwing()) return false;
    const DiveChoice dive = dive_choice(direction);
    if (!_assist.enabled) return _walker.start_dive(dive.kind, dive.turn);
    _assist.request_dive(dive.kind, dive.turn);
    return _walker.is_diving() || _assist.dive_kind != CatchKind::none;
}

Vec2 Hud::dive_stick_hint() const {
    const Vec2 reach = dive_reach(_fungo.dive_soon);
    const Vec3 way = turn_y(_fungo.dive_soon_turn) * Vec3(reach.x, 0, reach.y);
    const double eighth = PI / 4, angle = std::round(angle_of({way.x, way.z}) / eighth) * eighth;
    return {std::cos(angle), std::sin(angle)};
}

const char* Hud::dive_direction_label() const {
    const Vec2 way = dive_stick_hint();
    if (way.y < -0.35f) return way.x < -0.35f ? "왼앞 ↖" : way.x > 0.35f ? "오른앞 ↗" : "앞 ↑";
    if (way.y > 0.35f) return way.x < -0.35f ? "왼뒤 ↙" : way.x > 0.35f ? "오른뒤 ↘" : "뒤 ↓";
    return way.x < 0 ? "왼쪽 ←" : "오른쪽 →";
}

std::string Hud::dive_keys() const {
    const Vec2 way = dive_stick_hint();
    const auto key = [](float share, GameKey below, GameKey above) {
        return std::abs(share) > 0.35f ? game_keys::name(share < 0 ? below : above) : "";
    };
    const std::string along = key(way.y, GameKey::forward, GameKey::back);
    const std::string across = key(way.x, GameKey::left, GameKey::right);
    return along + (along.empty() || across.empty() ? "" : " + ") + across;
}

// --- keys, and the mouse's right button

void Hud::input(InputEvent& event) {
    if (_walker.loading()) return;
    if (event.kind == InputEvent::Kind::key && event.pressed && !event.repeat && _key(event)) {
        event.handled = true;
    } else if (event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::right &&
               (_looks_by_right || (!captured() && may_capture()))) {
        capture(_looks_by_right = event.pressed);
        event.handled = true;
    } else {
        PlayScreen::input(event);
    }
}

bool Hud::_key(const InputEvent& event) {
    if (event.key == game_keys::of(GameKey::dive) && has_keyboard() && !places->visible()) {
        _dive(key_direction());
    } else if (event.key == game_keys::of(GameKey::hide_texts)) {
        show_texts(!ui_visible);
    } else if (event.key >= Key::digit_1 && event.key <= Key::digit_4) {
        place_wanted.emit(int(event.key) - int(Key::digit_1));
    } else {
        return false;
    }
    return true;
}
