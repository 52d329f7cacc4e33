// Takes a catcher's helmet with its mask off by his own right hand, and shows him the inside of the mask as long as
// he wears it. One for each catcher, owned by him: he advances it, then lets it have the hand once the body's own
// pose stands. It never moves the body otherwise.
#pragma once

#include <array>
#include <optional>

#include "engine/visual/visual_nodes.h"
#include "scripts/characters/pitch_pose.h"

class CatcherMask {
public:
    enum class State { worn, removing, off };
    static constexpr double RELEASE_END = 1.1, REMOVE_END = 1.34;  // s: the hand lets go; it is back with the body

    void setup(engine::MeshInstance& helmet);  // as catcher_equipment hung it
    void reset();                              // worn again, at once
    void remove();                             // where it is worn
    void advance(double dt);
    // Over the body's pose of this frame. A hand that is needed for the ball lets go, and the mask is gone at once.
    void apply_hand(PitchPose& rig, bool allow = true);

    // The same for a hand that is in another action already, which takes it from where it is.
    void let_go();

    State state() const { return _state; }
    double age() const { return _age; }           // s since the removal began, or since he put it on
    engine::Transform removal_transform() const;  // from where it is worn, in the head's frame

    // --- for the catcher whose eye the camera is
    engine::MeshInstance& attach_first_person(engine::Camera& camera);  // once
    // Whenever the camera, its lens or the window may have changed; before the arms follow the body.
    void fit_first_person(const engine::Camera& camera);

private:
    struct Blends {
        double clear = 0, lift = 0, away = 0;  // off the face, over the head, aside
    };
    Blends _blends() const;
    void _begin(State state);
    void _refresh();
    void _leave_mask(PitchPose& rig);
    void _roll_forearm(PitchPose& rig, double weight);
    void _turn_wrist(const engine::Quat& own);  // own: as the body poses it

    State _state = State::worn;
    double _age = 0;
    bool _needed = false;               // the hand was called away

    engine::Handle<engine::MeshInstance> _helmet, _interior, _cage;  // the latter two before his own eye
    engine::Transform _rest;            // the helmet's own, as worn
    engine::Transform _mesh_to_head;
    engine::Vec3 _grip{0.0f};           // where the hand holds the cage, in the head's frame
    engine::Basis _carry{1.0f};         // turns the lifted mask from the head's way to the chest's
    engine::Vec2 _extent{0.2f, 0.13f};  // m: half the view, at the distance of the worn rim
    engine::Vec2 _lens_shift{0.0f};     // m: of the view, at that distance
    engine::Vec3 _eye{0.0f};            // m: how far the camera is from where his eyes are drawn, in the head's frame

    // --- the wrist follows no faster than a wrist can
    engine::Quat _wrist{1, 0, 0, 0}, _wrist_from{1, 0, 0, 0};
    double _wrist_age = -1, _wrist_step = 0;  // s; below 0: not yet sampled
    double _twist = 0;  // rad, of the hand against the forearm

    // Upper arm, forearm and hand as last posed here, each on its parent; once it has let go, what they have over the
    // body's own pose.
    std::optional<std::array<engine::Quat, 3>> _arm;
    double _let_go_age = -1;  // s; below 0: not yet
    struct {
        engine::Vec3 elbow{0.0f}, hand{0.0f};
    } _left_at;  // from the shoulder, when it let go
};
