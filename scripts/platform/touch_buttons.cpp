/*
 * Follows a single finger from press to lift. handle() claims it when it lands on a button, shows
 * that button pressed only while the finger is over it, and fires it if the lift is on it too.
 * Other fingers are left to the screen.
 */
#include "scripts/platform/touch_buttons.h"

#include <ranges>

using engine::Button;
using engine::Handle;
using engine::InputEvent;

namespace {

bool takes(const Button& button, const engine::Vec2& point) {
    return button.visible_in_tree() && !button.disabled() && button.global_rect().contains(point);
}

}  // namespace

Button* TouchButtons::button_at(const engine::Vec2& point) const {
    // Searched from the end, so that of overlapping buttons the topmost wins.
    for (const Handle<Button>& button : std::views::reverse(buttons)) {
        if (button && takes(*button, point)) return button.get();
    }
    return nullptr;
}

bool TouchButtons::handle(const InputEvent& event) {
    if (event.kind != InputEvent::Kind::touch && event.kind != InputEvent::Kind::drag) return false;
    const bool touch = event.kind == InputEvent::Kind::touch;
    if (touch && event.pressed && touch_id < 0) {
        Button* const button = button_at(event.position);
        if (!button) return false;
        touch_id = event.index;
        touch_button = button;
        button->show_pressed(true);
    } else if (touch_id < 0 || event.index != touch_id) {
        return false;
    } else if (touch && !event.pressed) {
        // The button is copied because release() clears the member. All state is settled before
        // fire(), and no member is used after it. A lift elsewhere, a cancelled touch or a button
        // disabled meanwhile fires nothing, yet the event is still consumed.
        const Handle<Button> button = touch_button;
        release();
        event.handled = true;  // the action may take this screen away
        if (button && !event.cancelled && takes(*button, event.position)) button->fire();
        return true;
    } else if (!touch && touch_button) {
        touch_button->show_pressed(touch_button->global_rect().contains(event.position));
    }
    event.handled = true;
    return true;
}

void TouchButtons::release() {
    if (touch_button) touch_button->show_pressed(false);
    touch_button = nullptr;
    touch_id = -1;
}
