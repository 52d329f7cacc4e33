/*
 * Flies its own copy of the ball ahead until the bounce count rises, so the caller's state stays
 * as it was.
 */
#include "scripts/ball/landing.h"

std::optional<Landing> first_landing(BallState ball) {
    constexpr double LONGEST_FLIGHT = 12;  // s
    const int before = ball.bounces;
    for (double time = 0; time < LONGEST_FLIGHT && !ball.rolling && !ball.stopped;) {
        ball_physics::step(ball, ball_physics::STEP);
        time += ball_physics::STEP;
        if (ball.bounces > before) return Landing{ball.last_bounce, time};
    }
    return std::nullopt;
}
