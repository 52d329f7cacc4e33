#include "engine/scene/input_event.h"

namespace engine {

InputEvent InputEvent::touch(int index, Vec2 position, bool pressed, bool cancelled) {
    InputEvent event;
    event.index = index;
    event.position = position;
    event.pressed = pressed;
    event.cancelled = cancelled;
    return event;
}
InputEvent InputEvent::drag(int index, Vec2 position, Vec2 relative) {
    InputEvent event;
    event.kind = Kind::drag;
    event.index = index;
    event.position = position;
    event.relative = relative;
    return event;
}
InputEvent InputEvent::mouse(MouseButton button, Vec2 position, bool pressed) {
    InputEvent event;
    event.kind = Kind::mouse_button;
    event.button = button;
    event.position = position;
    event.pressed = pressed;
    return event;
}
InputEvent InputEvent::motion(Vec2 position, Vec2 relative, uint8_t buttons_held) {
    InputEvent event;
    event.kind = Kind::mouse_motion;
    event.position = position;
    event.relative = relative;
    event.buttons_held = buttons_held;
    return event;
}
InputEvent InputEvent::key_press(Key key, bool pressed, bool repeat) {
    InputEvent event;
    event.kind = Kind::key;
    event.key = key;
    event.pressed = pressed;
    event.repeat = repeat;
    return event;
}

}  // namespace engine
