/*
 * Fires one slow motion in a play and eases the time scale into it and out again; a step with live
 * false is what arms it for the next play.
 */
#include "scripts/fielding/fielding_focus.h"

#include <algorithm>

using engine::DVec3;

bool FieldingFocus::difficult_approach(const DVec3& ball, const DVec3& velocity, const DVec3& glove) const {
    if (used || glm::length(velocity) <= 9.0 || ball.y <= 0.45) return false;
    CatchTiming forecast;
    forecast.advance(0.0, ball, velocity, glove, true);
    const bool soon = forecast.eta >= 0.1 && forecast.eta <= 0.38;
    return forecast.showing && soon && forecast.miss > 0.3 && forecast.miss < 1.45;
}

double FieldingFocus::advance(double dt, bool live, bool allowed, bool online, bool candidate) {
    if (!live) {
        reset();
        return scale;
    }
    if (online || !allowed) {
        remaining = 0.0;
        return scale = 1.0;
    }
    if (candidate && !used) {
        used = true;
        remaining = HOLD_SECONDS;
    }
    const double target = remaining > 0.0 ? SCALE : 1.0;
    remaining = std::max(0.0, remaining - dt);
    // From 1 to 0.55 takes about 0.06 s at 7 per second, the way back 0.11 s at 4.
    return scale = engine::move_toward(scale, target, (target < scale ? 7.0 : 4.0) * dt);
}
