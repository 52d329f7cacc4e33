// How long a fielder needs to a point: the one estimate by which both sides of a play judge who is first.
// Stateless.
#pragma once

#include "engine/core/math.h"

namespace defense_assignments {

// Seconds for a distance at a speed that grows by the acceleration (m/s²) up to the top speed.
double run_time(double distance, double speed, double top_speed, double acceleration);
// Seconds to come within 0.25 m of the point on the ground; positions in m, speeds in m/s.
double arrival_time(const engine::DVec3& position, const engine::DVec3& velocity, const engine::DVec3& point,
                    double top_speed = 6.7);

}  // namespace defense_assignments
