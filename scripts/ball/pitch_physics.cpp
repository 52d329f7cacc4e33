/*
 * Gives a pitch its pace, its error and its flight, and judges where it crosses. state loads the
 * spin and wobble of a kind into a ball, crossing flies that ball to a plane, and aim_velocity
 * calls crossing repeatedly to correct its aim. Falling stamina slows the pitch and widens its
 * spread and sway; miss adds the error of the release timing.
 */
#include "scripts/ball/pitch_physics.h"

#include <algorithm>
#include <cmath>

using engine::DVec2;
using engine::DVec3;
using engine::lerp;

namespace pitch_physics {
namespace {

// A kind out of range becomes the nearest valid one.
const PitchKind& type(int kind) { return TYPES[size_t(engine::clamp(kind, 0, KINDS - 1))]; }

double fatigue(double stamina) { return 1.0 - engine::clamp(stamina, 0.0, 100.0) / 100.0; }

}  // namespace

double speed(int kind, bool full, double stamina) {
    // At stamina 50 the loss is 1.1, so a full pitch still gains 0.8.
    return type(kind).speed + (full ? 1.9 : 0.0) - 2.2 * fatigue(stamina);
}

double control_spread(int kind, bool full, double stamina) {
    return type(kind).spread * (1.0 + 0.65 * fatigue(stamina)) * (full ? 1.35 : 1.0);
}

double sway_radius(double stamina, bool full) {
    // Tiredness shows only below stamina 70; at 35 the radius is about 0.10.
    const double tired = std::pow(engine::clamp((70.0 - stamina) / 70.0, 0.0, 1.0), 1.35);
    return lerp(0.0025, 0.255, tired) * (full ? 1.1 : 1.0);
}

DVec2 aim_sway(double stamina, bool full, double elapsed) {
    const double t = elapsed * lerp(0.85, 1.25, fatigue(stamina));
    // The weights on each axis add up to 1, so the sway never exceeds sway_radius on either.
    const DVec2 wave(0.73 * std::sin(2.05 * t + 0.35) + 0.27 * std::sin(4.8 * t + 1.1),
                     0.68 * std::sin(2.37 * t + 1.3) + 0.32 * std::sin(5.17 * t - 0.4));
    return DVec2(wave.x, 0.82 * wave.y) * sway_radius(stamina, full);
}

BallState state(const DVec3& from, const DVec3& velocity, int kind) {
    BallState ball = ball_physics::make_state(from, velocity);
    ball.pitch_acceleration = type(kind).spin;
    ball.pitch_wobble = type(kind).wobble;
    ball.pitch_reference_speed = glm::length(velocity);
    return ball;
}

PitchCrossing crossing(const DVec3& from, const DVec3& velocity, int kind, double plane) {
    return crossing_state(state(from, velocity, kind), plane);
}

PitchCrossing crossing_state(BallState ball, double plane) {
    if (ball.p.z >= plane) return {ball.p, 0.0, ball.bounces};
    double time = 0.0;
    for (int i = 0; i < 250; ++i) {
        const DVec3 before = ball.p;
        ball_physics::step(ball, ball_physics::STEP);
        time += ball_physics::STEP;
        if (ball.p.z >= plane) {
            // The last step began short of the plane, so the divisor is positive. The unused share
            // of that step comes off the time.
            const double f = (plane - before.z) / (ball.p.z - before.z);
            return {lerp(before, ball.p, f), time - (1.0 - f) * ball_physics::STEP, ball.bounces};
        }
    }
    // After 250 steps the ball is given up, and the point is where it got to, short of the plane.
    return {ball.p, time, ball.bounces};
}

DVec3 aim_velocity(const DVec3& from, const DVec3& target, double pace, int kind, int iterations) {
    const double t = glm::length(target - from) / pace;
    const DVec3 acceleration = DVec3(0.0, -ball_physics::GRAVITY, 0.0) + type(kind).spin;
    // The first guess treats the pull as constant over a straight flight lasting t and aims off by
    // a * t^2 / 2; the rounds below correct what that leaves out.
    DVec3 velocity = glm::normalize(target - from - acceleration * (t * t / 2.0)) * pace;
    for (int round = engine::clamp(iterations, 1, 5); round > 0; --round) {
        const PitchCrossing reached = crossing(from, velocity, kind);
        const DVec3 error = (target - reached.point) / std::max(reached.time, 0.1);
        // Only the sideways and height errors count, as the crossing is taken at a fixed z.
        // Normalising again keeps the pace exact.
        velocity = glm::normalize(velocity + DVec3(error.x, error.y, 0.0)) * pace;
    }
    return velocity;
}

double zone_distance(const DVec3& point) {
    return std::hypot(std::max(std::abs(point.x) - ZONE_HALF_WIDTH, 0.0),
                      std::max({ZONE_LOW - point.y, point.y - ZONE_HIGH, 0.0}));
}

// The ball need only touch the zone, so its centre may pass one radius outside; after a bounce it
// is no strike.
bool strike(const DVec3& point, int bounces) { return bounces <= 0 && zone_distance(point) <= ball_physics::RADIUS; }

DVec2 miss(int kind, bool full, double stamina, double timing, engine::Random& random) {
    const double spread = control_spread(kind, full, stamina);
    const double x = engine::clamp(random.normal(), -2.7, 2.7);
    const double y = engine::clamp(random.normal(), -2.7, 2.7);
    return DVec2(x, y) * spread + timing_bias(timing, full);
}

double timing_window(bool full) { return full ? 0.065 : 0.09; }

DVec2 timing_bias(double timing, bool full) {
    // Timing within half the window either way costs nothing. Without full, 0.165 s leaves 0.12 s
    // of excess and a bias of 0.367, which shifts the pitch by (0.066, -0.367).
    const double excess = std::max(std::abs(timing) - timing_window(full) / 2.0, 0.0);
    const double bias = std::copysign(0.58 * (1.0 - std::exp(-excess / 0.12)), timing);
    return {0.18 * bias, -bias};
}

}  // namespace pitch_physics
