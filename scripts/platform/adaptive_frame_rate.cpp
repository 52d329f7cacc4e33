/*
 * Adds up seconds of overload at 60 and of steady frames at 30, and changes the target, with all
 * sums back at zero, once they last long enough.
 */
#include "scripts/platform/adaptive_frame_rate.h"

#include <algorithm>

int AdaptiveFrameRate::step(double dt, double smoothed_ms, bool at_floor, int target) {
    if (dt <= 0 || dt > 0.25) return target;
    if (target >= 60) {
        // Relief counts double: 4 s of overload are gone after 2 s without.
        overloaded_seconds =
            at_floor && smoothed_ms > 24 ? overloaded_seconds + dt : std::max(0.0, overloaded_seconds - 2 * dt);
        if (overloaded_seconds < 5) return target;
        reset();
        return 30;
    }
    limited_seconds += dt;
    stable_seconds = smoothed_ms < 36.5 ? stable_seconds + dt : 0;
    if (limited_seconds < 45 || stable_seconds < 12) return target;
    reset();
    return 60;
}

void AdaptiveFrameRate::reset() { *this = {}; }
