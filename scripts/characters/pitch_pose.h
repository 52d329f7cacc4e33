// Poses one body from a few targets: where the hips stand, where feet and hands go, where the palms look, how the
// fingers hold the ball. It owns no skeleton; several may pose one body in turn. Points and turns are in skeleton
// space: m, y up, the body faces +z with its left at +x, the ground under it is y = 0, the ankle of a planted foot at
// 0.075. A triple of angles is (pitch, yaw, roll), the roll applied first.
#pragma once

#include <memory>
#include <optional>

#include "scripts/characters/baked_motion.h"
#include "scripts/players/player_bones.h"
#include "scripts/profile/pitch_form_profile.h"

class PitchPose {
public:
    // --- the delivery's timeline, s from the start of the windup
    static constexpr double FOOT_CONTACT = 1.27, RELEASE = 1.52;
    static constexpr double CAPTURE_RELEASE = 1.61;  // the release in the overhand motion's own time
    static constexpr double RETURN_CONTACT = 4.78;   // the returned ball is in the glove
    static constexpr double TRANSFER_START = 5.03, TRANSFER_PICKUP = 5.28, DURATION = 5.9;
    static constexpr engine::Vec3 STRIDE_FOOT{-0.006267f, 0.088897f, 0.98902f};  // ankle of the planted lead foot

    PitchPose(engine::Skeleton& skeleton, const HandFrames& frames);

    engine::Handle<engine::Skeleton> skeleton;
    PlayerBones bones;
    HandFrames frames;
    int pitch_kind = 0;               // shapes the grip
    int delivery_style = 0;           // 0 overhand, 1 underhand
    std::optional<PitchForm> custom_form;  // none: the common delivery
    std::unique_ptr<ActionMotion> action_motion;      // made when the delivery needs them
    std::unique_ptr<SelectedMotion> selected_motion;
    double wrist_roll = 0;            // rad about the fingers, for the stable wrist
    engine::Basis throwing_frame{1.0f};  // of the chest, for the stable wrist

    // --- the trunk first, limbs after it
    // From the rest pose: nothing earlier survives.
    void root_at(const engine::Vec3& position, const engine::Vec3& angles);
    void orient(int bone, const engine::Vec3& angles);  // turns the bone further, in skeleton space
    void leg(Side side, const engine::Vec3& foot, const engine::Vec3& pole, double yaw = 0, double toe = 0);
    // The fingers never bend more than most_bend (rad) from the forearm.
    static constexpr double MOST_BEND = 0.62;
    void arm(Side side, const engine::Vec3& hand, const engine::Vec3& pole, const engine::Vec3& long_axis,
             const engine::Vec3& normal, double most_bend = MOST_BEND);
    // The fingers go on along the forearm; the palm follows throwing_frame and wrist_roll.
    void arm_with_stable_wrist(Side side, const engine::Vec3& hand, const engine::Vec3& pole);
    // Brings the pocket of the glove, not the wrist, to the target.
    void pocket_at(const engine::Vec3& target, const engine::Vec3& pole, const engine::Vec3& long_axis = {0, 1, 0},
                   const engine::Vec3& normal = {0, 0, 1}, double most_bend = MOST_BEND);
    void grip(double amount);         // right hand round the ball, 0..1
    // A finger of the right hand, thumb first: its last joint towards the point, its tip that way in the palm's frame;
    // 0..1.
    void curl(size_t finger, const engine::Vec3& joint, double amount, const engine::Vec3& tip = {0, -0.45f, -1});
    void close_glove(double amount);  // 0 open
    // Crouch behind the plate with the glove at the target; block 0..1 goes down on the knees.
    void catcher(const engine::Vec3& glove_target, double block = 0);

    // --- pitching
    // The pose at any instant, whatever was posed before. With receive_return the pitcher catches the ball that comes
    // back and takes it out of the glove; without he returns to the set position with one in his hand.
    void delivery(double t, bool receive_return = false);
    void receive_pose(double t);               // that part alone, over the pose that stands
    void breathe(double age, double amount = 1);  // s of his breath; over the pose that stands
    void routine(int kind, double progress);   // one pass (0..1) of a form's habit, over the pose that stands
    double form_time(double t) const;          // where in the common delivery the custom form is at t

    // --- what the pose gives
    const engine::Vec3& origin(int bone) const { return skeleton->global_pose(bone).origin; }
    const engine::Transform& rest(int bone) const { return skeleton->global_rest(bone); }
    engine::Basis palm(Side side) const;  // the hand's frame now: y along the fingers, z out of the palm
    engine::Vec3 ball_in_hand() const;    // where the right hand holds the ball
    engine::Vec3 ball_point() const;      // the same in the world
    engine::Vec3 pocket_world() const;    // of the glove, in the world

private:
    void _set_palm(Side side, const engine::Basis& palm);
    void _procedural_delivery(double t, bool receive_return);
    void _hold_ball_in_glove(double share);
    void _apply_custom_form(double t, double real_time);
    void _move(const Limb& limb, const engine::Vec3& by, const engine::Vec3& pole);  // pole from the middle joint
    void _move_hand(Side side, const engine::Vec3& by);
};
