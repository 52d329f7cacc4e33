// What the first-person arms read of the body whose eyes they hang under: the parent of their camera, a Node3D that is
// one of these too. A body that only lends its arms' pose sets the first two; all else then says that nothing is going
// on. The body writes, the arms only read.
#pragma once

#include <optional>

#include "engine/anim/skeleton.h"
#include "scripts/players/catch_kinds.h"

class FpArmsOwner {
public:
    engine::Skeleton* avatar_skeleton = nullptr;  // the full body, already posed in this frame
    engine::Vec3 raw_eye{0.0f};  // where its head puts the eye, before the camera's smoothing; the body's frame, m
    engine::Node3D* arms_model = nullptr;  // before his eyes; the arms set it

    double pitch = 0;         // rad, of the view, positive up
    double body_offset = 0;   // rad, turn of the visible body against the node, positive to the left
    bool hand_at_face = false;  // he takes something off his face: the hand that does it shows, however near

    // --- the catch that is being made
    bool action_active = false;
    CatchKind action_kind = CatchKind::none;
    double action_time = 0;       // s from its start
    bool adaptive_catch = false;  // held, and following the ball
    double catch_hold_elapsed = 0;  // s that the button has been held
    bool wall_jump = false;
    double jump_landed_time = -1;   // action time of the touchdown; below 0: not yet

    // Nearest approach of the coming ball, the body's frame, and its age in s. Older than 0.12 s it says nothing any
    // more.
    static constexpr double RECEIVE_HINT_MAX_AGE = 0.12;
    std::optional<engine::Vec3> receive_hint_local;
    double receive_hint_age = INFINITY;
    bool receive_hint_live() const { return receive_hint_local && receive_hint_age <= RECEIVE_HINT_MAX_AGE; }
    virtual bool tracks_receive_hints() const { return false; }

    virtual bool is_diving() const { return false; }
    virtual double ground_speed() const { return 0; }  // m/s
    virtual double gait_phase() const { return 0; }    // of the stride, 0..1
    virtual engine::Vec3 manual_receive_reference() const { return raw_eye; }  // world; where a held glove waits

protected:
    ~FpArmsOwner() = default;
};
