// What is done on the screen of a match.
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/hud/match_hud.h"
#include "scripts/hud/pitch_wheel.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"

using namespace engine;
using enum MatchButton;

static constexpr float LEANS = 0.15f;                 // of the stick
static constexpr float CAPTURED_MOUSE = 0.9f;
static constexpr float MITT_REACH = 0.42f;            // of the pad's width

MatchControls* MatchHud::_controls() const { return _match && _match->active ? _match->controls.get() : nullptr; }

Vec2 MatchHud::_way() const {
    const Vec2 lean = _stick->value();
    if (glm::length(lean) > LEANS) return glm::normalize(lean);
    return has_keyboard() ? key_direction() : Vec2(0.0f);
}

bool MatchHud::may_capture() const {
    return _view.on && !_view.paused && (_view.mode == UserMode::fielding || _view.mode == UserMode::running);
}

void MatchHud::_reach(const Touch& touch) {
    if (MatchControls* controls = _controls()) controls->drag_home_control(touch.by / scale());
}

// The captured mouse leads the hand that a key holds out.
void MatchHud::_look(const Touch& touch) {
    if (captured() && _at(reach_home).held()) return _reach(touch);
    if (MatchControls* controls = _controls()) controls->drag_look(touch.by * (captured() ? CAPTURED_MOUSE : 1.0f));
}

// A finger holds the mitt where it is on the pad, the mouse pushes it.
void MatchHud::_lead_mitt(const Touch& touch) {
    MatchControls* controls = _controls();
    if (controls && !touch.from_finger) return controls->drag_mitt(touch.by);
    _mitt_at = limit_length((touch.at - _layout.mitt.centre()) / (MITT_REACH * _layout.mitt.size.x), 1.0f);
    if (controls) controls->mitt_stick(_mitt_at);
}

bool MatchHud::_dive(const Vec2& way) {
    MatchControls* controls = _controls();
    if (!controls || !_at(dive).usable()) return false;
    controls->dive(way);
    return true;
}

bool MatchHud::_open_wheel() {
    if (_view.phase != MatchPhase::ready || _view.paused) return false;
    _wheel->open(_view.kinds, _view.kind, _at(pitch_kind).rect());
    return true;
}

// --- keys that press no button

bool MatchHud::_number_key(int number, bool shift) {
    MatchControls* controls = _controls();
    if (!controls || _view.mode != UserMode::pitching) return false;
    if (shift && number <= 3) {
        PlayButton& over = _at(pick_off(number));
        if (over.usable()) over.fire();
    } else if (!shift && number <= int(_view.kinds.size()) && _at(pitch_kind).usable()) {
        controls->select_pitch(_view.kinds[size_t(number) - 1]);
    }
    return true;
}

void MatchHud::input(InputEvent& event) {
    const bool key = event.kind == InputEvent::Kind::key && event.pressed && !event.repeat;
    if (key && visible_in_tree() && has_keyboard() && !_view.paused) {
        const int number = int(event.key) - int(Key::digit_0);
        if (event.key == Key::escape && _wheel->is_open()) {
            _wheel->close();
            event.handled = true;
        } else if (event.key == game_keys::of(GameKey::next_base) && _at(to_first).usable()) {
            _controls()->toggle_throw_base();
            event.handled = true;
        } else if (number >= 1 && number <= 4) {
            event.handled = _number_key(number, event.shift);
        }
    }
    if (!event.handled) PlayScreen::input(event);
}
