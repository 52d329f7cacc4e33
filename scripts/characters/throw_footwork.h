// Keeps the feet of a standing thrower on the ground: both where they stood when the throw began, the left one stepping
// towards the target before the release. Owned by the thrower; each throw begins anew.
#pragma once

#include <optional>

#include "scripts/players/player_bones.h"

class ThrowFootwork {
public:
    Sided<std::optional<engine::Vec3>> anchors;  // world, of the feet at the beginning
    engine::Vec3 origin{0.0f};                   // world, of the body then
    engine::Vec3 forward{0, 0, -1};              // level, to the target
    double weight = 0;                           // 0..1

    void begin(const engine::Skeleton& skeleton, const PlayerBones& bones, const engine::Vec3& root_position,
               const engine::Vec3& target);
    // After the throw's clip has posed the body. Speed over the ground, m/s; time, release and length of the clip, s.
    void apply(engine::Skeleton& skeleton, const PlayerBones& bones, const engine::Vec3& root_position, double speed,
               double time, double release, double length, double dt);
};
