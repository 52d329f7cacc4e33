/*
 * Copies the local poses of the leg bones and the place of the pelvis, and later blends them back
 * into a skeleton that has been posed anew in between. Capture must therefore come before the
 * other pose is written, and apply after it.
 */
#include "scripts/characters/moving_receive_pose.h"

using namespace engine;

namespace moving_receive_pose {

Capture capture(const Skeleton& skeleton, const PlayerBones& bones) {
    Capture taken;
    size_t at = 0;
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        for (const int bone : {leg.upper, leg.lower, leg.end, bones.toe[side]}) {
            // A missing bone keeps its slot with a negative index, which apply passes over.
            taken.legs[at++] = {bone, bone < 0 ? BonePose() : skeleton.pose(bone)};
        }
    }
    taken.pelvis = bones.pelvis;
    if (bones.pelvis >= 0) taken.pelvis_position = skeleton.pose(bones.pelvis).position;
    return taken;
}

void apply(Skeleton& skeleton, const Capture& capture, double speed) {
    // The blend rises smoothly and is a half at 1.275 m/s.
    const double weight = smoothstep(0.35, 2.2, speed);
    if (weight <= 0) return;
    skeleton.edit_poses([&](std::vector<BonePose>& poses) {
        for (const auto& [bone, leg] : capture.legs) {
            if (bone < 0) continue;
            BonePose& pose = poses[size_t(bone)];
            pose.rotation = slerp(pose.rotation, leg.rotation, weight);
            pose.position = lerp(pose.position, leg.position, weight);
        }
        if (capture.pelvis >= 0) {
            // Only the place of the pelvis is brought back; its rotation stays as the later pose
            // has it.
            Vec3& position = poses[size_t(capture.pelvis)].position;
            position = lerp(position, capture.pelvis_position, weight);
        }
    });
}

}  // namespace moving_receive_pose
