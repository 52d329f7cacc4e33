// A fielder who stands still with his own arms before his eye, for pictures and tests of them.
#pragma once

#include "engine/anim/animation_player.h"
#include "engine/visual/model.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/players/player_materials.h"

// Builds its body, eye and arms on entering the tree; until then eye and arms are null, so
// look_up() and catch_ball() must wait for that.
class StandingFielder : public engine::Node3D, public FpArmsOwner {
public:
    void on_enter_tree() override {
        // Entering the tree a second time keeps the first body and arms.
        if (arms) return;
        engine::Node3D& body = add(engine::models::instance("assets/player/fielder.glb"));
        player_materials::apply(body);
        body.set_rotation({0, engine::PI, 0});
        // The eye below sees only the world and first_person layers, so his own body does not
        // stand in its picture.
        for (engine::VisualNode* mesh : body.all<engine::VisualNode>()) mesh->layers = engine::layers::third_person;
        auto* clips = body.find_first<engine::AnimationPlayer>();
        // Held at the first moment of the clip, so the body's pose does not depend on when a
        // picture is taken.
        if (clips->play("Idle")) clips->seek(0);
        clips->pause();
        _skeleton = body.find_first<engine::Skeleton>();
        _raw_eye = {0, 1.62f, -0.1f};
        eye = &make<engine::Camera>("Eye");
        eye->set_position(_raw_eye);
        eye->fov = 76;
        eye->near_plane = 0.03f;
        eye->far_plane = 450;
        eye->sees = engine::layers::world | engine::layers::first_person;
        eye->make_current();
        arms = &eye->make<FpArms>("FPArms");
    }
    void look_up(double angle) {
        _pitch = angle;
        eye->set_rotation({angle, 0, 0});
        arms->shoulder_offset = {};
    }
    void catch_ball(CatchKind kind, double elapsed) {  // s
        _catch.kind = kind;
        arms->update_pose(kind, elapsed, 1.1);
    }
    // Taken from the fielder's own node, not from the eye, so look_up() does not move it.
    engine::Vec3 manual_receive_reference() const override { return to_world({-0.12f, 1.0f, -0.6f}); }
    bool is_diving() const override { return dives; }

    engine::Camera* eye = nullptr;
    FpArms* arms = nullptr;
    bool dives = false;
};
