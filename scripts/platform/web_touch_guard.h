// Cleans what a browser makes of touches: measures drags itself, drops jumps and the mouse events sent on behalf of
// fingers. Every touch screen owns one and passes each event through it first. Outside a browser it changes nothing.
#pragma once

#include <map>

#include "engine/scene/input_event.h"

class WebTouchGuard {
public:
    WebTouchGuard();  // looks at the device

    bool enabled;
    std::map<int, engine::Vec2> positions;  // of the fingers that are down
    int64_t ignore_mouse_until = 0;         // ms on the engine's clock
    engine::Vec2 viewport_size{0.0f};       // at the last event

    // False: the screen drops the event. The motion of a drag is put right in place.
    bool filter_event(engine::InputEvent& event, const engine::Vec2& viewport);
    // With every reset of the screen's own input. preserve: a finger whose drag goes on.
    void reset(int preserve = -1);
};
