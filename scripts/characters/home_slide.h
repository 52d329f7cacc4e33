// The head-first slide home: the dive of the model at a pace of its own, and over it the arms, one of which the player
// steers to the plate. Owned by the first-person runner. It moves no body and judges no touch: its owner reads the
// hands.
#pragma once

#include <memory>
#include <optional>

#include "engine/anim/animation_player.h"
#include "scripts/characters/body_motion.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/characters/pose_transition.h"

class HomeSlide {
public:
    static constexpr double LENGTH = 3.25;  // s from the leap to standing

    void setup(engine::Skeleton& skeleton, const engine::AnimationPlayer& player);  // with bare hands

    void begin();  // from the pose that the body has now
    // x: -1 far to the left with the left hand, 1 to the right with the right one; y: 0..1 of the reach ahead. Held:
    // the player stretches; else the hand stays near.
    void set_input(const engine::Vec2& wanted, bool pressed);
    void apply(double age, double dt);  // poses the body; age in s since begin
    static bool done(double age) { return age > LENGTH; }
    static double clip_time(double age);  // s of the dive

    engine::Vec2 input{0.65f, 1.0f};
    engine::Vec2 aim{0.65f, 0.45f};  // follows the input
    bool held = false;
    double side_weight = 0;          // 1: the left hand reaches, 0: the right one
    Sided<std::optional<engine::Vec3>> hand_goals;  // skeleton space, m

private:
    void _reach(Side side, double weight, double dt);

    std::unique_ptr<PitchPose> _rig;
    BodyMotion _dive;
    std::array<std::pair<int, int>, 4> _arms{};  // left and right bones, from the collar to the hand
    PoseTransition _leap;
};
