/*
 * Predicts how near the ball will pass the glove and when, and turns a press in the window into a
 * short-lived credit. advance() refreshes the prediction that press() and ring() read. caught()
 * uses up the credit.
 */
#include "scripts/fielding/catch_timing.h"

#include <algorithm>
#include <cmath>

using engine::DVec3;

void CatchTiming::advance(double dt, const DVec3& ball, const DVec3& velocity, const DVec3& glove, bool live) {
    feedback_age += dt;
    armed = std::max(0.0, armed - dt);
    eta = miss = std::numeric_limits<double>::infinity();
    showing = false;
    if (!live) return;
    // Straight ahead, falling unless it rolls: good enough for a ring, and cheap enough for every step.
    const bool rolling = ball.y < 0.3 && std::abs(velocity.y) < 2.5;
    for (int i = 0; i <= 30; ++i) {
        const double t = i * 0.05;
        DVec3 ahead = ball + velocity * t;
        if (!rolling) ahead.y = std::max(0.04, ahead.y - 4.9 * t * t);
        const double distance = glm::distance(ahead, glove);
        // Strictly less keeps the earliest of equal distances. Samples are 0.05 s apart, so eta
        // falls on multiples of that, up to 1.5 s.
        if (distance < miss) {
            miss = distance;
            eta = t;
        }
    }
    showing = eta <= LEAD && miss <= REACH && glm::length(velocity) > 1.2;
}

double CatchTiming::ring() const { return showing ? engine::clamp(eta / LEAD, 0.0, 1.0) : 1.0; }

void CatchTiming::press() {
    if (in_window()) armed = ARMED_SECONDS;
}

bool CatchTiming::caught() {
    perfect = armed > 0.0;
    armed = 0.0;
    showing = false;
    if (perfect) {
        feedback = "퍼펙트 캐치";
        feedback_age = 0.0;
    }
    return perfect;
}
