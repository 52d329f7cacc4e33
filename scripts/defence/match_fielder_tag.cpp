#include "scripts/characters/bone_ik.h"
#include "scripts/defence/match_fielder.h"

using namespace engine;

namespace {

constexpr float ARM_REACH = 0.52f;  // m that the glove goes out from where the pose has it

// Down on bent knees, the shoes where they are.
void crouch(Skeleton& skeleton, const PlayerBones& bones, float drop) {
    if (drop <= 0.01f || !bones.complete()) return;
    Sided<Transform> feet;
    for (const Side side : BOTH_SIDES) feet[side] = skeleton.global_pose(bones.leg[side].end);
    Transform hips = skeleton.global_pose(bones.pelvis);
    hips.origin.y -= drop;
    bone_ik::set_pose(skeleton, bones.pelvis, hips);
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        bone_ik::solve(skeleton, leg, feet[side].origin, skeleton.global_pose(leg.lower).origin);
        bone_ik::set_rotation(skeleton, leg.end, feet[side].basis);
    }
}

}  // namespace

void MatchFielder::reach_tag(const Vec3& point, double dt, bool at_home) {
    if (!skeleton) return;
    if (at_home) {
        _tag.held = true;
        _tag.target = point;
        return _tag.apply(*skeleton, hand_frames(*skeleton), dt);
    }
    const double height = point.y - world_position().y;
    crouch(*skeleton, bones, float(0.4 * clamp((0.75 - height) / 0.6, 0.0, 1.0)));
    const Limb& arm = bones.arm.left;
    if (!arm.complete() || bones.pocket < 0) return;
    const Vec3 way = limit_length(skeleton->to_local(point) - skeleton->global_pose(bones.pocket).origin, ARM_REACH);
    const Vec3 pole = skeleton->global_pose(arm.upper).origin + Vec3(0.35f, -0.3f, -0.1f);
    bone_ik::solve(*skeleton, arm, skeleton->global_pose(arm.end).origin + way, pole);
}
