// One thing done by finger, mouse or keyboard, as every receiver sees it. Positions and motions are in view units, not
// in window pixels. Made by the platform, or by a test.
#pragma once

#include <cstdint>
#include <string>

#include "engine/core/math.h"

namespace engine {

// Physical keys, named after their place on an American keyboard.
enum class Key : uint8_t {
    none,
    a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w, x, y, z,
    digit_0, digit_1, digit_2, digit_3, digit_4, digit_5, digit_6, digit_7, digit_8, digit_9,
    escape, enter, space, tab, backspace, del, home, end, page_up, page_down, left, right, up, down,
    shift, control, alt, f1, f2, f3, f4, f5, f6, f7, f8, f9, f10, f11, f12, other,
    count
};
enum class MouseButton : uint8_t { none, left, right, middle, wheel_up, wheel_down, other };

struct InputEvent {
    enum class Kind : uint8_t { touch, drag, mouse_button, mouse_motion, key };
    Kind kind = Kind::touch;
    int index = 0;                // finger
    Vec2 position{0.0f};
    Vec2 relative{0.0f};          // drag, mouse_motion
    bool pressed = false;         // touch, mouse_button, key
    bool cancelled = false;       // touch: the system took the finger away
    bool repeat = false;          // key
    MouseButton button = MouseButton::none;
    uint8_t buttons_held = 0;     // mouse_motion: bit 0 left, bit 1 right, bit 2 middle
    bool double_click = false;
    Key key = Key::none;
    bool shift = false, control = false, alt = false;
    bool from_touch = false;      // a pointer press made of a touch that nobody took
    mutable bool handled = false; // nobody after the one who sets it sees the event

    static InputEvent touch(int index, Vec2 position, bool pressed, bool cancelled = false);
    static InputEvent drag(int index, Vec2 position, Vec2 relative);
    static InputEvent mouse(MouseButton button, Vec2 position, bool pressed);
    static InputEvent motion(Vec2 position, Vec2 relative, uint8_t buttons_held = 0);
    static InputEvent key_press(Key key, bool pressed = true, bool repeat = false);
};

}  // namespace engine
