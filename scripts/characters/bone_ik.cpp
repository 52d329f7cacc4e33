/*
 * Bends and turns bones over a finished pose by writing local rotations computed from
 * skeleton-space targets. The two-bone solution in solve is the core: reach, step and lift_elbow
 * choose a target and a pole for it and then settle the end bone, while share_twist moves roll
 * between two bones without moving the hand. Each function reads the pose as the calls before it
 * left it, so the order of calls matters.
 */
#include "scripts/characters/bone_ik.h"

#include <algorithm>

using namespace engine;

namespace bone_ik {

void set_pose(Skeleton& skeleton, int bone, const Transform& pose) { skeleton.set_global_pose(bone, pose); }

void set_rotation(Skeleton& skeleton, int bone, const Basis& rotation) {
    const int parent = skeleton.bone_parent(bone);
    // A bone's global basis is its parent's times its own, so the parent's is divided out. A root
    // bone has no parent and takes the rotation as it is.
    const Basis local = parent < 0 ? rotation : glm::inverse(skeleton.global_pose(parent).basis) * rotation;
    skeleton.set_pose_rotation(bone, quat_of(local));
}

void turn(Skeleton& skeleton, int bone, const Quat& by) {
    const int parent = skeleton.bone_parent(bone);
    Quat local = by;
    if (parent >= 0) {  // the same turn about the same axis, told in the parent's axes
        const Vec3 axis(by.x, by.y, by.z);
        // A vector times a matrix is the transposed matrix times the vector, which brings the axis
        // into the parent's frame. Scale in the parent would change its length, and the length has
        // to go on matching by.w, so it is restored below.
        const Vec3 seen = axis * skeleton.global_pose(parent).basis;
        const float length = glm::length(seen);
        const Vec3 kept = length > 1e-12f ? seen * (glm::length(axis) / length) : Vec3(0.0f);
        local = Quat(by.w, kept.x, kept.y, kept.z);
    }
    skeleton.set_pose_rotation(bone, glm::normalize(local * skeleton.pose(bone).rotation));
}

Quat solve(Skeleton& skeleton, const Limb& limb, const Vec3& target, const Vec3& pole) {
    const Vec3 root = skeleton.global_pose(limb.upper).origin;
    const Vec3 upper = skeleton.global_pose(limb.lower).origin - root;
    const Vec3 lower = skeleton.global_pose(limb.end).origin - root - upper;
    const float a = glm::length(upper), b = glm::length(lower);

    const Vec3 way = target - root;
    const float distance = glm::length(way);
    const Vec3 ahead = distance > 0.0001f ? way / distance : Vec3(0, 0, -1);
    // The inner maximum keeps the upper limit from falling below the lower one on a very short
    // limb.
    const float reached = clamp(distance, 0.03f, std::max(a + b - 0.008f, 0.03f));
    // Law of cosines: how far along the line to the target the middle joint lies, and how far
    // beside it. Segments of 0.3 and 0.25 m with the target at 0.4 m give 0.234 along and 0.187
    // aside. A target too near for the two lengths would make the root negative, hence its floor.
    const float along = (a * a - b * b + reached * reached) / (2.0f * reached);
    const float aside = std::sqrt(std::max(0.000001f, a * a - along * along));

    Vec3 bend = slide(pole - root, ahead);
    // A pole on the line from root to target gives no side to bend to. The x axis helps out, and
    // the y axis where the line itself runs along x.
    if (glm::dot(bend, bend) < 0.00001f) bend = glm::cross(ahead, Vec3(1, 0, 0));
    if (glm::dot(bend, bend) < 0.00001f) bend = glm::cross(ahead, Vec3(0, 1, 0));
    const Vec3 joint = ahead * along + glm::normalize(bend) * aside;  // from the root

    const Quat first = shortest_arc(normalized_or(upper, ahead), normalized_or(joint, ahead));
    turn(skeleton, limb.upper, first);
    // The first turn has carried the lower segment along, so the second is measured from where
    // that now points.
    const Vec3 wanted = ahead * reached - first * upper;
    const Quat second = shortest_arc(normalized_or(first * lower, ahead), normalized_or(wanted, ahead));
    turn(skeleton, limb.lower, second);
    return second * first;
}

void reach(Skeleton& skeleton, const Limb& limb, const Vec3& target, const Vec3& pole) {
    // The end bone has turned by the answer of solve; the conjugate takes exactly that back.
    turn(skeleton, limb.end, glm::conjugate(solve(skeleton, limb, target, pole)));
}

void lift_elbow(Skeleton& skeleton, const Limb& arm, float floor, const Vec3& up) {
    constexpr float THICK = 0.045f;  // m from the joint to the skin
    const Vec3 elbow = skeleton.global_pose(arm.lower).origin;
    if (glm::dot(elbow, up) >= floor + THICK) return;
    // It stands on a circle round the line from shoulder to hand: along that, to where the circle leaves the ground.
    const Vec3 shoulder = skeleton.global_pose(arm.upper).origin, hand = skeleton.global_pose(arm.end).origin;
    const Vec3 line = normalized_or(hand - shoulder, up), middle = shoulder + line * glm::dot(elbow - shoulder, line);
    // The length of rise is the sine of the angle between the arm's line and up: a level arm can
    // lift its elbow by the full radius, an upright one not at all.
    const Vec3 rise = slide(up, line), highest = normalized_or(rise, line), aside = glm::cross(line, highest);
    const float radius = glm::distance(elbow, middle), most = radius * glm::length(rise);
    // The cosine of the elbow's place on the circle, 1 being the top. With the middle 0.02 m above
    // the floor and a radius of 0.1 m it is (0.045 - 0.02) / 0.1 = 0.25. The elbow stays on the
    // side where it was.
    const float share = clamp((floor + THICK - glm::dot(middle, up)) / std::max(most, 0.001f), -1.0f, 1.0f);
    const float side = glm::dot(elbow - middle, aside) < 0 ? -1.0f : 1.0f;
    reach(skeleton, arm, hand, middle + highest * share + aside * side * std::sqrt(1 - share * share));
}

float sole_height(const Transform& foot) {
    // From the ankle: heel, ball and tip.
    constexpr Vec3 SOLE[] = {{-0.025f, -0.072f, -0.085f}, {0.025f, -0.072f, -0.085f}, {-0.05f, -0.073f, 0.13f},
                             {0.05f, -0.073f, 0.13f},     {-0.02f, -0.062f, 0.21f},   {0.02f, -0.062f, 0.21f}};
    float lowest = INFINITY;
    for (const Vec3& edge : SOLE) lowest = std::min(lowest, (foot * edge).y);
    return lowest;
}

void step(Skeleton& skeleton, const Limb& leg, const Transform& foot, float floor) {
    // A level foot with its ankle at 0.05 m has its sole at -0.023 m and is raised by 0.023 m. The
    // rotation is set after solve, which would otherwise turn the foot with the shin.
    const Vec3 place = foot.origin + Vec3(0, std::max(floor - sole_height(foot), 0.0f), 0);
    solve(skeleton, leg, place, skeleton.global_pose(leg.lower).origin + Vec3(0, 0, 0.25f));
    set_rotation(skeleton, leg.end, foot.basis);
}

void share_twist(Skeleton& skeleton, const Limb& arm, double share) {
    const BonePose &rest = skeleton.rest_pose(arm.end), &hand = skeleton.pose(arm.end);
    const Vec3 along = normalized_or(rest.position, {0, 1, 0});
    const Quat turned = hand.rotation * glm::conjugate(rest.rotation);
    // The part of the hand's turn from rest that goes round the forearm's length. With a share of
    // 0.5, 80 degrees of twist become 40 in the forearm and 40 at the wrist; the two changes
    // cancel, so the hand keeps its orientation.
    const double twist = 2 * std::atan2(glm::dot(Vec3(turned.x, turned.y, turned.z), along), turned.w);
    const Quat taken = glm::angleAxis(float(share * wrap_angle(twist)), along);
    skeleton.set_pose_rotation(arm.end, glm::conjugate(taken) * hand.rotation);
    skeleton.set_pose_rotation(arm.lower, skeleton.pose(arm.lower).rotation * taken);
}

}  // namespace bone_ik
