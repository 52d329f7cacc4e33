#include "scripts/defence/baserunning_read.h"

#include <algorithm>
#include <cmath>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/ball/landing.h"
#include "scripts/defence/defense_assignments.h"

using engine::DVec3;

namespace baserunning_read {
namespace {

// Ordinary reach of a glove from where the fielder stands.
constexpr double REACH_HEIGHT = 2.8, REACH = 1.35;  // m
constexpr double READY = 0.22;                      // s to be there before the ball

bool can_be_caught(const DVec3& ball, double in, std::span<const DVec3> fielders, std::span<const DVec3> velocities,
                   double top_speed) {
    for (size_t i = 0; i < fielders.size(); ++i) {
        const DVec3 to_fielder = flat(fielders[i] - ball);
        const double distance = glm::length(to_fielder);
        const DVec3 goal = distance > REACH ? flat(ball) + to_fielder * (REACH / distance) : fielders[i];
        const DVec3 velocity = i < velocities.size() ? velocities[i] : DVec3(0.0);
        if (defense_assignments::arrival_time(fielders[i], velocity, goal, top_speed) <= in + READY) return true;
    }
    return false;
}

}  // namespace

bool safe_to_break(const BallState& ball, std::span<const DVec3> fielders, std::span<const DVec3> velocities,
                   double top_speed) {
    if (ball.out_of_play || fielders.empty() || glm::length(flat(ball.p)) < 11.0) return false;
    BallState ahead = ball;
    constexpr double DT = 1.0 / 30.0;
    for (int i = 1; i <= 150; ++i) {
        ball_physics::step(ahead, DT);
        if (ahead.out_of_play) return false;
        const double above_ground = ahead.p.y - ball_physics::ground_height(ahead.p.x, ahead.p.z);
        const bool in_reach = above_ground <= REACH_HEIGHT;
        if (in_reach && can_be_caught(ahead.p, i * DT, fielders, velocities, top_speed)) return false;
        if (ahead.bounces > ball.bounces || above_ground <= ball_physics::RADIUS + 0.035) {
            return ahead.p.z < -39.0 && std::abs(ahead.p.x) < -ahead.p.z - 1.0;  // deep, and well inside the lines
        }
    }
    return false;
}

double safe_lead(const BallState& ball, int base) {
    constexpr double NEARLY_HALF_WAY = 12.5, PAST_INFIELD = 42, OVER_GLOVES = 3.2;  // m
    constexpr double STARTS = 1, RUNS = 7.3;                                        // s, m/s
    BallState ahead = ball;
    while (glm::length(flat(ahead.p)) < PAST_INFIELD) {
        ball_physics::step(ahead, ball_physics::STEP);
        if (ahead.bounces > ball.bounces || ahead.rolling || ahead.stopped) return 0;
    }
    const auto landing = ahead.p.y > OVER_GLOVES ? first_landing(ahead) : std::nullopt;
    if (!landing) return 0;
    const DVec3& at = landing->at;
    if (std::abs(at.x) > -at.z - 1.0) return 0;  // maybe foul: he would have to walk back
    const DVec3 &own = BAGS[size_t(base)], &next = BAGS[size_t(base) + 1];
    const auto covers = [&](const DVec3& bag) { return RUNS * (throw_time(flat_distance(at, bag), true) - STARTS); };
    const double in_time = flat_distance(own, next) - covers(next);  // should it fall before a man who comes in
    return std::clamp(covers(own), 0.0, std::max(in_time, NEARLY_HALF_WAY));
}

bool third_after_catch(const BallState& ball) {
    constexpr double RUN = 4.4, SPARE = 0.8, HIGH = 3;  // s, s, s in the air
    const auto landing = first_landing(ball);
    return landing && landing->time > HIGH && throw_time(flat_distance(landing->at, BAGS[3]), true) > RUN + SPARE;
}

double throw_time(double distance, bool outfield) {
    const bool relayed = outfield && distance > RELAYED_FROM;
    const double last = relayed ? relay_place(distance) : 0, first = distance - last;
    const double passed_on = relayed ? PASSES_ON + last / throw_speed(last, false) : 0;
    return windup(outfield) + first / throw_speed(first, outfield) + passed_on;
}

double throw_speed(double distance, bool outfield) {
    if (outfield) return engine::clamp(24.0 - 0.045 * distance, 19.0, 23.0);
    return engine::clamp(26.0 - 0.025 * distance, 23.0, 26.0);
}

double runner_eta(const DVec3& position, double speed, const DVec3& bag, double top_speed) {
    const double distance = std::max(0.0, glm::length(flat(bag - position)) - 0.25);
    const double top = std::max(top_speed, 0.1);
    return defense_assignments::run_time(distance, engine::clamp(speed, 0.0, top), top, 5.6);
}

}  // namespace baserunning_read
