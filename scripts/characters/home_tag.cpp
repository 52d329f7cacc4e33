/*
 * Lays a tag over a finished pose and tells the eye how to follow it. command() turns the aim into
 * a world target; apply() then eases the weight, lets the goal chase that target, and bends the
 * body until the pocket gets there. After a release the pose fades out by the same weight, and the
 * goal is dropped at the end, so that the next tag starts from the pocket.
 */
#include "scripts/characters/home_tag.h"

#include "scripts/characters/bone_ik.h"

using namespace engine;

static constexpr float DEEPEST = 0.33f;                     // m of the hips
static constexpr double GLOVE_AHEAD = 0.32, MOST_BACK = 0.14;  // m: farther back he saw his own shoulders
static constexpr double IN_VIEW = 0.58, DEEPEST_LOOK = 0.9;   // rad below his look, and of it below the horizon

void HomeTag::reset() {
    held = false;
    weight = 0;
    target.reset();
    goal.reset();
    aim = {0, 0.65f};
}

void HomeTag::set_input(const Vec2& new_aim, bool pressed) {
    if (!std::isfinite(new_aim.x) || !std::isfinite(new_aim.y)) return;
    aim = {clamp(new_aim.x, -1.0f, 1.0f), clamp(new_aim.y, 0.0f, 1.0f)};
    held = pressed;
}

void HomeTag::command(const Vec3& root, const Vec3& forward, const Vec3& right) {
    // Flattened, so that looking down does not shorten the reach.
    const auto level = [](const Vec3& v) { return normalized_or({v.x, 0, v.z}, Vec3(0.0f)); };
    target = root + level(forward) * float(lerp(0.28, 0.95, aim.y)) + level(right) * (0.7f * aim.x) + Vec3(0, 0.12f, 0);
}

// With the glove 0.25 m ahead the eye goes back 0.07 m; from 0.18 m and nearer, the full 0.14 m.
double HomeTag::eye_back(double ahead) const { return weight * clamp(GLOVE_AHEAD - ahead, 0.0, MOST_BACK); }

double HomeTag::nod(double ahead, double up, double pitch) const {
    if (!held) return 0;
    // Glove 0.5 m ahead and 1 m down: -1.11 + 0.58 = -0.53 rad, so a pitch of -0.2 gets a nod of
    // -0.33.
    const double look = std::max(std::atan2(up, std::max(ahead, 0.1)) + IN_VIEW, -DEEPEST_LOOK);
    return std::min(look - pitch, 0.0);
}

void HomeTag::apply(Skeleton& skeleton, const HandFrames& frames, double dt) {
    weight = move_toward(weight, held && target ? 1 : 0, 6.5 * dt);
    if (weight < 0.001) {
        goal.reset();
        return;
    }
    // The rig is bound to one skeleton, so another one needs a new rig.
    if (!_rig || _rig->skeleton != &skeleton) _rig.emplace(skeleton, frames);
    const PlayerBones& bones = _rig->bones;
    const Vec3 pocket = _rig->pocket_world();
    if (!goal) goal = pocket;
    if (target) goal = move_toward(*goal, *target, speed * dt);
    const Vec3 aimed = skeleton.to_local(*goal), from = skeleton.to_local(pocket);

    // Taken before the hips move, since the legs hang from them; the solver brings the feet back
    // here.
    const Sided<Transform> feet = {skeleton.global_pose(bones.leg.left.end), skeleton.global_pose(bones.leg.right.end)};
    Transform hips = skeleton.global_pose(bones.pelvis);
    const Vec3 way = aimed - hips.origin;
    hips.origin += Vec3(clamp(0.25 * way.x, -0.14, 0.14) * weight, 0, clamp(0.24 * way.z, -0.18, 0.18) * weight);
    hips.origin.y = float(lerp(hips.origin.y, std::max(0.24, hips.origin.y - 0.3), weight));
    const Vec3 wanted = lerp(from, aimed, weight);
    const auto reach_from = [&] {
        bone_ik::set_pose(skeleton, bones.pelvis, hips);
        for (const Side side : BOTH_SIDES) {
            const Limb& leg = bones.leg[side];
            bone_ik::solve(skeleton, leg, feet[side].origin,
                           skeleton.global_pose(leg.lower).origin + Vec3(0, 0.05f, 0.2f));
            bone_ik::set_rotation(skeleton, leg.end, feet[side].basis);
        }
        // Read only after the hips are set, because the shoulder goes along with them. For the
        // same reason every later bend calls this again.
        const Vec3 shoulder = skeleton.global_pose(bones.arm[Side::L].upper).origin;
        _rig->pocket_at(wanted, shoulder + Vec3(0.38f, -0.18f, 0.2f), {0, 0.15f, 1}, {0, -1, 0.15f});
    };
    _rig->orient(bones.chest, {0.18 * weight, 0, 0});
    reach_from();
    const auto missing = [&] { return clamp(glm::distance(_rig->origin(bones.pocket), wanted) - 0.03f, 0.0f, 0.5f); };
    // From upright the glove would stop above a low runner: he squats as deep as he must, and only then bends over it.
    // His eyes stay behind his glove.
    const float above = missing();
    if (above <= 0) return;
    // 0.1 m short lowers the hips by 0.15 m, but never below DEEPEST.
    hips.origin.y -= std::min(1.5f * above, std::max(hips.origin.y - DEEPEST, 0.0f));
    reach_from();
    for (int pass = 0; pass < 2 && missing() > 0; ++pass) {
        const float short_of = missing();
        _rig->orient(bones.spine, {1.4 * short_of, 0, 0});
        _rig->orient(bones.chest, {1.0 * short_of, 0, 0});
        // Takes back half of the 2.4 rad per metre that spine and chest bend forward, which keeps
        // his head up.
        _rig->orient(bones.neck, {-1.2 * short_of, 0, 0});
        reach_from();
    }
}
