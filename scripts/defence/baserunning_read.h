// What both sides of a play estimate: will a fly drop, how fast is a throw, how long does a runner need.
// Stateless; decides nothing itself.
//
// World frame, metres, seconds.
#pragma once

#include <span>

#include "engine/core/math.h"
#include "scripts/ball/ball_physics.h"

namespace baserunning_read {

// A deep fair ball in the air that no fielder can reach: runners may leave their bases. One velocity a fielder.
bool safe_to_break(const BallState& ball, std::span<const engine::DVec3> fielders,
                   std::span<const engine::DVec3> velocities, double top_speed);
// m from his base, 1 or 2: so far off a runner can wait for a fly to the outfield, and still be back if it is caught.
double safe_lead(const BallState& ball, int base);
// A fly so deep that a runner on second can take third once it is caught: he waits for that on his bag.
bool third_after_catch(const BallState& ball);
double throw_speed(double distance, bool outfield);  // m/s
constexpr double windup(bool outfield) { return outfield ? 1.38 : 0.7; }  // s from the glove until the ball leaves
constexpr double PASSES_ON = 0.5;                    // the same of one who knows where it goes before he has it
constexpr double RELAYED_FROM = 48;                  // m: an outfielder's throw goes to a man in between,
constexpr double relay_place(double distance) { return distance * 0.48 < 27 ? distance * 0.48 : 27; }  // m from its end
double throw_time(double distance, bool outfield);   // s from glove to glove, by that man where it is far
constexpr double THIRD_IS_SURE = 2.7;                // s that a batter on his way there spares: he has a double already
double runner_eta(const engine::DVec3& position, double speed, const engine::DVec3& bag, double top_speed);  // s

}  // namespace baserunning_read
