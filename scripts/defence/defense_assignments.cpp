#include "scripts/defence/defense_assignments.h"

#include <algorithm>
#include <cmath>

using engine::DVec3;

namespace defense_assignments {

double run_time(double distance, double speed, double top_speed, double acceleration) {
    const double ramp = std::max(0.0, (top_speed - speed) / acceleration);
    const double ramp_distance = speed * ramp + acceleration / 2.0 * ramp * ramp;
    if (distance > ramp_distance) return ramp + (distance - ramp_distance) / std::max(top_speed, 0.1);
    return (std::sqrt(speed * speed + 2.0 * acceleration * distance) - speed) / acceleration;
}

double arrival_time(const DVec3& position, const DVec3& velocity, const DVec3& point, double top_speed) {
    constexpr double ACCELERATION = 8.0;  // m/s²
    const DVec3 offset(point.x - position.x, 0.0, point.z - position.z);
    const double length = glm::length(offset), distance = length - 0.25;
    if (!(distance > 0.0)) return 0.0;
    const double along = glm::dot(velocity, offset) / length;
    const double stopping = std::max(0.0, -along) / ACCELERATION;  // of a motion the other way
    return run_time(distance, engine::clamp(along, 0.0, top_speed), top_speed, ACCELERATION) + stopping;
}

}  // namespace defense_assignments
