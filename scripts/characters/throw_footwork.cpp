/*
 * Bends the legs by inverse kinematics over a finished pose so that the feet hold their places.
 * begin() stores the feet, the body's position and the level direction for one throw; apply()
 * measures against them in every later frame. Its weight fades as the body speeds up, leaves its
 * origin or nears the end of the clip.
 */
#include "scripts/characters/throw_footwork.h"

#include "scripts/characters/bone_ik.h"

using namespace engine;

static constexpr float STEP = 0.34f, GIVE = 0.035f, LIFT = 0.075f;  // m
static constexpr float PULL = 0.5f, MOST_PULL = 0.72f;  // m; a foot that the clip has farther away is left to it

void ThrowFootwork::begin(const Skeleton& skeleton, const PlayerBones& bones, const Vec3& root_position,
                          const Vec3& target) {
    origin = root_position;
    weight = 0;
    forward = normalized_or(Vec3(target.x - root_position.x, 0, target.z - root_position.z), {0, 0, -1});
    for (const Side side : BOTH_SIDES) {
        const int foot = bones.leg[side].end;
        // Without one of the foot bones its anchor stays empty, and apply() then leaves both legs
        // alone.
        anchors[side] = foot < 0 ? std::nullopt : std::optional(skeleton.world_pose(foot).origin);
    }
}

void ThrowFootwork::apply(Skeleton& skeleton, const PlayerBones& bones, const Vec3& root_position, double speed,
                          double time, double release, double length, double dt) {
    if (!anchors.left || !anchors.right) return;
    const double still =
        (1 - smoothstep(0.45, 2.2, speed)) * (1 - smoothstep(0.16, 0.65, glm::distance(root_position, origin)));
    const double within = smoothstep(0, 0.22, time) * (1 - smoothstep(length - 0.32, length, time));
    weight = move_toward(weight, still * within, 9 * std::max(dt, 0.0));
    if (weight < 0.001) return;

    const double stride = smoothstep(release - 0.57, release - 0.12, time);
    // The sine is 0 at both ends of the stride, so the foot ends at its anchor's height; at half
    // stride it is 0.17 m forward and 0.075 m up.
    const Vec3 stepped = forward * (STEP * float(stride)) + Vec3(0, LIFT * std::sin(PI * stride), 0);
    const Vec3 given = forward * (-GIVE * float(smoothstep(release - 0.12, release + 0.2, time)));
    const Transform place = skeleton.world_transform(), into = place.inverse();
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        const Vec3 sampled = place * skeleton.global_pose(leg.end).origin;
        const Vec3 target = *anchors[side] + (side == Side::L ? stepped : given);
        // Judged for each foot: full weight up to 0.5 m from the target, half at 0.61 m, none from
        // 0.72 m.
        const double pulled = weight * (1 - smoothstep(PULL, MOST_PULL, glm::distance(sampled, target)));
        if (pulled <= 0) continue;
        const Vec3 pole = skeleton.global_pose(leg.lower).origin + into.basis * forward * 0.4f + Vec3(0, 0.1f, 0);
        bone_ik::reach(skeleton, leg, into * lerp(sampled, target, pulled), pole);
    }
}
