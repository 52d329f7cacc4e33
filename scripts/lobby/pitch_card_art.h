// The card of a kind of pitch, with the way it breaks: what the shop shows in place of a thing to wear. Only draws.
#pragma once

#include "engine/ui/control.h"

class PitchCardArt : public engine::Control {
public:
    PitchCardArt(int kind, bool owned);
    void draw(engine::Canvas& canvas) override;

private:
    int _kind;
    bool _owned;
};
