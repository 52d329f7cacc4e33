// Whether a pitch meets the batter's body, and where over the plate a ball is a strike. World frame, m. Stateless.
#pragma once

#include <optional>

#include "scripts/players/player_bones.h"

namespace pitch_body_contact {

struct Hit {
    double f;            // share (0..1) of the tick
    engine::Vec3 point;  // the ball's centre
    const char* region;  // "torso", "shin_L", ...
    double body_radius;
};
// The earliest touch of the tick. Take body_points before and after it; a guard widens the shin of its side.
std::optional<Hit> sweep(const engine::Vec3& ball_before, const engine::Vec3& ball_after, const BodyPoints& before,
                         const BodyPoints& after, std::optional<Side> guard = {});
bool in_strike_zone(const engine::Vec3& ball);  // touches the zone standing over the plate

}  // namespace pitch_body_contact
