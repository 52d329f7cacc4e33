/*
 * Plays a match by sending input events to the scene tree, as fingers or as mouse and keys. Both
 * kinds find the control that stands for a wanted button, count whether it can be pressed, and
 * then aim at its middle. Fingers and keys that are down, and the control the mouse holds, are
 * remembered from call to call, so that a held one is not pressed twice and can be let go later.
 * The screens are read too, since they may let go of a control by themselves.
 */
#include "scripts/runtime/screen_hands.h"

#include <algorithm>

#include "engine/scene/tree.h"
#include "scripts/hud/call_card.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/catching.h"

using namespace engine;

namespace {

// As one drags it: x units aside, y units away.
Vec2 hand_drag(const MatchControls& controls, const Vec2& aim) {
    // Away is up on the screen, whose y grows downwards: an aim 0.5 aside and 0.5 away of
    // home_control gives (55, -70). Callers multiply this by the screen's scale.
    const Vec2 way = aim - controls.home_control;
    return {110 * way.x, -140 * way.y};
}

// Rests on the order of the enum: what stands before pitch stays down until let_go, while pitch
// and all after it are let go at once.
bool is_held(PlayerHands::Button button) { return button < PlayerHands::Button::pitch; }

}  // namespace

// Button::count is no button and yields nullptr. The callers here use the result unchecked, so it
// must not be passed to them.
const PlayButton* ScreenHands::find(Button button) const {
    using enum MatchButton;
    const auto shown = [this](MatchButton which) { return &_screen.button(which); };
    switch (button) {
        case Button::catch_ball: return shown(catch_ball);
        case Button::jump_catch: return shown(jump_catch);
        case Button::bare_hand: return shown(bare_hand);
        case Button::throw_ball: return shown(throw_ball);
        case Button::glove_toss: return shown(glove_toss);
        case Button::slide: return shown(slide_to_base);
        case Button::block: return shown(block);
        case Button::pitch: return shown(pitch);
        case Button::flip_bat: return shown(flip_bat);
        case Button::hold_base: return shown(hold_base);
        case Button::call_time: return shown(call_time);
        case Button::pick_up_ball: return shown(pick_up_ball);
        case Button::pick_off_first: return shown(pick_off_first);
        case Button::pick_off_second: return shown(pick_off_second);
        case Button::pick_off_third: return shown(pick_off_third);
        case Button::swing: return _batting.swing;
        case Button::bunt: return _batting.bunt;
        case Button::count: break;
    }
    return nullptr;
}

// Counts on each call, either in presses or under the button's name in missing, so ask once for
// each wanted press.
bool ScreenHands::there(Button button) {
    const PlayButton* found = find(button);
    if (found->usable()) return ++presses, true;
    ++missing[found->name];
    return false;
}

void ScreenHands::send(InputEvent event) const { _screen.tree()->send(event); }
Vec2 ScreenHands::middle(const Control& control) { return control.global_rect().centre(); }

Vec2 ScreenHands::open_spot() const {
    // On a screen of 1000 by 500 this is (640, 100), which to_view then turns into the coordinates
    // that events carry.
    return _screen.to_view(_screen.size() * Vec2(0.64f, 0.2f));
}

// --- fingers

void TouchHands::_down(int finger, const Vec2& at) {
    _fingers[finger] = at;
    send(InputEvent::touch(finger, at, true));
}

void TouchHands::_drag(int finger, const Vec2& to) {
    // The exchange stores the new place and hands back the old one, so the event carries both the
    // place and the way since the last. The finger must be down already: the map would otherwise
    // start one at a place of its own.
    const Vec2 by = to - std::exchange(_fingers[finger], to);
    if (by != Vec2(0.0f)) send(InputEvent::drag(finger, to, by));
}

void TouchHands::_up(int finger, bool cancelled) {
    const auto down = _fingers.find(finger);
    if (down == _fingers.end()) return;
    // Copied before the erase, which ends the iterator. The release is sent where the finger was
    // last, wherever the control is by now.
    const Vec2 at = down->second;
    _fingers.erase(down);
    send(InputEvent::touch(finger, at, false, cancelled));
}

void TouchHands::_tap(const Vec2& at) {
    _down(TAP, at);
    _up(TAP);
}

// Every button has a finger of its own, numbered from FIRST_BUTTON, so several can be held at
// once. True also where the button is still held from before; false where it cannot be used.
bool TouchHands::press(Button button) {
    const int finger = FIRST_BUTTON + int(button);
    // The jump takes over from the plain catch, whose finger goes up first; let_go of the catch
    // lifts both.
    if (button == Button::jump_catch) _up(FIRST_BUTTON + int(Button::catch_ball));
    if (_fingers.contains(finger) && find(button)->held()) return true;
    _up(finger);                                      // the screen has let go of it: press anew
    if (!there(button)) return false;
    _down(finger, middle(*find(button)));
    if (!is_held(button)) _up(finger);
    return true;
}

void TouchHands::let_go(Button button, bool cancelled) {
    _up(FIRST_BUTTON + int(button), cancelled);
    if (button == Button::catch_ball) _up(FIRST_BUTTON + int(Button::jump_catch));
    if (button == Button::pitch && there(button)) _tap(middle(*find(button)));  // the windup began by a tap, too
}

void TouchHands::walk(const Vec2& stick) {
    // A stick of less than 0.05 counts as let go, and a hidden one cannot be held.
    if (glm::length(stick) < 0.05f || !_screen.stick().visible()) return _up(THUMB);
    const Vec2 rest = _screen.stick().rest;
    if (!_screen.stick().held()) _up(THUMB);          // another role has taken it from him
    if (!_fingers.contains(THUMB)) _down(THUMB, _screen.to_view(rest));
    // The finger came down at the resting place, so a stick of (0, -1) ends one radius above it.
    _drag(THUMB, _screen.to_view(rest + stick * _screen.stick().rules.radius));
}

void TouchHands::look(const Vec2& drag) {
    if (drag == Vec2(0.0f)) return;
    // Each look moves this finger further. Beyond 300 from the open spot it is lifted and set down
    // there anew, or it would wander over the buttons and off the screen.
    const bool far = _fingers.contains(EYES) && glm::distance(_fingers[EYES], open_spot()) > 300;
    if (far) _up(EYES);
    if (!_fingers.contains(EYES)) _down(EYES, open_spot());
    _drag(EYES, _fingers[EYES] + drag);
}

void TouchHands::dive(const Vec2& way) {
    // The way comes first, so that the stick already leans there when the button is tapped.
    walk(way);
    if (const PlayButton& button = _screen.button(MatchButton::dive); button.usable()) _tap(middle(button));
}

// The pad shows where the mitt is, not where it goes.
void TouchHands::push_mitt(const Vec2& drag) {
    const DragPad& pad = _screen.mitt();
    if (!pad.visible()) return _up(MITT);
    const Rect place = pad.global_rect();
    if (!pad.held()) _up(MITT);
    if (!_fingers.contains(MITT)) _down(MITT, place.centre());
    const Catching& rig = _match.stage.catching;
    // A drag of 40 to the right moves the aim by 0.1. The y is turned round, as the aim grows
    // upwards.
    const Vec2 to = rig.aim + Vec2(drag.x, -drag.y) * 0.0025f, stance = rig.body->stance;
    // Turns the wanted aim into a place on the pad. With a stance of (0, 0) the aim (0.3, 0.53)
    // gives the stick (0.5, 0.5); the next line keeps it within 0.42 of the pad's width from its
    // centre.
    const Vec2 stick((to.x - 0.3f * stance.x) / 0.6f, (0.84f - 0.22f * stance.y - to.y) / 0.62f);
    _drag(MITT, place.centre() + limit_length(stick, 1.0f) * (0.42f * place.size.x));
}

void TouchHands::reach_home(const std::optional<Vec2>& aim) {
    const PlayButton& button = _screen.button(MatchButton::reach_home);
    if (!aim) return _up(HAND);
    // The button has to be usable for the finger to come down, but not for it to go on dragging
    // afterwards.
    if (!_fingers.contains(HAND) && button.usable()) _down(HAND, middle(button));
    if (_fingers.contains(HAND)) {
        // The drag is measured from where the control is now, so it shrinks as the hand nears the
        // aim.
        _drag(HAND, _fingers[HAND] + hand_drag(*_match.controls, *aim) * _screen.scale());
    }
}

void TouchHands::call_pitch(int kind, const DVec2& course) {
    const CallCard& card = _screen.call_card();
    if (!card.visible_in_tree()) return;
    const Rect box = card.course->global_rect();
    _tap(box.position + CallCard::share_of(course) * box.size);
    const std::vector<int>& kinds = _screen.view().kinds;
    // The place of the kind in the list is the number of its sign: with kinds {4, 7, 9}, kind 7
    // taps signs[1]. The kind must be in the list, or the number lies past its end.
    _tap(middle(*card.signs[size_t(std::ranges::find(kinds, kind) - kinds.begin())]));
    _screen.frame_step(0);  // only then can it be sent
    _tap(middle(*card.send));
}

void TouchHands::guess(int kind) {
    if (!_batting.guess->usable()) return;
    _tap(middle(*_batting.guess));
    // A step of no time lets the screen take in the first tap before a kind is chosen.
    _batting.frame_step(0);
    _tap(middle(*_batting.kinds[size_t(kind)]));
}

void TouchHands::choose_base(int base) {
    if (const PlayButton& button = _screen.button(throw_to(base)); button.usable()) _tap(middle(button));
}

// --- mouse and keys

static Key key_of(PlayerHands::Button button) {
    using B = PlayerHands::Button;
    // Some buttons share a key: jump_catch, block, pitch and swing are one, bare_hand and
    // pick_up_ball another. While such a key is down, press answers true for all who share it, and
    // let_go of one lets go for the others.
    switch (button) {
        case B::catch_ball: return game_keys::of(GameKey::catch_ball);
        case B::throw_ball: return game_keys::of(GameKey::throw_ball);
        case B::slide: return game_keys::of(GameKey::slide);
        case B::hold_base: return game_keys::of(GameKey::hold_base);
        case B::call_time: return game_keys::of(GameKey::call_time);
        case B::bare_hand:
        case B::pick_up_ball: return game_keys::of(GameKey::by_hand);
        case B::glove_toss: return game_keys::of(GameKey::toss);
        case B::bunt: return game_keys::of(GameKey::bunt);
        case B::jump_catch:
        case B::block:
        case B::pitch:
        case B::swing: return game_keys::of(GameKey::act);
        case B::pick_off_first: return Key::digit_1;
        case B::pick_off_second: return Key::digit_2;
        case B::pick_off_third: return Key::digit_3;
        // flip_bat is among these; press turns it away before it is counted as missing.
        default: return Key::none;                    // no key for it
    }
}

void KeyHands::_key(Key key, bool down) {
    // Sends on a change alone, so walk may repeat the same stick in every frame.
    if (std::exchange(_keys[size_t(key)], down) != down) send(InputEvent::key_press(key, down));
}

// A stroke of the key that leaves _keys as it is, for what is not held.
void KeyHands::_type(Key key, bool shift) {
    InputEvent event = InputEvent::key_press(key);
    event.shift = shift;
    send(event);
    send(InputEvent::key_press(key, false));
}

void KeyHands::_click(const Vec2& at) {
    // There is one left button: whatever it drags has to be let go before it can click.
    _hold_mouse(nullptr, {});
    send(InputEvent::mouse(MouseButton::left, at, true));
    send(InputEvent::mouse(MouseButton::left, at, false));
}

void KeyHands::_hold_mouse(const Control* on, const Vec2& at) {
    // The same control again sends nothing, so a drag goes on over many calls; another one gets a
    // release and then a press.
    if (std::exchange(_mouse_on, on) == on) return;
    send(InputEvent::mouse(MouseButton::left, at, false));
    if (on) send(InputEvent::mouse(MouseButton::left, at, true));
}

bool KeyHands::press(Button button) {
    const Key key = key_of(button);
    // No key is a refusal, a key already down a success; neither is counted.
    if (key == Key::none || _keys[size_t(key)]) return key != Key::none;
    if (!there(button)) return false;
    if (is_held(button)) _key(key, true);
    else _type(key, button >= Button::pick_off_first);
    return true;
}

void KeyHands::let_go(Button button, bool) {
    _key(key_of(button), false);
    // press merely struck the key, so the windup is ended by striking it again, if the button can
    // still be used.
    if (button == Button::pitch && there(button)) _type(game_keys::of(GameKey::act));
}

void KeyHands::walk(const Vec2& stick) {
    // A key knows no half way: the stick (0.5, -0.2) holds right alone, and falling back to 0.3 or
    // less lets it go.
    constexpr float LEANS = 0.3f;
    _key(game_keys::of(GameKey::right), stick.x > LEANS);
    _key(game_keys::of(GameKey::left), stick.x < -LEANS);
    _key(game_keys::of(GameKey::back), stick.y > LEANS);
    _key(game_keys::of(GameKey::forward), stick.y < -LEANS);
}

void KeyHands::look(const Vec2& drag) {
    if (drag == Vec2(0.0f)) return;
    const bool catches_mouse = _match.mode == UserMode::fielding || _match.mode == UserMode::running;
    // Here the click takes the place of the drag, which is lost; the looks that follow move the
    // view once the mouse is captured.
    if (catches_mouse && !_screen.captured()) return _click(open_spot());
    if (!_screen.captured()) _hold_mouse(&_screen, open_spot());
    // A captured mouse moves without a button and goes further, 9 becoming 10. Otherwise the view
    // is dragged with the button held on the screen itself.
    send(InputEvent::motion(open_spot(), _screen.captured() ? drag / 0.9f : drag, _screen.captured() ? 0 : 1));
}

void KeyHands::dive(const Vec2& way) {
    walk(way);
    _type(game_keys::of(GameKey::dive));
}

void KeyHands::push_mitt(const Vec2& drag) {
    const DragPad& pad = _screen.mitt();
    if (!pad.visible() || drag == Vec2(0.0f)) return;
    _hold_mouse(&pad, middle(pad));
    send(InputEvent::motion(middle(pad) + drag, drag, 1));
}

void KeyHands::reach_home(const std::optional<Vec2>& aim) {
    _key(game_keys::of(GameKey::slide), aim.has_value());
    // The slide key is down by now, but the mouse moves the hand only once the controls say that
    // it is held.
    if (!aim || !_match.controls->home_control_held()) return;
    const Vec2 drag = hand_drag(*_match.controls, *aim) * _screen.scale();
    send(InputEvent::motion(open_spot(), drag));
}

// The same order as with fingers: course, sign, a step of the screen, then send. Here too the kind
// must be one of those on the card.
void KeyHands::call_pitch(int kind, const DVec2& course) {
    const CallCard& card = _screen.call_card();
    if (!card.visible_in_tree()) return;
    const Rect box = card.course->global_rect();
    _click(box.position + CallCard::share_of(course) * box.size);
    const std::vector<int>& kinds = _screen.view().kinds;
    _click(middle(*card.signs[size_t(std::ranges::find(kinds, kind) - kinds.begin())]));
    _screen.frame_step(0);
    _click(middle(*card.send));
}

void KeyHands::guess(int kind) {
    if (!_batting.guess->usable()) return;
    _click(middle(*_batting.guess));
    _batting.frame_step(0);
    _click(middle(*_batting.kinds[size_t(kind)]));
}

// One key goes through the bases.
void KeyHands::choose_base(int) { _type(game_keys::of(GameKey::next_base)); }
