// The visible ball of a mode: carries its flight state, tells of bounces and walls, can be held, and draws itself so
// that it stays readable on a small screen. Made and owned by the mode that plays with it. It never moves by itself:
// its owner calls advance.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/core/signal.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/ball/ball_physics.h"

class Baseball : public engine::Node3D {
public:
    using engine::Node3D::Node3D;
    using Holder = std::function<engine::Vec3()>;  // world position of a hand or a glove's pocket

    static constexpr double RADIUS = ball_physics::RADIUS;  // m
    static constexpr double TRAIL_LENGTH = 1.0;             // m

    static inline bool highlight = false;  // the player's preference, for every ball

    BallState state;                       // the owner's to read and change
    bool live = false;                     // flies or rolls
    Holder holder;                         // the owner clears it before what it reads is gone
    engine::Vec3 capture_from{0.0f};       // m from the holder, when it was caught
    double capture_t = 0;                  // 0..1 of the glide onto the holder
    engine::Vec3 previous_position{0.0f};  // before the last advance, world frame
    engine::Handle<engine::Camera> view_camera;  // none: the view's own
    double marker_time = 0;                // s since the landing marker was shown

    engine::Signal<engine::Vec3, double, bool> bounced;  // where, m/s into the ground, on dirt
    engine::Signal<engine::Vec3> hit_wall;

    void launch(const engine::DVec3& from, const engine::DVec3& velocity);
    void deflect(const engine::DVec3& velocity);  // knocked away; what else the state holds stays
    void hold(Holder getter);
    void hide_ball();
    void show_marker(const engine::Vec3& at);
    void hide_marker();
    std::optional<engine::Vec3> marker() const;   // where it lies, while it is shown
    engine::DVec3 velocity() const { return state.v; }
    void advance(double dt);                      // by the owner's own step; 0 places a held ball anew

    void on_enter_tree() override;
    void frame_step(double dt) override;

private:
    engine::Camera* _camera() const;
    void _follow_holder();
    void _clear_trail();
    void _update_trail(const engine::Camera* camera, double visual);

    engine::MeshInstance *_ball = nullptr, *_shadow = nullptr, *_marker = nullptr, *_ribbon = nullptr;
    std::shared_ptr<engine::ShaderMaterial> _leather, _shade, _ring;
    std::vector<engine::Vec3> _trail;             // newest first
};
