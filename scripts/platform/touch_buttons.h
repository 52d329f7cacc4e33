// Lets one finger press the buttons of a screen that also reads raw touches: the screen offers it every event first.
// Owned by that screen, as are the buttons.
#pragma once

#include <vector>

#include "engine/ui/controls.h"

class TouchButtons {
public:
    std::vector<engine::Handle<engine::Button>> buttons;  // later ones lie on top
    int touch_id = -1;                                    // the finger that holds a button, -1: none
    engine::Handle<engine::Button> touch_button;          // that it holds

    // True: it was for a button, and nobody else sees the event.
    bool handle(const engine::InputEvent& event);
    engine::Button* button_at(const engine::Vec2& point) const;  // view units
    void release();                                              // without acting; when the screen closes
};
