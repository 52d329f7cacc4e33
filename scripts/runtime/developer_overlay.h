// Place of the developers' figures over the picture. Players' builds have none: it stays hidden whatever it is told,
// and others may switch it off without asking whether it is there.
#pragma once

#include "engine/ui/control.h"

class DeveloperOverlay : public engine::Control {
public:
    DeveloperOverlay() : Control("DeveloperOverlay") {}
    bool enabled = false;
    void set_enabled(bool, bool = false) {
        enabled = false;
        set_visible(false);
    }
    void on_enter_tree() override {
        pointer_use = engine::PointerUse::ignore;
        set_enabled(false);
    }
};
