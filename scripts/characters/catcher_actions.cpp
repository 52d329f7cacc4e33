/*
 * Poses the catcher for a throw or for picking up a ball as a function of the time given, with
 * overlapping smoothsteps for the phases. Both actions go through begin, which notices a new
 * action and starts its fade, then set the trunk before the arms, and lay the fade over the
 * finished pose at the end. What has to last between calls, such as the starting height or the
 * glove's starting place, is kept in the catcher.
 */
#include "scripts/characters/catcher_actions.h"

using namespace engine;

namespace catcher_actions {

// Each action fades in from the pose that it finds.
static bool begin(PracticeCatcher& catcher, double t) {
    // A negative time means that no action was under way, and a jump back by more than 0.02 s
    // means that another one starts. Smaller steps back count as the same action.
    const bool first = catcher.throw_pose_time < 0 || t < catcher.throw_pose_time - 0.02;
    if (first) {
        catcher.entering.begin(*catcher.skeleton, 0.18);
        catcher.mask.let_go();
    }
    catcher.entering.age = t;
    catcher.throw_pose_time = t;
    ++catcher.acted;
    return first;
}
void throw_pose(PracticeCatcher& catcher, double t, const Vec3& start) {
    PitchPose& rig = *catcher.rig;
    // Out of the crouch, or on from his feet.
    if (begin(catcher, t)) catcher.throw_height = clamp(rig.origin(rig.bones.pelvis).y, 0.54f, 0.88f);
    const PlayerBones& bones = rig.bones;
    const double rise = smoothstep(0, 0.42, t), stride = smoothstep(0.34, 0.79, t), follow = smoothstep(0.94, 1.3, t);
    // The coil is full from 0.6 to 0.68 s, so a throw held at COCK waits wound up, and it has
    // unwound at the release.
    const double coil = smoothstep(0.2, 0.6, t) * (1 - smoothstep(0.68, 0.94, t));
    rig.root_at({-0.06 * coil, lerp(catcher.throw_height, 0.88, rise) - 0.07 * follow, 0.4 * stride},
                {0.12 * follow, -0.65 * coil + 0.18 * follow, 0});
    rig.orient(bones.spine, {0.1 + 0.16 * follow, -0.25 * coil, 0});
    rig.orient(bones.chest, {0.08 + 0.12 * follow, -0.2 * coil, 0});
    rig.orient(bones.neck, {-0.16f, 0, 0});
    rig.leg(Side::L, {0.22, 0.075, 0.24 + 0.45 * stride}, {0.35f, 0.5f, 0.55f}, -0.12);
    rig.leg(Side::R, {-0.24f, 0.075f, 0.18f}, {-0.33f, 0.45f, 0.42f}, 0.22, -0.14 * follow);

    Vec3 glove = lerp(start, {0.04f, 1.08f, 0.46f}, smoothstep(0, 0.23, t));
    // Out to the target, where he sees it; then in to the chest.
    glove = lerp(glove, {0.2, 1.27 - 0.18 * follow, 0.5 + 0.4 * stride - 0.2 * follow}, smoothstep(0.33, 0.65, t));
    rig.pocket_at(glove, {0.47, 0.9, 0.12 + 0.4 * stride}, {-0.3f, 0.9f, 0.3f});

    const Vec3 cocked(-0.39f, 1.59f, 0.08f), release(-0.12f, 1.56f, 0.84f);
    // At PICKUP the inner blend has arrived at the glove, so the hand meets the mitt wherever that
    // is by then.
    Vec3 hand = lerp(lerp({-0.17f, 0.53f, 0.1f}, glove, smoothstep(0, PICKUP, t)), cocked, smoothstep(PICKUP, COCK, t));
    if (t >= COCK) {
        // Starts at cocked, where the blend above ends, so the hand does not jump at COCK. The
        // sine lifts its way by up to 0.15 m, at 0.77 s, halfway through the swing.
        const double swung = smoothstep(COCK, RELEASE, t);
        hand = lerp(cocked, release, swung) + Vec3(0, 0.15 * std::sin(swung * PI), 0);
    }
    hand = lerp(hand, {0.15f, 0.92f, 0.78f}, follow);
    const Vec3 along = slerp(Vec3(0, 1, 0), glm::normalize(Vec3(0, 0.1f, 1)), smoothstep(0.65, 0.94, t));
    const PracticeCatcher::Hand thrower{hand, {-0.55f, 1.2f, 0.35f}, along, {0, 0, 1}};
    catcher.place(thrower);
    // This weight rises to 1 at PICKUP and is back at 0 by 0.43 s.
    catcher.take_ball(glove, thrower, smoothstep(0, PICKUP, t) * (1 - smoothstep(PICKUP, PICKUP + 0.13, t)));
    // The fingers close in the last 0.1 s before PICKUP and open within 0.07 s after the release.
    rig.grip(smoothstep(0.2, PICKUP, t) * (1 - smoothstep(RELEASE, RELEASE + 0.07, t)));
    if (catcher.mitt) catcher.mitt->set_shape_weight(0, float(1 - smoothstep(PICKUP, PICKUP + 0.14, t)));
    catcher.entering.apply(*catcher.skeleton, 0);
}

void recover_pose(PracticeCatcher& catcher, const Vec3& ball_world, double t) {
    PitchPose& rig = *catcher.rig;
    const PlayerBones& bones = rig.bones;
    if (begin(catcher, t)) catcher.pick_up_from = rig.origin(bones.pocket);
    const double down = smoothstep(0, 0.35, t);
    // The ball's place is read again in each call, so the glove also follows one that still moves.
    const Vec3 glove = lerp(catcher.pick_up_from, rig.skeleton->to_local(ball_world), down);
    const double knees = std::max(0.95 * down, catcher.block);  // who has blocked is down already
    rig.catcher(glove, knees);
    catcher.plant({{turn_y(0.21), {0.34f, 0.075f, 0.23f}}, {turn_y(-0.21), {-0.34f, 0.075f, 0.23f}}}, knees);
    rig.orient(bones.spine, {0.65 * down, 0, 0});
    rig.orient(bones.neck, {-0.35 * down, 0, 0});
    // Bending the spine has carried the arms along, so the glove is brought to the ball once more.
    rig.pocket_at(glove, {0.48f, 0.4f, 0.35f}, {0, -0.8f, 0.6f}, glm::normalize(Vec3(0, 0.65f, 0.76f)));
    catcher.place({glove + Vec3(-0.15f, 0.14f, -0.06f),
                   {-0.5f, 0.5f, 0.1f},
                   {0.15f, -0.8f, 0.5f},
                   {0.8f, 0, 0.5f}});  // by the ball
    // The mitt changes shape once the glove has arrived, at 0.35 s.
    if (catcher.mitt) catcher.mitt->set_shape_weight(0, float(smoothstep(0.35, 0.46, t)));
    catcher.entering.apply(*catcher.skeleton, 0);
    // He gets up again from here.
    catcher.target = glove;
    // The next call takes the larger of this and its own value, so within one pick-up the knees do
    // not rise again.
    catcher.block = knees;
}

}  // namespace catcher_actions
