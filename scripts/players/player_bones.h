// The bones that every player model shares, found by name once for each body; all posing goes by these indices.
// Stateless after that: a bone that a model lacks stays at -1.
#pragma once

#include <array>

#include "engine/anim/skeleton.h"

enum class Side : uint8_t { L, R };  // the body's own left and right
inline constexpr std::array<Side, 2> BOTH_SIDES = {Side::L, Side::R};
constexpr Side other(Side side) { return side == Side::L ? Side::R : Side::L; }

template <class T> struct Sided {
    T left{}, right{};
    constexpr T& operator[](Side side) { return side == Side::L ? left : right; }
    constexpr const T& operator[](Side side) const { return side == Side::L ? left : right; }
};

// Three bones in a row of which the first two bend so that the third gets somewhere.
struct Limb {
    int upper = -1, lower = -1, end = -1;
    bool complete() const { return upper >= 0 && lower >= 0 && end >= 0; }
};

struct PlayerBones {
    PlayerBones() = default;
    explicit PlayerBones(const engine::Skeleton& skeleton);

    int pelvis = -1, spine = -1, chest = -1, neck = -1, head = -1;
    Sided<int> clavicle{-1, -1}, toe{-1, -1};
    Sided<Limb> arm;  // upper arm, forearm, hand
    Sided<Limb> leg;  // thigh, shin, foot
    int pocket = -1, glove_fingers = -1, glove_thumb = -1;  // on the left hand
    Sided<std::array<Limb, 5>> fingers;  // thumb first; knuckle, middle joint, tip. Most models have none on the left

    bool complete() const;  // trunk, arms and legs are there
};

// Where the joints of a body are, world; what a ball or a glove may touch lies between them. Not a number where a bone
// is missing.
enum BodyPoint {
    PELVIS, CHEST, NECK, HEAD,
    UPPER_ARM_L, FOREARM_L, HAND_L, UPPER_ARM_R, FOREARM_R, HAND_R,
    THIGH_L, SHIN_L, FOOT_L, THIGH_R, SHIN_R, FOOT_R,
    BODY_POINTS
};
using BodyPoints = std::array<engine::Vec3, BODY_POINTS>;
BodyPoints body_points(const engine::Skeleton& skeleton, const PlayerBones& bones);

// A hand's palm in the hand bone's own axes: y along the fingers, z out of the palm.
using HandFrames = Sided<engine::Basis>;
// From the marker bones of the model; a hand without them keeps its own axes.
HandFrames hand_frames(const engine::Skeleton& skeleton);
// y along the long axis, z as near to the normal as that allows.
engine::Basis palm_frame(const engine::Vec3& long_axis, const engine::Vec3& normal);
