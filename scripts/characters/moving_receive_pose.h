// Lets the legs run on while the arms catch: the gait's legs are taken before the catch is posed and laid back over it.
// Stateless; the capture lives with its user for one step.
#pragma once

#include "scripts/players/player_bones.h"

namespace moving_receive_pose {

struct Capture {
    std::array<std::pair<int, engine::BonePose>, 8> legs;  // bone and local pose; -1: none
    int pelvis = -1;
    engine::Vec3 pelvis_position{0.0f};
};
Capture capture(const engine::Skeleton& skeleton, const PlayerBones& bones);
// Speed of the fielder over the ground, m/s: nothing below 0.35, all of the legs from 2.2 on.
void apply(engine::Skeleton& skeleton, const Capture& capture, double speed);

}  // namespace moving_receive_pose
