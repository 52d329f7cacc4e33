/*
 * Turns the collar bones part of the way back to their rest pose and, if asked, solves the arms
 * again so that the hands stay where they were.
 */
#include "scripts/characters/natural_posture.h"

#include "scripts/characters/bone_ik.h"

using namespace engine;

void natural_posture::relax_shoulders(Skeleton& skeleton, const PlayerBones& bones, double weight,
                                      bool preserve_hands) {
    if (weight <= 0) return;
    for (const Side side : BOTH_SIDES) {
        const int collar = bones.clavicle[side];
        const Limb& arm = bones.arm[side];
        if (collar < 0 || !arm.complete()) continue;
        // The arm hangs on the collar bone, so its joints are read before that turns.
        const Vec3 shoulder = skeleton.global_pose(arm.upper).origin, elbow = skeleton.global_pose(arm.lower).origin;
        const Transform hand = skeleton.global_pose(arm.end);
        const Quat rest = skeleton.rest_pose(collar).rotation;
        // A weight of 0.9 goes about 0.56 of the way to rest.
        skeleton.set_pose_rotation(collar, slerp(skeleton.pose(collar).rotation, rest, clamp(weight * 0.62, 0.0, 1.0)));
        if (!preserve_hands) continue;
        const Vec3 shift = skeleton.global_pose(arm.upper).origin - shoulder;
        // The elbow follows the shoulder by about half and is aimed a little lower.
        bone_ik::solve(skeleton, arm, hand.origin, elbow + shift * 0.55f - Vec3(0, 0.065 * weight, 0));
        bone_ik::set_rotation(skeleton, arm.end, hand.basis);
    }
}
