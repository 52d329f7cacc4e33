// Where a ball in the air first comes down, told before it does.
#pragma once

#include <optional>

#include "scripts/ball/ball_physics.h"

struct Landing {
    engine::DVec3 at{0.0};  // m, centre of the ball
    double time = 0;        // s from now
};
std::optional<Landing> first_landing(BallState ball);  // none: it rolls, or flies longer than any fly
