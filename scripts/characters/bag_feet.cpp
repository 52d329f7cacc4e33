/*
 * Corrects a runner's feet round the bags. time_stride shifts the phase of the gait ahead of time;
 * the others bend legs by bone_ik on a pose that is already written, so they have to run after the
 * animation. Soles come in as the markers of base_contact. What lasts between frames, the gait's
 * phase and the raised height, belongs to the caller.
 */
#include "scripts/characters/bag_feet.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/characters/bone_ik.h"

using namespace engine;

namespace bag_feet {

void time_stride(Locomotion& gait, const Vec3& at, const Vec3& velocity, double stride_rate, double dt) {
    constexpr double SEEN = 10, BESIDE = 0.45;      // m: from here on; not for bags that he runs past
    constexpr double LANDS = 0.2,
                     LANDS_AT = 0.03;  // m before the body; of the stride for the right foot, half a one later the left
    constexpr double MOST = 0.2;                    // of the stride's pace
    const double speed = glm::length(velocity);
    if (speed < 3 || dt <= 0) return;
    const Vec3 way = velocity / float(speed), right(-way.z, 0, way.x);
    for (int base = 1; base <= 4; ++base) {
        // Home is aimed at 0.216 m towards -z of its listed point, the middle of the plate's
        // outline in base_contact.
        const Vec3 to = Vec3(BAGS[size_t(base)]) - Vec3(0, 0, base == HOME ? 0.216 : 0) - at;
        const double ahead = glm::dot(to, way) - LANDS, aside = glm::dot(to, right);
        if (ahead <= 0 || ahead > SEEN || std::abs(aside) > BESIDE) continue;
        // The phase he will have on arrival, less the one at which a foot lands. With phase 0.6,
        // 1.5 strides a second and 0.4 s to go, there is 1.17, and off becomes 0.17 of a stride
        // too far.
        const double time = ahead / speed, there = gait.phase + stride_rate * time - LANDS_AT;
        // Any foot will do for a bag that is straight ahead, else the one on that side.
        double off = there - std::round(2 * there) / 2;
        if (std::abs(aside) > 0.15) off = wrap_angle(TAU * (aside > 0 ? there : there - 0.5)) / TAU;
        const double most = MOST * stride_rate * dt;
        // Spreads the error over the time left, so it is gone on arrival. The cap holds the change
        // to a fifth of the normal advance: at a dt of 0.02 the 0.0085 wanted above becomes 0.006.
        gait.phase -= clamp(off * dt / std::max(time, dt), -most, most);
    }
}

void lift(Node3D& model, Skeleton& skeleton, const PlayerBones& bones, std::span<const base_contact::Marker> soles,
          double& raised, bool stands, double dt) {
    constexpr double TOP = 0.098, EDGE = 0.23;  // m
    // World height less the model's own offset gives the parent's height, so a body already raised
    // does not count as higher ground.
    const float ground = (model.world_position() - model.position()).y;
    Sided<double> sole{1, 1}, floor;
    for (const base_contact::Marker& marker : soles) {
        const Vec3 point = skeleton.to_world(skeleton.global_pose(marker.bone) * marker.local);
        sole[marker.side] = std::min(sole[marker.side], double(point.y - ground));
        for (int base = 1; base <= 3; ++base) {
            const Vec3 off = turn_y(-PI / 4) * (point - Vec3(BAGS[size_t(base)]));
            const double inside = EDGE - std::max(std::abs(off.x), std::abs(off.z));
            // The floor climbs from 0 at the bag's edge to its full 0.098 m at 8 cm inside, so a
            // shoe that slides on is not thrown up in one frame.
            floor[marker.side] = std::max(floor[marker.side], TOP * smoothstep(0, 0.08, inside));
        }
    }
    const double before = raised;
    // The lower of both floors: the body rises just as far as both feet are carried, and the leg
    // loop below bends a knee for the rest.
    const double wanted = stands ? std::min(floor.left, floor.right) : 0;
    raised = dt > 0 ? move_toward(raised, wanted, 0.6 * dt) : wanted;
    model.set_position({0, float(raised), 0});
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        // Soles were measured before the model moved, so this frame's change is added. With a
        // floor of 0.098, a sole at 0 and a rise of 0.01, the leg still lifts its foot by 0.088.
        const double bend = floor[side] - (sole[side] + raised - before);
        if (bend <= 0) continue;
        const Vec3 foot = skeleton.global_pose(leg.end).origin, knee = skeleton.global_pose(leg.lower).origin;
        bone_ik::reach(skeleton, leg, foot + Vec3(0, bend, 0), knee + Vec3(0, 0, 0.2f));
    }
}

void plant(Skeleton& skeleton, const PlayerBones& bones, std::span<const base_contact::Marker> soles, const Vec3& to,
           double farthest, double weight) {
    const auto gap = [&](const base_contact::Marker& marker) {
        return to - skeleton.to_world(skeleton.global_pose(marker.bone) * marker.local);
    };
    const auto nearest =
        std::ranges::min_element(soles, {}, [&](const auto& marker) { return glm::length(gap(marker)); });
    if (nearest == soles.end()) return;
    // The leg is moved by the gap of its nearest marker and not of the ankle, so the sole is what
    // meets the point. The limit applies before the weight.
    const Vec3 way = limit_length(gap(*nearest), farthest) * float(weight);
    const Limb& leg = bones.leg[nearest->side];
    const Vec3 foot = skeleton.global_pose(leg.end).origin, knee = skeleton.global_pose(leg.lower).origin;
    bone_ik::reach(skeleton, leg, skeleton.to_local(skeleton.to_world(foot) + way), knee + Vec3(0, 0.1f, 0.2f));
}

double get_up(Skeleton& skeleton, const PlayerBones& bones, double recovery) {
    // He comes forward while the other foot moves anyway.
    const double risen = 0.6 * smoothstep(0.7, 1.4, recovery) + 0.25 * smoothstep(1.6, 2.0, recovery);
    if (risen <= 0) return 0;
    const Limb& leg = bones.leg.left;
    const Vec3 foot = skeleton.global_pose(leg.end).origin, knee = skeleton.global_pose(leg.lower).origin;
    // The foot is drawn back by as much as the body is to come forward, which holds it on the bag
    // if the caller moves the body by the answer. From 2.15 to 2.5 it is let go, while the answer
    // stays at 0.85.
    const double planted = risen * (1 - smoothstep(2.15, 2.5, recovery));
    bone_ik::reach(skeleton, leg, foot - Vec3(0, 0, planted), knee + Vec3(0, 0.3f, 0.2f));
    return risen;
}

}  // namespace bag_feet
