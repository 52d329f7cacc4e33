// Body of the catcher behind the plate in every match and practice, computer's or player's own: it crouches, brings the
// mitt to a point with body, legs and arm, goes down before low balls, throws back to the pitcher and shows him a sign.
// Made by the battery's and the batter's nodes, which place it, turn it by half a turn to face the pitcher and call
// pose() in every frame. It has no steps of its own and decides nothing about the ball: they judge catch and block by
// its pocket and its block.
//
// Points are in skeleton space unless called world: m, y up from the ground, the pitcher at +z, the body's left at +x.
// The mitt is on the left hand.
#pragma once

#include "scripts/characters/baked_motion.h"
#include "scripts/characters/catcher_mask.h"
#include "scripts/characters/computer_body.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/characters/pose_transition.h"

class PracticeCatcher : public ComputerBody {
public:
    PracticeCatcher() : ComputerBody("PracticeCatcher") {}
    void setup(const HandFrames& frames);  // once; nothing else before it

    std::unique_ptr<PitchPose> rig;
    std::unique_ptr<CatcherMotion> motion;
    engine::MeshInstance* mitt = nullptr;  // its first shape closes it
    CatcherMask mask;

    // --- what the owner says
    // The whole body for this frame, the mitt on its way to the target. return_time: s since the throw back to the
    // pitcher began, 0 without one. A step of a second settles the body at once.
    void pose(const engine::Vec3& world_target, double return_time, double dt = 1.0 / 60, bool in_flight = false);
    void receive() { receive_age = 0; }             // the ball is in the mitt
    void receive_block() { received_block = true; }  // the ball is off the body
    void reset_reaction();                           // a new pitch
    void take_over(const ComputerBody& before);      // he was in that body, in the same place: goes on from its pose
    void begin_mask_removal() { mask.remove(); }     // a batted ball: he wants to see it
    void reset_mask() { mask.reset(); }
    // pose() does this itself; for those who pose the body otherwise, after it. The hand must be free to take the mask
    // off. Of a body that a player controls pose() only advances the mask: he stands up, too, before it has the hand.
    void advance_mask(double dt, bool hand_free = true);
    void apply_mask_pose(bool hand_free = true) { mask.apply_hand(*rig, hand_free); }
    bool manual_control = false;      // a player moves the mitt; he alone asks for the block
    bool manual_block = false;
    engine::Vec2 stance{0.0f};        // his stick, length at most 1: x sideways, y down
    engine::Vec3 sidles{0.0f};        // m/s that he moves in the crouch: his feet go along in small steps
    bool only_reaches = false;        // his arm alone goes to the ball: an umpire looks past him
    int sign_count = 0;               // above 0: shows the pitcher a sign between the thighs

    // --- what the owner reads
    engine::Vec3 pocket_world() const { return rig->pocket_world(); }  // where a caught ball is
    engine::Vec3 hand_world() const { return rig->ball_point(); }      // the same in the throwing hand
    bool block_contact(const engine::Vec3& world) const;
    engine::Vec3 block_point() const;                                  // world; where a blocked ball comes to rest
    bool blocking = false;            // goes down, or is down: catches nothing
    double block = 0;                 // 0 receiving .. 1 on the knees

    engine::Vec3 target{0, 0.8f, 0.44f};   // where the mitt is led; writing it takes it there at once
    engine::Vec3 desired{0, 0.8f, 0.44f};  // where it should come to
    double reaction = 0;              // weight of the receiving clip
    double receive_age = 10;          // s since the catch
    bool received_block = false;
    double flight_age = 0;            // s that this pitch has been seen in flight
    std::string_view catch_clip = "CatcherFront";
    double catch_sample = 0.9;        // s into it
    double idle_clock = 0;            // s
    double body_shift = 0;            // m of the hips towards the mitt

    // --- shared with catcher_actions, which poses him in place of pose()
    PoseTransition entering;          // from the pose that the action found
    double throw_pose_time = -1;                      // s into it; below 0: none is under way
    engine::Vec3 pick_up_from{0.0f};                  // where the mitt was when he bent for a ball
    double throw_height = 0.54;                       // m of the hips as a throw began
    int acted = 0;                    // poses of theirs since the last pose()
    struct Hand {                     // the one that throws
        engine::Vec3 wrist, elbow, along, palm;  // the elbow points to that place; fingers along, palm towards
    };
    void place(const Hand& hand) { rig->arm(Side::R, hand.wrist, hand.elbow, hand.along, hand.palm); }
    // From there towards the ball (weight 0..1), until its seat in the hand, not the wrist, lies there.
    void take_ball(const engine::Vec3& ball, Hand hand, double weight);
    // On his feet: the mitt from where the pose has it to that place (weight 0..1), as far as trunk and arm reach.
    void reach_out(const engine::Vec3& pocket, double weight);
    // Feet as they stand on the ground, drawn back to lie behind the shins as the knees go down (0..1).
    void plant(const Sided<engine::Transform>& standing, double knees);

private:
    static Hand _blend(const Hand& from, const Hand& to, double share);
    void _dress(const HandFrames& frames);
    Sided<engine::Transform> _feet() const;
    void _leave_pose();
    void _settle(double dt);
    void _follow(const engine::Vec3& wanted, double return_time, double dt, bool in_flight);
    void _crouch(double return_time);
    void _stand(double dt);
    void _step_along(Sided<engine::Transform>& feet, double dt);
    void _lean(Side side, const engine::Vec3& wrist, double weight = 1);
    void _hold_mitt(double return_time, double dt);
    engine::Basis _open_mitt(const engine::Vec3& pocket, double low) const;
    Hand _resting_hand() const;
    void _place_hand(double return_time, double dt, bool sign);
    void _throw_back(const Hand& rest, double return_time);

    engine::Vec3 _given() const;      // where the mitt is after giving way to the ball
    engine::Vec3 _blocked_ball() const { return {0.55f * target.x, 0.1f, 0.4f}; }
    double _low = 0;                  // 0 the mitt's fingers up .. 1 down
    double _signing = 0;              // 0..1
    double _stride = 0, _stepping = 0;  // 0..1 of two steps; how much he makes them
    std::vector<engine::BonePose> _left;  // a pose that he settles out of, then what it had over the new one
    Sided<engine::Transform> _left_feet;
    double _left_age = 0;             // s; below 0: not yet begun
};
