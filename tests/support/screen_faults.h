// Finds what is wrong with a screen as it is shown, without looking at the picture: texts that are cut, run out of
// their box, stay Korean or are too small to read, things that lie over each other or beyond the safe area, buttons too
// small for a thumb.
// What a dialog or a panel over the whole view hides is not looked at. Changes nothing.
#pragma once

#include <string>
#include <vector>

#include "engine/visual/view.h"

struct ScreenLimits {
    engine::Rect safe;           // view units; nothing to read or press may lie beyond it
    float finger = 0;            // view units: least breadth and height of what is pressed
    float letters = 0;           // view units: least size of what is read
    bool korean = true;          // the language that is set
};

struct ScreenFault {
    enum class Kind { cut, outside, overlap, small, unreadable, korean } kind{};
    std::string what, with;      // texts, or names of controls; with: what it lies over
    engine::Rect place;          // view units
    std::string told() const;    // a line for people
};
std::vector<ScreenFault> find_faults(engine::View& view, const ScreenLimits& limits);
