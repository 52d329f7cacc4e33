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
    _apart.clear();
    age = 0;
    duration = std::max(seconds, 0.001);
}

void PoseTransition::apply(Skeleton& skeleton, double dt) {
    if (source.empty()) return;
    age += std::max(dt, 0.0);
    const double left = 1 - share();
    if (left > 0) {
        skeleton.edit_poses([&](std::vector<BonePose>& poses) {
            // What lies between the two is taken once, and then fades: a way round that was chosen anew in each step
            // would throw an arm from one side to the other.
            for (size_t i = _apart.size(); i < std::min(source.size(), poses.size()); ++i) {
                _apart.push_back({source[i].position - poses[i].position,
                                  glm::conjugate(poses[i].rotation) * source[i].rotation});
            }
            for (size_t i = 0; i < std::min(_apart.size(), poses.size()); ++i) {
                const Quat turned = slerp(Quat(1, 0, 0, 0), _apart[i].rotation, left);
                poses[i].rotation = glm::normalize(poses[i].rotation * turned);
                poses[i].position += _apart[i].position * float(left);
            }
        });
    }
    if (age >= duration) source.clear();
}
