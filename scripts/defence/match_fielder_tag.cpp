#include "scripts/characters/bone_ik.h"
#include "scripts/defence/match_fielder.h"

using namespace engine;

namespace {

constexpr double GLOVE_SPEED = 7;  // m/s
constexpr double RISES = 0.3;      // s, after it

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
    _sweep.weight = 1;
    _sweep.glove = move_toward(_sweep.glove.value_or(_pocket_before), point, GLOVE_SPEED * dt);
    _lay_sweep();
}

void MatchFielder::leave_tag(double dt) {
    if (!skeleton) return;
    _tag.held = false;
    if (_tag.weight > 0) _tag.apply(*skeleton, hand_frames(*skeleton), dt);
    if (!_sweep.glove) return;
    _sweep.weight -= dt / RISES;
    if (_sweep.weight > 0) _lay_sweep();
    else _sweep = {};
}

// Down on his knees and over, as far as the point asks for it; the arm does the rest.
void MatchFielder::_lay_sweep() {
    const Vec3 goal = lerp(pocket_world(), *_sweep.glove, smoothstep(0, 1, _sweep.weight));
    const double height = goal.y - world_position().y;
    crouch(*skeleton, bones, float(0.4 * clamp((0.75 - height) / 0.6, 0.0, 1.0)));
    const Limb& arm = bones.arm.left;
    if (!arm.complete() || bones.pocket < 0) return;
    const auto place = [this](int bone) { return skeleton->global_pose(bone).origin; };
    const Vec3 elbow = place(arm.lower);
    const float length = glm::distance(place(arm.upper), elbow) + glm::distance(elbow, place(arm.end));
    for (int pass = 0; pass < 3; ++pass) {
        const Vec3 hand = place(arm.end) + skeleton->to_local(goal) - place(bones.pocket);
        const Vec3 way = hand - place(bones.pelvis);
        const float missing = glm::distance(place(arm.upper), hand) - length + 0.03f;
        if (missing > 0) {
            const Vec3 ahead = normalized_or({way.x, 0, std::max(way.z, 0.1f)}, {0, 0, 1});
            _turn_trunk(glm::cross(Vec3(0, 1, 0), ahead), std::min(1.2f * missing, 0.5f));
        }
        bone_ik::solve(*skeleton, arm, hand, place(arm.upper) + Vec3(0.35f, -0.3f, -0.1f));
    }
}
