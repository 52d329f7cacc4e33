/*
 * Reduces a posed skeleton to points and spheres and finds the earliest share of a tick at which
 * they meet the glove or the plate. The spheres include the points of the hands, which can also
 * serve alone for the plate. For a tag, the poses at both ends of the tick are joined by straight
 * lines, so a fast glove cannot skip over a limb between them.
 */
#include "scripts/characters/home_contact.h"

#include <limits>

#include "scripts/ball/bags.h"
#include "scripts/characters/base_contact.h"

using namespace engine;

namespace home_contact {
namespace {

constexpr double NEVER = std::numeric_limits<double>::infinity();
constexpr float FINGERTIP = 0.017f;  // m beyond the last joint

constexpr struct {
    BodyPoint from, to;
    double radius;
} LIMBS[] = {
    {PELVIS, CHEST, 0.16},          {CHEST, NECK, 0.13},        {NECK, HEAD, 0.11},
    {UPPER_ARM_L, FOREARM_L, 0.07}, {FOREARM_L, HAND_L, 0.052}, {UPPER_ARM_R, FOREARM_R, 0.07},
    {FOREARM_R, HAND_R, 0.052},     {THIGH_L, SHIN_L, 0.09},    {SHIN_L, FOOT_L, 0.065},
    {THIGH_R, SHIN_R, 0.09},        {SHIN_R, FOOT_R, 0.065},
};

}  // namespace

std::vector<Vec3> hands(const Skeleton& skeleton, const PlayerBones& bones) {
    std::vector<Vec3> points;
    const auto at = [&](int bone) { return skeleton.world_pose(bone).origin; };
    for (const Side side : BOTH_SIDES) {
        for (const Limb& finger : bones.fingers[side]) {
            if (finger.lower < 0 || finger.end < 0) continue;
            const Vec3 joint = at(finger.end);
            // Where both joints coincide there is no direction, and the point stays on the last
            // joint.
            points.push_back(joint + normalized_or(joint - at(finger.lower), Vec3(0.0f)) * FINGERTIP);
        }
        const int knuckle = bones.fingers[side][2].upper, wrist = bones.arm[side].end;
        if (knuckle >= 0 && wrist >= 0) points.push_back(lerp(at(wrist), at(knuckle), 0.7));
    }
    return points;
}

std::vector<Sample> body(const Skeleton& skeleton, const PlayerBones& bones) {
    const BodyPoints joints = body_points(skeleton, bones);
    std::vector<Sample> samples;
    // 11 limbs of 5 spheres, and room for 12 points of the hands: 67.
    samples.reserve(5 * std::size(LIMBS) + 12);
    for (const auto& [from, to, radius] : LIMBS) {
        for (int i = 0; i < 5; ++i) samples.push_back({lerp(joints[from], joints[to], i / 4.0), radius});
    }
    for (const Vec3& point : hands(skeleton, bones)) samples.push_back({point, 0.025});
    return samples;
}

double tag_fraction(const Vec3& glove_before, const Vec3& glove_after, std::span<const Sample> before,
                    std::span<const Sample> after, double possessed_fraction) {
    if (!is_finite(glove_before) || !is_finite(glove_after) || possessed_fraction > 1) return NEVER;
    const double start = std::max(possessed_fraction, 0.0);
    const Vec3 glove = lerp(glove_before, glove_after, start);
    double earliest = NEVER;
    for (size_t i = 0; i < after.size(); ++i) {
        // Spheres are paired by their index, so both lists must come from the same bones in the
        // same order. One without a partner counts as standing still.
        const Vec3 now = after[i].point, then = i < before.size() ? before[i].point : now;
        // Seen from the sphere only the glove moves, so one straight path against the sum of the
        // radii is enough.
        const double entry = base_contact::sphere_entry(glove - lerp(then, now, start), glove_after - now,
                                                        GLOVE_RADIUS + after[i].radius);
        // The entry is a share of what is left after possession: with the ball at 0.4 and an entry
        // of 0.5, the touch is at 0.4 + 0.6 * 0.5 = 0.7.
        earliest = std::min(earliest, start + (1 - start) * entry);
    }
    return earliest;
}

double plate_fraction(std::span<const Vec3> before, std::span<const Vec3> after) {
    double earliest = NEVER;
    for (const base_contact::Contact& contact : base_contact::contacts(before, after, Vec3(0.0f), HOME)) {
        earliest = std::min(earliest, contact.enter);
    }
    return earliest;
}

}  // namespace home_contact
