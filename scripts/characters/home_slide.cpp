/*
 * Poses a head-first slide from a dive clip and steers the arms on top of it. Each step samples
 * the clip at its own pace, mirrors the right arm to the left, blends out of the earlier pose and
 * only then bends the arms towards the aim. setup() must come first, as apply() does nothing
 * without the rig and the clip; begin() starts each slide afresh, and input may change at any time
 * between steps.
 */
#include "scripts/characters/home_slide.h"

#include "scripts/characters/bone_ik.h"
#include "scripts/players/catch_kinds.h"

using namespace engine;

static constexpr double LEAP_END = 0.55, GLIDE_END = 1.5;  // s
static constexpr double UNHELD_REACH = 0.12;               // of the way ahead
static constexpr double DEAD_ZONE = 0.12;                  // of the aim, in which the hands do not change
static constexpr double HAND_SPEED = 3.3;                  // m/s

void HomeSlide::setup(Skeleton& skeleton, const AnimationPlayer& player) {
    _rig = std::make_unique<PitchPose>(skeleton, hand_frames(skeleton));
    if (const auto clip = player.clip(catch_facts(CatchKind::dive_forward).clip); clip && clip->length > 0)
        _dive = BodyMotion(MotionFrames::of(clip), skeleton);
    const PlayerBones& bones = _rig->bones;
    const Limb &left = bones.arm.left, &right = bones.arm.right;
    _arms = {{{bones.clavicle.left, bones.clavicle.right},
              {left.upper, right.upper},
              {left.lower, right.lower},
              {left.end, right.end}}};
}

void HomeSlide::begin() {
    aim = {0.65f, 0.45f};
    side_weight = 0;
    held = false;
    // With no goals left, each hand sets out from where its wrist is when the reaching starts.
    hand_goals = {};
    if (_rig) _leap.begin(*_rig->skeleton, 0.15);
}

void HomeSlide::set_input(const Vec2& wanted, bool pressed) {
    // A broken aim drops the whole input, so held keeps its earlier value too.
    if (!is_finite(Vec3(wanted, 0))) return;
    input = {clamp(wanted.x, -1.0f, 1.0f), clamp(wanted.y, 0.0f, 1.0f)};
    held = pressed;
}

// The pieces meet without a jump: 1.3 * 0.55 = 0.715 at the end of the leap, and 0.715 + 0.08 *
// 0.95 = 0.791 at the end of the glide.
double HomeSlide::clip_time(double age) {
    if (age < LEAP_END) return 1.3 * age;
    if (age < GLIDE_END) return 0.715 + 0.08 * (age - LEAP_END);
    return 0.791 + 1.1 * (age - GLIDE_END);
}

void HomeSlide::apply(double age, double dt) {
    if (!_rig || !_dive) return;
    Skeleton& skeleton = *_rig->skeleton;
    skeleton.reset_poses();
    skeleton.edit_poses([&](std::vector<BonePose>& poses) {
        _dive.sample(
            clip_time(age), [&](int bone, const Quat& turned) { poses[size_t(bone)].rotation = turned; },
            [&](int bone, const Vec3& moved) { poses[size_t(bone)].position = moved; });
        // The dive is a catch, its left palm up for the glove: a bare arm goes as the right one does.
        for (const auto& [left, right] : _arms) {
            const Quat& turned = poses[size_t(right)].rotation;
            // Mirrored across the body's middle plane: the turn about x stays, those about y and z
            // change sign. It needs the right arm already sampled.
            poses[size_t(left)].rotation = {turned.w, turned.x, -turned.y, -turned.z};
        }
    });
    _leap.apply(skeleton, dt);

    aim = move_toward(aim, {input.x, held ? input.y : float(UNHELD_REACH)}, 5 * dt);
    // Near the middle the last side stays chosen, so a small wobble does not swap the hands. A
    // full swap takes 1/7 s.
    if (std::abs(aim.x) > DEAD_ZONE) side_weight = move_toward(side_weight, aim.x < 0 ? 1 : 0, 7 * dt);
    const double weight = smoothstep(0.25, 0.52, age) * (1 - smoothstep(1.5, 1.9, age));
    if (weight <= 0) return;
    _rig->orient(_rig->bones.chest, {0, 0, aim.x * 0.09 * weight});
    for (const Side side : BOTH_SIDES) _reach(side, weight, dt);
}

void HomeSlide::_reach(Side side, double weight, double dt) {
    Skeleton& skeleton = *_rig->skeleton;
    const double out = side == Side::L ? 1 : -1, amount = side == Side::L ? side_weight : 1 - side_weight;
    // His left is +x here, hence the minus. At an aim of (1, 1) the right hand goes to (-0.36,
    // 0.065, 1.04), while the left one waits at (0.29, 0.14, 0.68).
    const Vec3 target(lerp(0.29 * out, -0.36 * aim.x, amount), lerp(0.14, 0.065, amount),
                      lerp(0.68, 1.04, amount * aim.y));
    const int hand = _rig->bones.arm[side].end;
    const Vec3 wrist = _rig->origin(hand), elbow = _rig->origin(_rig->bones.arm[side].lower);
    // Read before the arm is solved, which turns the hand as well; the blend below needs the
    // clip's own rotation.
    const Quat turned = quat_of(skeleton.global_pose(hand).basis);
    std::optional<Vec3>& goal = hand_goals[side];
    goal = move_toward(goal.value_or(wrist), target, HAND_SPEED * dt);
    _rig->arm(side, lerp(wrist, *goal, weight), lerp(elbow, {0.65 * out, 0.2, 0.52}, weight), {0, 0, 1}, {0, -1, 0});
    const Quat flat = quat_of(skeleton.global_pose(hand).basis);
    bone_ik::set_rotation(skeleton, hand, basis_of(slerp(turned, flat, weight)));
    for (const Limb& finger : _rig->bones.fingers[side]) {  // an open hand
        for (const int joint : {finger.upper, finger.lower, finger.end}) {
            if (joint < 0) continue;
            skeleton.set_pose_rotation(
                joint, slerp(skeleton.pose(joint).rotation, skeleton.rest_pose(joint).rotation, weight));
        }
    }
}
