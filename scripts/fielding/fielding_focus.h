// One short slow motion a play, when the human reaches for a fast ball that will pass awkwardly close to the glove.
// Owned by the match controller, who multiplies its step by the answer. Offline only.
#pragma once

#include "scripts/fielding/catch_timing.h"

class FieldingFocus {
public:
    static constexpr double SCALE = 0.55;
    static constexpr double HOLD_SECONDS = 0.42;

    bool used = false;       // has fired in this play
    double remaining = 0.0;  // s of real time
    double scale = 1.0;

    // A ball that will pass close by the glove, but not into it, in a moment.
    bool difficult_approach(const engine::DVec3& ball, const engine::DVec3& velocity, const engine::DVec3& glove) const;
    // Time scale for this step. dt is real time, s.
    double advance(double dt, bool live, bool allowed, bool online, bool candidate);
    void reset() { *this = FieldingFocus(); }
};
