// Fingers, mouse and keys on the screen of free roam.
#include <algorithm>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/hud.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/haptics.h"

using namespace engine;

static constexpr float PAD_RADIUS = 82, PAD_HIT = 112, PAD_DEAD = 24;  // view units
static constexpr float TAP_TRAVEL = 22, TAP_NEAR = 46;
static constexpr float MOVE_SIDE = 0.43f, MOVE_TOP = 0.3f;             // shares of the view that move
static constexpr int MOUSE = -1;                                       // beside the keys that hold buttons

bool Hud::_desktop() {
    const Device& machine = device();
    return machine.is_desktop() || (machine.is_web() && (machine.web_host == "windows" || machine.web_host == "macos" ||
                                                         machine.web_host == "linux"));
}

void Hud::input(InputEvent& event) {
    if (!_guard.filter_event(event, tree()->view_size) || walker->loading || !visible_in_tree()) return;
    switch (event.kind) {
        case InputEvent::Kind::key:
            _key(event);
            break;
        case InputEvent::Kind::touch:
            _touch(event);
            break;
        case InputEvent::Kind::drag:
            _drag(event);
            break;
        case InputEvent::Kind::mouse_button:
        case InputEvent::Kind::mouse_motion:
            _mouse(event);
            break;
    }
}

// --- catching and throwing

const Hud::CatchButton* Hud::_catch_button(const Button* button) const {
    const auto at = std::ranges::find(catch_buttons, button, &CatchButton::button);
    return at == catch_buttons.end() ? nullptr : &*at;
}

void Hud::_catch_down(const CatchButton& entry) {
    if (walker->paused) return;
    const bool main = &entry == &catch_buttons[0];
    if (main && fungo && fungo->can_throw()) {
        fungo->auto_throw ? fungo->request_throw() : fungo->begin_charge();
        return;
    }
    if (assist && assist->enabled) {
        assist->request(entry.kind, true, !main);
    } else {
        walker->hold_catch(main && fungo ? fungo->auto_kind() : entry.kind);
    }
}

void Hud::_catch_up() {
    if (fungo && fungo->charging) {
        fungo->release_throw();
        haptics::pulse(20, 0.45);
    } else if (assist && assist->enabled) {
        assist->release();
    } else {
        walker->release_catch();
    }
}

void Hud::_release_all() {
    _guard.reset();
    const auto touched = std::exchange(touch_buttons, {});
    for (const auto& [finger, button] : touched) {
        if (!button) continue;
        button->show_pressed(false);
        if (_catch_button(button.get())) _catch_up();
    }
    const auto keys = std::exchange(_key_buttons, {});
    for (const auto& [key, entry] : keys) {
        entry->button->show_pressed(false);
        _catch_up();
    }
    last_tap.reset();
    move_gesture = {};
    _quality_press_time = -1;
    move_id = look_id = -1;
    _capture_mouse(false);
    walker->clear_input();
    request_redraw();
}

void Hud::_capture_mouse(bool on) {
    if (!on) fps_locked = false;
    if (mouse_looking == on) return;
    mouse_looking = on;
    if (device().capture_mouse) device().capture_mouse(on);
}

// --- fingers

Button* Hud::_touch_button_at(const Vec2& point) const {
    const std::vector<Button*> buttons = panel->visible() ? panel->all<Button>() : controls;
    const auto at = std::ranges::find_if(buttons, [&](const Button* button) {
        return button->visible_in_tree() && !button->disabled() && button->global_rect().contains(point);
    });
    return at == buttons.end() ? nullptr : *at;
}

bool Hud::_over_control(const Vec2& point) const {
    return std::ranges::any_of(controls, [&](const Button* button) {
        return button->visible_in_tree() && button->global_rect().contains(point);
    });
}

void Hud::_touch(InputEvent& event) {
    if (event.pressed) {
        if (Button* button = _touch_button_at(event.position)) {
            event.handled = true;
            touch_buttons[event.index] = button;
            button->show_pressed(true);
            if (button == quality_button) {
                _quality_press_time = clocks::seconds();
                _quality_long_press = false;
            }
            if (const CatchButton* entry = _catch_button(button)) _catch_down(*entry);
            return;
        }
        if (panel->visible() || walker->paused || _over_control(event.position)) return;
        const Vec2 view = tree()->view_size;
        const bool moves = event.position.x < MOVE_SIDE * view.x;
        if (moves && event.position.y > MOVE_TOP * view.y && move_id < 0) _move_press(event.index, event.position);
        if (!moves && look_id < 0) look_id = event.index;
        event.handled = event.index == move_id || event.index == look_id;
        return;
    }
    if (const auto held = touch_buttons.find(event.index); held != touch_buttons.end()) {
        const Handle<Button> button = held->second;
        touch_buttons.erase(held);
        event.handled = true;
        if (!button) return;
        button->show_pressed(false);
        if (button.get() == quality_button) _quality_press_time = -1;
        if (_catch_button(button.get())) return _catch_up();
        const bool long_press = button.get() == quality_button && std::exchange(_quality_long_press, false);
        if (!event.cancelled && !long_press && _touch_button_at(event.position) == button.get()) button->fire();
        return;
    }
    if (event.index == move_id) {
        _move_release(event.cancelled);
        event.handled = true;
    }
    if (event.index == look_id) {
        look_id = -1;
        event.handled = true;
    }
}

void Hud::_drag(InputEvent& event) {
    if (const auto held = touch_buttons.find(event.index); held != touch_buttons.end()) {
        event.handled = true;
        Button* const button = held->second.get();
        if (_catch_button(button)) {
            _look(event.relative);
        } else if (button) {
            button->show_pressed(button->global_rect().contains(event.position));
        }
    } else if (event.index == move_id) {
        _move_drag(event.position);
        event.handled = true;
    } else if (event.index == look_id) {
        _look(event.relative);
        event.handled = true;
    }
}

void Hud::_look(const Vec2& drag) { walker->look(control_preferences->look_delta(drag)); }

// --- the direction pad

Vec2 Hud::_pad_home() const { return {_safe.position.x + 150, _safe.end().y - 155}; }

void Hud::_move_press(int finger, const Vec2& point) {
    move_id = finger;
    const bool fixed = glm::distance(point, _pad_home()) <= PAD_HIT;
    move_origin = fixed ? _pad_home() : point;
    const Vec2 off = limit_length(point - move_origin, PAD_RADIUS);
    move_pos = move_origin + off;
    const bool leaning = glm::length(off) > PAD_DEAD;
    walker->move_input = leaning ? off / PAD_RADIUS : Vec2(0.0f);
    move_gesture = {clocks::seconds(), point, 0, {}, false};
    if (!fixed || !leaning) return;
    move_gesture.direction = glm::normalize(off);
    const std::optional<Gesture> before = std::exchange(last_tap, {});
    if (before && move_gesture.start - before->start <= DIVE_DOUBLE_TAP_TIME &&
        glm::dot(*before->direction, *move_gesture.direction) > 0.88f &&
        glm::distance(before->position, point) <= TAP_NEAR) {
        move_gesture.used = _direction_dive(*move_gesture.direction);
    }
}

void Hud::_move_drag(const Vec2& point) {
    move_gesture.travel = std::max(move_gesture.travel, glm::distance(point, move_gesture.position));
    const Vec2 off = limit_length(point - move_origin, PAD_RADIUS);
    move_pos = move_origin + off;
    walker->move_input = off / PAD_RADIUS;
}

void Hud::_move_release(bool cancelled) {
    const bool tap = !cancelled && !move_gesture.used && move_gesture.direction && move_gesture.travel < TAP_TRAVEL &&
                     clocks::seconds() - move_gesture.start <= DIRECTION_TAP_HOLD;
    last_tap = tap ? std::optional(move_gesture) : std::nullopt;
    move_id = -1;
    walker->move_input = Vec2(0.0f);
}

// --- dives

static Vec2 dive_reach(std::string_view kind) {
    const Vec3 reach = motion_facts(kind).reach.value_or(Vec3(0, 0.6f, -2.4f));
    return {reach.x, reach.z};
}

static double angle_of(const Vec2& v) { return std::atan2(v.y, v.x); }

Hud::DiveChoice Hud::dive_choice(const Vec2& stick) {
    const Vec2 way = glm::length(stick) > 0.35f ? glm::normalize(stick) : Vec2(0, -1);
    const char* kind = -way.y >= 0.8f * std::abs(way.x) ? "DiveForward" : way.x < 0 ? "DiveGlove" : "DiveBackhand";
    return {kind, clamp(wrap_angle(angle_of(dive_reach(kind)) - angle_of(way)), -1.8, 1.8)};
}

bool Hud::_direction_dive(const Vec2& direction) {
    if (!fungo || fungo->throw_goes_on() || walker->paused || walker->loading) return false;
    if (walker->holding_ball || walker->is_diving() || walker->throw_active) return false;
    const DiveChoice dive = dive_choice(direction);
    if (!assist || !assist->enabled) return walker->start_dive(dive.kind, dive.turn);
    assist->request_dive(dive.kind, dive.turn);
    return walker->is_diving() || !assist->dive_kind.empty();
}

Vec2 Hud::dive_stick_hint() const {
    const Fungo::Dive* dive = fungo ? Fungo::dive(fungo->dive_soon) : nullptr;
    const Vec3 way = turn_y(fungo ? fungo->dive_soon_turn : 0) * (dive ? dive->reach : Vec3(0, 0, -1));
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
    const std::string along = way.y < -0.35f ? "W" : way.y > 0.35f ? "S" : "";
    const std::string across = way.x < -0.35f ? "A" : way.x > 0.35f ? "D" : "";
    return along + (along.empty() || across.empty() ? "" : " + ") + across;
}

// --- mouse and keys

void Hud::_mouse(InputEvent& event) {
    if (event.kind == InputEvent::Kind::mouse_motion) {
        if (!mouse_looking) return;
        _look(event.relative);
        event.handled = true;
        return;
    }
    if (event.from_touch) return;
    if (event.button == MouseButton::left && _desktop()) {
        if (fps_locked) {
            _hold_key(MOUSE, 0, event.pressed);
            event.handled = true;
        } else if (event.pressed && !panel->visible() && !walker->paused && !_over_control(event.position)) {
            _capture_mouse(true);
            fps_locked = event.handled = true;
        }
    } else if (event.button == MouseButton::right && !fps_locked && !walker->paused) {
        _capture_mouse(event.pressed);
        event.handled = true;
    }
}

void Hud::_hold_key(int key, int place, bool pressed) {
    if (!pressed) {
        const auto held = _key_buttons.find(key);
        if (held == _key_buttons.end()) return;
        held->second->button->show_pressed(false);
        _key_buttons.erase(held);
        _catch_up();
        return;
    }
    const CatchButton& entry = catch_buttons[size_t(place)];
    if (_key_buttons.contains(key) || !entry.button->visible_in_tree()) return;
    _key_buttons[key] = &entry;
    entry.button->show_pressed(true);
    _catch_down(entry);
}

Vec2 Hud::_held_direction() const {
    const auto held = [this](Key key) { return tree()->key_held(key) ? 1.0f : 0.0f; };
    return {held(Key::d) - held(Key::a), held(Key::s) - held(Key::w)};
}

void Hud::_key(InputEvent& event) {
    if (event.repeat) return;
    if (_desktop() && !panel->visible()) {
        constexpr std::array<Key, 3> CATCHES{Key::e, Key::g, Key::space};
        const auto place = std::ranges::find(CATCHES, event.key);
        if (place != CATCHES.end()) {
            _hold_key(int(event.key), int(place - CATCHES.begin()), event.pressed);
            event.handled = true;
            return;
        }
        if (event.key == Key::q && event.pressed) {
            _direction_dive(_held_direction());
            event.handled = true;
            return;
        }
    }
    if (!event.pressed) return;
    if (event.key == Key::escape) {
        event.handled = panel->visible() || mouse_looking;
        panel->visible() ? _show_panel(false) : _release_all();
    } else if (event.key == Key::f1) {
        _toggle_ui();
    } else if (event.key >= Key::digit_1 && event.key <= Key::digit_4) {
        place_wanted.emit(int(event.key) - int(Key::digit_1));
    }
}
