// Poses one body from a few targets: where the hips stand, where feet and hands go, where the palms look, how the fingers hold
// the ball. It owns no skeleton; several may pose one body in turn. Points and turns are in skeleton space: m, y up, the body
// faces +z with its left at +x, the ground under it is y = 0, the ankle of a planted foot at 0.075. A triple of angles is
// (pitch, yaw, roll), the roll applied first.
#pragma once

#include <memory>

#include "scripts/characters/baked_motion.h"
#include "scripts/characters/player_bones.h"

class PitchPose {
public:
    PitchPose(engine::Skeleton& skeleton, const HandFrames& frames);

    engine::Handle<engine::Skeleton> skeleton;
    PlayerBones bones;
    HandFrames frames;
    int pitch_kind = 0;               // shapes the grip
    double wrist_roll = 0;            // rad about the fingers, for the stable wrist
    engine::Basis throwing_frame{1.0f};  // of the chest, for the stable wrist

    // --- the trunk first, limbs after it
    void root_at(const engine::Vec3& position, const engine::Vec3& angles);  // from the rest pose: nothing earlier survives
    void orient(int bone, const engine::Vec3& angles);                       // turns the bone further, in skeleton space
    void leg(Side side, const engine::Vec3& foot, const engine::Vec3& pole, double yaw = 0, double toe = 0);
    // The fingers never bend more than 0.62 rad from the forearm.
    void arm(Side side, const engine::Vec3& hand, const engine::Vec3& pole, const engine::Vec3& long_axis, const engine::Vec3& normal);
    // The fingers go on along the forearm; the palm follows throwing_frame and wrist_roll.
    void arm_with_stable_wrist(Side side, const engine::Vec3& hand, const engine::Vec3& pole);
    // Brings the pocket of the glove, not the wrist, to the target.
    void pocket_at(const engine::Vec3& target, const engine::Vec3& pole, const engine::Vec3& long_axis = {0, 1, 0},
                   const engine::Vec3& normal = {0, 0, 1});
    void grip(double amount);         // right hand round the ball, 0..1
    void close_glove(double amount);  // 0 open
    // Crouch behind the plate with the glove at the target; block 0..1 goes down on the knees.
    void catcher(const engine::Vec3& glove_target, double block = 0);

    // --- what the pose gives
    const engine::Vec3& origin(int bone) const { return skeleton->global_pose(bone).origin; }
    const engine::Transform& rest(int bone) const { return skeleton->global_rest(bone); }
    engine::Basis palm(Side side) const;  // the hand's frame now: y along the fingers, z out of the palm
    engine::Vec3 ball_in_hand() const;    // where the right hand holds the ball
    engine::Vec3 ball_point() const;      // the same in the world
    engine::Vec3 pocket_world() const;    // of the glove, in the world

private:
    void _set_palm(Side side, const engine::Basis& palm);
};
