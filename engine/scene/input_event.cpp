/*
 * Builds events for touch, mouse and keys, each with its kind and the fields that go with it; the
 * rest keep the defaults of InputEvent. The named fields have to stand in the order in which the
 * struct declares them, as C++ demands.
 */
#include "engine/scene/input_event.h"

namespace engine {

InputEvent InputEvent::touch(int index, Vec2 position, bool pressed, bool cancelled) {
    return {.kind = Kind::touch, .index = index, .position = position, .pressed = pressed, .cancelled = cancelled};
}
InputEvent InputEvent::drag(int index, Vec2 position, Vec2 relative) {
    return {.kind = Kind::drag, .index = index, .position = position, .relative = relative};
}
InputEvent InputEvent::mouse(MouseButton button, Vec2 position, bool pressed) {
    return {.kind = Kind::mouse_button, .position = position, .pressed = pressed, .button = button};
}
InputEvent InputEvent::motion(Vec2 position, Vec2 relative, uint8_t buttons_held) {
    return {.kind = Kind::mouse_motion, .position = position, .relative = relative, .buttons_held = buttons_held};
}
InputEvent InputEvent::key_press(Key key, bool pressed, bool repeat) {
    return {.kind = Kind::key, .pressed = pressed, .repeat = repeat, .key = key};
}

}  // namespace engine
