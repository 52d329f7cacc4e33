#include "scripts/characters/pose_transition.h"

#include <algorithm>

using namespace engine;

void blend_from(const std::vector<BonePose>& from, std::vector<BonePose>& poses, double share) {
    for (size_t i = 0; i < std::min(from.size(), poses.size()); ++i) {
        poses[i].position = lerp(from[i].position, poses[i].position, share);
        poses[i].rotation = slerp(from[i].rotation, poses[i].rotation, share);
    }
}

void PoseTransition::begin(const Skeleton& skeleton, double seconds) {
    source = skeleton.poses();
    age = 0;
    duration = std::max(seconds, 0.001);
}

void PoseTransition::apply(Skeleton& skeleton, double dt) {
    if (source.empty()) return;
    age += std::max(dt, 0.0);
    const double share = smoothstep(0, duration, age);
    if (share < 1) {
        skeleton.edit_poses([&](std::vector<BonePose>& poses) { blend_from(source, poses, share); });
    }
    if (age >= duration) source.clear();
}
