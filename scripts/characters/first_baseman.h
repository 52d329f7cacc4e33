// Body of every computer fielder. It stands ready, turns to a point, and moves its glove so that the catch meets the
// ball on time. Its owner says where and when, moves the node, and decides whether the ball was caught.
#pragma once

#include "scripts/characters/base_contact.h"
#include "scripts/characters/computer_body.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/players/catch_kinds.h"

class FirstBaseman : public ComputerBody {
public:
    FirstBaseman();
    void on_enter_tree() override;

    // Made when the node enters the tree.

    std::string idle_name;                    // clip
    CatchKind catch_kind = CatchKind::plain;  // chosen before receive
    double catch_length = 1.0;                // s
    double contact() const { return catch_facts(catch_kind).contact * catch_length; }  // s: there the glove waits
    void choose_catch(CatchKind kind);        // one that the model lacks changes nothing

    bool receiving = false;     // a catch is being timed or played
    double clock = 0;           // s since receive
    double start_at = 0;        // s of the clock at which the clip starts
    engine::Vec3 target{0.0f};  // world; may be moved in every frame
    engine::Vec3 target_local{0.0f};
    bool holding = false;       // the owner's: has the ball
    bool hold_contact = false;  // stays at the contact instead of finishing
    engine::Vec3 step{0.0f};    // lunge of the model for this catch, node frame, m
    PoseTransition pose_transition;

    void face(const engine::Vec3& world_point);  // nearer than 0.5 m changes nothing
    engine::Vec3 catch_point() const;            // world; where throwers aim
    engine::Vec3 pocket_world() const;
    std::vector<engine::Vec3> sole_points() const;  // world; for forces on a bag
    // The ball comes to the point in eta seconds.
    void receive(const engine::Vec3& world_point, double eta, bool allow_mesh_step = true, bool keep_ready = false);
    void reset();
    void frame_step(double dt) override;  // after the animation player's

protected:
    std::vector<base_contact::Marker> _soles;

private:
    std::string _catch_clip;
    void _start_catch(double from);
    void _reach(double clip_share);
};
