/*
 * Lets keys and mouse work the same buttons and view pad that fingers use, and keeps track of who
 * holds what. Events pass the guard first; keys and captured mouse buttons then go through _press
 * and _release, which record a hold for each button they press down. Each frame the screen
 * refreshes, takes or frees the mouse as allowed, and fades the thumb controls while it is
 * captured. Losing focus or sight lets go of everything.
 */
#include "scripts/platform/play_screen.h"

#include <algorithm>
#include <utility>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"

using namespace engine;

PlayScreen::PlayScreen(std::string node_name, const Vec2& reference) : FittedScreen(std::move(node_name), reference) {
    set_frame_steps(true);
    set_input(true);
}

void PlayScreen::on_enter_tree() {
    FittedScreen::on_enter_tree();
    tree()->focus_lost.connect(*this, [this] { _stop(); });
}

// Otherwise the pointer would stay captured with no screen left to free it.
void PlayScreen::on_exit_tree() { capture(false); }

void PlayScreen::_stop() {
    release_all();
    capture(false);
}

void PlayScreen::frame_step(double) {
    const bool seen = visible_in_tree();
    // Stops once, on the frame in which the screen goes out of sight; hidden frames after that do
    // nothing.
    if (std::exchange(_seen, seen) && !seen) _stop();
    if (!seen) return;
    refresh();
    // On the web capture is not taken up again from here, as browsers want a click for it; there
    // it comes from _mouse.
    if (!_may_capture()) _free_mouse();
    else if (_capture_wanted && device().focused && !device().is_web()) capture(true);
    _fade_thumbs();
    request_redraw();
}

// How strong each is otherwise, the screen and the player say.
void PlayScreen::_fade_thumbs() {
    constexpr float FADED = 1.0f / 3;
    for (const auto& child : children()) {
        if (!dynamic_cast<PlayButton*>(child.get()) && !dynamic_cast<MoveStick*>(child.get())) continue;
        auto& thumb = static_cast<Control&>(*child);
        Strength& strength = _thumbs[&thumb];
        // An opacity other than the one last set here was given by somebody else and becomes the
        // new full strength. Thus 0.9 is shown as 0.3 during capture and returns to 0.9, instead
        // of shrinking by a third of itself frame after frame.
        if (thumb.opacity() != strength.shown) strength.own = thumb.opacity();  // set anew since
        strength.shown = _captured ? strength.own * FADED : strength.own;
        thumb.set_opacity(strength.shown);
    }
}

PlayButton& PlayScreen::add_button(std::string text, std::string_view look) {
    return add(std::make_unique<PlayButton>(std::move(text), look));
}

PlayButton& PlayScreen::add_choice(Control& row, std::string text, float font, std::function<void()> pressed) {
    PlayButton& made = row.add(std::make_unique<PlayButton>(std::move(text), "pill"));
    made.set_font_size(font);
    if (pressed) made.pressed.connect(*this, std::move(pressed));
    return made;
}

Label& PlayScreen::add_label(const char* label_name, float font, Align across, const char* text) {
    Label& made = make<Label>(label_name, text);
    made.set_font_size(font);
    // The size asked for is kept, so size_letters starts from it and not from an already adjusted
    // one.
    _labels.emplace_back(&made, font);
    made.set_align(across);
    made.set_outline({0, 0, 0, 0.75f}, 3);  // it stands before grass and sky alike
    return made;
}

void PlayScreen::size_letters() {
    for (const auto& [label, font] : _labels) label->set_font_size(legible(font));
}

// --- what is held

void PlayScreen::release_all(bool keep_view) {
    // keep_view spares the guard and the finger on the view pad; holds by keys end in either case.
    if (!keep_view) _guard.reset();
    _release_keys();
    if (!is_inside_tree()) return;
    for (const auto& child : children()) {
        if (!keep_view || child.get() != view_pad) Ui::of(*tree()).let_go(*child);
    }
}

void PlayScreen::_release_keys() {
    // The list is emptied before the buttons are told, so a callback that releases again finds
    // nothing left to do.
    for (const KeyHold& hold : std::exchange(_key_holds, {})) {
        if (hold.button) hold.button->let_go(true);
    }
}

bool PlayScreen::_press(int key, const std::vector<PlayButton*>& buttons) {
    _release(key);  // its last release may have gone elsewhere
    // The first usable button wins, which lets one key serve several buttons that take turns on
    // screen.
    const auto button = std::ranges::find_if(buttons, &PlayButton::usable);
    if (button == buttons.end()) return false;
    if ((*button)->down) {
        // Recorded before hold, whose callback may release all keys; recorded afterwards, the
        // entry would outlive that. If the button refuses, the entry stays until the key comes up,
        // and let_go then does nothing.
        _key_holds.push_back({key, *button});
        (*button)->hold();
    } else {
        (*button)->fire();
    }
    return true;
}

bool PlayScreen::_release(int key) {
    const auto at = std::ranges::find(_key_holds, key, &KeyHold::key);
    if (at == _key_holds.end()) return false;
    // Copied and erased first, since let_go runs callbacks that may change the list.
    const Handle<PlayButton> button = at->button;
    _key_holds.erase(at);
    if (button) button->let_go();
    return true;
}

// --- input

void PlayScreen::input(InputEvent& event) {
    const bool lets_go = event.kind == InputEvent::Kind::mouse_button && !event.pressed;
    if (!_guard.filter_event(event, tree()->view_size)) {
        // A filtered mouse release is still passed on, or a control pressed earlier would stay
        // held.
        event.handled = !lets_go;  // what the mouse may hold since before the touch
    } else if (event.kind == InputEvent::Kind::key) {
        _key(event);
    } else if (event.kind == InputEvent::Kind::mouse_button || event.kind == InputEvent::Kind::mouse_motion) {
        _mouse(event);
    }
}

void PlayScreen::_key(InputEvent& event) {
    if (event.repeat || !has_keyboard()) return;
    if (event.key == Key::escape) {
        if (!event.pressed) return;
        event.handled = escape_only_frees && _captured;
        // Clearing the wish keeps frame_step from capturing the mouse again on the next frame.
        if (escape_only_frees) _capture_wanted = false;  // else a pause frees it, and gives it back
        _free_mouse();
    } else if (!event.pressed) {
        event.handled = _release(int(event.key));
    } else {
        // Stops at the first rule that fits the key and finds a usable button; a rule whose
        // buttons are all out of use lets a later one with the same key try.
        event.handled = std::ranges::any_of(key_rules, [&](const KeyRule& rule) {
            return game_keys::of(rule.key) == event.key && _press(int(event.key), rule.buttons);
        });
    }
}

void PlayScreen::_mouse(InputEvent& event) {
    if (event.kind == InputEvent::Kind::mouse_motion) {
        const Touch touch{.at = to_local(event.position), .by = event.relative};
        if (_captured) {
            event.handled = true;
            if (view_pad) view_pad->moved.emit(touch);
        } else if (!_key_holds.empty() && event.buttons_held == 0) {
            // The mouse goes with what a key holds, as the thumb does that holds it.
            const Handle<PlayButton> button = _key_holds.front().button;
            if (button && button->held() && button->drag) button->drag(touch);
        }
        return;
    }
    const bool left = event.button == MouseButton::left;
    // Mouse buttons share the list of holds with the keys, and the minus sign keeps their numbers
    // apart.
    const int key = -int(event.button);
    if (!event.pressed) {
        event.handled = _release(key) || _captured;
    } else if (_captured) {
        event.handled = true;
        if (left || event.button == MouseButton::right) _press(key, left ? left_click : right_click);
    } else if (left && _may_capture() && _misses_buttons(event.position)) {
        _capture_wanted = event.handled = true;
        capture(true);
    }
}

bool PlayScreen::_misses_buttons(const Vec2& view_point) const {
    const Control* const hit = Ui::of(*tree()).control_at(view_point);
    // Empty ground counts, and so do direct children that are no buttons, such as the view pad.
    // Anything nested deeper keeps its click.
    return !hit || (hit->parent() == this && !dynamic_cast<const Button*>(hit));
}

void PlayScreen::_free_mouse() {
    // Holds made while captured end with it, but without capture the keys held are left alone.
    if (_captured) _release_keys();
    capture(false);
}

void PlayScreen::capture(bool on) {
    // The device is asked only when the state changes, so calling this every frame costs nothing.
    if (std::exchange(_captured, on) == on) return;
    if (device().capture_mouse) device().capture_mouse(on);
}

bool PlayScreen::has_keyboard() {
    const Device& machine = device();
    return machine.is_desktop() || (machine.is_web() && (machine.web_host == "windows" || machine.web_host == "macos" ||
                                                         machine.web_host == "linux"));
}

Vec2 PlayScreen::key_direction() const {
    const Vec2 way = game_keys::steering(*tree());
    // Two keys at once, (1, 1), become (0.71, 0.71), no faster than one alone. Zero is returned as
    // it is, since normalizing it would divide by zero.
    return way == Vec2(0.0f) ? way : glm::normalize(way);
}
