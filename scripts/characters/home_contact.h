// Plays at the plate: when the glove first touches a runner's body, and when the runner touches home. World frame, m;
// moments are shares (0..1) of the tick, infinity: not in this tick. Stateless.
#pragma once

#include <span>
#include <vector>

#include "scripts/players/player_bones.h"

namespace home_contact {

inline constexpr double GLOVE_RADIUS = 0.105;

struct Sample {
    engine::Vec3 point;
    double radius;
};
std::vector<engine::Vec3> hands(const engine::Skeleton& skeleton, const PlayerBones& bones);  // fingertips and palms
std::vector<Sample> body(const engine::Skeleton& skeleton, const PlayerBones& bones);  // spheres all over the runner
// Counts from the moment at which the fielder has the ball.
double tag_fraction(const engine::Vec3& glove_before, const engine::Vec3& glove_after, std::span<const Sample> before,
                    std::span<const Sample> after, double possessed_fraction = 0);
double plate_fraction(std::span<const engine::Vec3> before, std::span<const engine::Vec3> after);

}  // namespace home_contact
