// Whether somebody plays by fingers or by mouse and keys: as the machine suggests, until he shows otherwise. For the
// words of guides.
#pragma once

#include "engine/scene/input_event.h"
#include "scripts/platform/play_screen.h"

class HandsUsed {
public:
    bool keys() const { return !_touched && PlayScreen::has_keyboard(); }
    // True: it is now the other way.
    bool see(const engine::InputEvent& event) {
        using Kind = engine::InputEvent::Kind;
        const bool before = keys();
        if (event.kind == Kind::touch || event.kind == Kind::key) _touched = event.kind == Kind::touch;
        return keys() != before;
    }

private:
    bool _touched = false;
};
