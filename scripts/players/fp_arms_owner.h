// What the first-person arms read of the body whose eyes they hang under: the parent of their camera, a Node3D that is
// one of these too. A body that only lends its arms' pose sets skeleton and eye; all else then says that nothing is
// going on. The body writes, the arms only read.
#pragma once

#include <optional>

#include "engine/anim/skeleton.h"
#include "scripts/players/catch_kinds.h"

// A catch from the press to its end; begun anew by assignment.
struct Catch {
    CatchKind kind = CatchKind::none;  // none: he makes none
    double time = 0, duration = 0;     // s since the press; until it is over
    bool held = false;                 // the button is down: the glove waits
    bool follows = false;              // held, and led by the ball or the look
    double held_for = 0;               // s
    bool bare = false;                 // with the throwing hand
    bool from_friend = false;          // a throw that he asked for
    struct Jump {
        double speed = 0;              // m/s, with which he takes off
        bool pending = false, started = false;
        double air_time = 0;           // s
        double landed = -1;            // of the catch's time; below 0: not yet
        bool over_wall = false;
    } jump;

    explicit operator bool() const { return kind != CatchKind::none; }
    bool dives() const { return is_dive(kind); }
    bool airborne() const { return jump.started && jump.landed < 0; }
};

class FpArmsOwner {
public:
    engine::Skeleton* avatar_skeleton() const { return _skeleton; }  // the full body, already posed in this frame
    // Where its head puts the eye, before the camera's smoothing; the body's frame, m.
    const engine::Vec3& raw_eye() const { return _raw_eye; }
    double pitch() const { return _pitch; }              // rad, of the view, positive up
    double body_offset() const { return _body_offset; }  // rad, of the visible body, positive to the left
    const Catch& catching() const { return _catch; }

    // Nearest approach of the coming ball, the body's frame; nothing once it is old.
    std::optional<engine::Vec3> receive_hint() const {
        constexpr double MAX_AGE = 0.12;  // s
        return _hint_age <= MAX_AGE ? _hint : std::nullopt;
    }
    virtual bool tracks_receive_hints() const { return false; }

    virtual bool is_diving() const { return false; }
    virtual double ground_speed() const { return 0; }  // m/s
    virtual double gait_phase() const { return 0; }    // of the stride, 0..1
    virtual engine::Vec3 manual_receive_reference() const { return _raw_eye; }  // world; where a held glove waits

    engine::Node3D* arms_model = nullptr;  // before his eyes; the arms set it
    bool hand_at_face = false;  // he takes something off his face: the hand that does it shows, however near

protected:
    ~FpArmsOwner() = default;

    engine::Skeleton* _skeleton = nullptr;
    engine::Vec3 _raw_eye{0.0f};
    double _pitch = 0, _body_offset = 0;
    Catch _catch;
    std::optional<engine::Vec3> _hint;
    double _hint_age = INFINITY;  // s
};
