/*
 * Turns bone names into indices once, then reads joints and palms off a skeleton. A missing bone
 * never stops anything here: it is -1 in the table, not a number among the body points, and
 * unturned axes for a palm. Whoever uses an index has to check it, or ask complete first.
 */
#include "scripts/players/player_bones.h"

#include <string>

using namespace engine;

PlayerBones::PlayerBones(const Skeleton& skeleton) {
    const auto find = [&](const char* name) { return skeleton.find_bone(name); };
    pelvis = find("Pelvis");
    spine = find("Spine");
    chest = find("Chest");
    neck = find("Neck");
    head = find("Head");
    clavicle = {find("Clavicle.L"), find("Clavicle.R")};
    toe = {find("Toe.L"), find("Toe.R")};
    arm = {{find("UpperArm.L"), find("Forearm.L"), find("Hand.L")},
           {find("UpperArm.R"), find("Forearm.R"), find("Hand.R")}};
    leg = {{find("Thigh.L"), find("Shin.L"), find("Foot.L")}, {find("Thigh.R"), find("Shin.R"), find("Foot.R")}};
    pocket = find("ReceivePocket");
    glove_fingers = find("Glove_Fingers");
    glove_thumb = find("Glove_Thumb");
    for (const Side side : BOTH_SIDES) {
        for (size_t i = 0; i < 5; ++i) {
            std::string name = "Finger" + std::to_string(i + 1) + "_1" + (side == Side::L ? ".L" : ".R");
            const auto joint = [&](char which) {
                // Place 8 is the joint's digit: "Finger1_1.L" becomes "Finger1_3.L" for the tip of
                // the left thumb.
                name[8] = which;
                return skeleton.find_bone(name);
            };
            fingers[side][i] = {joint('1'), joint('2'), joint('3')};
        }
    }
}

// Clavicles, toes, fingers, pocket and glove are not asked for, so they may still be -1 in a
// complete body.
bool PlayerBones::complete() const {
    return pelvis >= 0 && spine >= 0 && chest >= 0 && neck >= 0 && head >= 0 && arm.left.complete() &&
           arm.right.complete() && leg.left.complete() && leg.right.complete();
}

BodyPoints body_points(const Skeleton& skeleton, const PlayerBones& bones) {
    const Limb &left_arm = bones.arm.left, &right_arm = bones.arm.right, &left_leg = bones.leg.left,
               &right_leg = bones.leg.right;
    // Has to keep the order of BodyPoint, whose values index the result.
    const std::array<int, BODY_POINTS> joints = {
        bones.pelvis,   bones.chest,    bones.neck,   bones.head,                                       // trunk
        left_arm.upper, left_arm.lower, left_arm.end, right_arm.upper, right_arm.lower, right_arm.end,  // arms
        left_leg.upper, left_leg.lower, left_leg.end, right_leg.upper, right_leg.lower, right_leg.end,  // legs
    };
    const Transform& place = skeleton.world_transform();
    BodyPoints points;
    for (size_t i = 0; i < joints.size(); ++i)
        points[i] = joints[i] < 0 ? Vec3(NAN) : place * skeleton.global_pose(joints[i]).origin;
    return points;
}

// Only the normal gives way: with y (0, 1, 0) and normal (0, 0.5, 1), z becomes (0, 0, 1) and x
// (1, 0, 0). A normal along y leaves nothing to slide, so the x axis helps out, and if y lies on
// that too, any perpendicular does.
Basis palm_frame(const Vec3& long_axis, const Vec3& normal) {
    const Vec3 y = normalized_or(long_axis, {0, 1, 0});
    Vec3 z = slide(normal, y);
    if (glm::length(z) < 0.001f) z = glm::cross(y, Vec3(1, 0, 0));
    z = normalized_or(z, any_perpendicular(y));
    return {glm::cross(y, z), y, z};
}

// The resting offsets of the marker bones are read as directions, so their length does not matter.
HandFrames hand_frames(const Skeleton& skeleton) {
    const auto frame = [&](const char* along, const char* out) {
        const int fingers = skeleton.find_bone(along), palm = skeleton.find_bone(out);
        if (fingers < 0 || palm < 0) return Basis(1.0f);
        return palm_frame(skeleton.rest(fingers).origin, skeleton.rest(palm).origin);
    };
    return {frame("PalmLong.L", "PalmNormal.L"), frame("PalmLong.R", "PalmNormal.R")};
}
