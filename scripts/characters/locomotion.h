// Walks and runs a body: mixes the model's gaits by direction and speed on one stride, so that the feet agree, over a
// standing pose. One for each body, stepped by its owner. It moves no node: the owner does, and turns the visible model
// by body_yaw.
#pragma once

#include "engine/anim/animation_player.h"
#include "scripts/characters/body_motion.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/players/player_bones.h"

class Locomotion {
public:
    enum Gait { WALK, JOG, RUN, SPRINT, BACK_WALK, BACK_PEDAL, SHUFFLE_L, SHUFFLE_R, GAITS };

    void setup(engine::Skeleton& skeleton, const engine::AnimationPlayer& player);
    bool has_clips() const;  // what is needed to walk at all; update does nothing without
    // Velocity in the body's frame (x right, -z forward, m/s); yaw_rate in rad/s, positive to the left. Frozen holds
    // the stride.
    void update(double dt, const engine::Vec3& local_velocity, bool ready_stance, double yaw_rate, bool frozen = false);
    // Fades from the pose that the body has now: after a catch or a throw.
    void resume_from_current_pose(double seconds = 0.18);
    void stand_still();  // no gait is left in the body at once; the stride keeps its place
    void begin_anew();   // for another player in the same body: nothing of the last one's movement is left

    double phase = 0;        // of the stride, 0..1; the right foot lands at 0, the left at a half
    int cycle = 0;           // whole strides
    double idle_time = 0;    // s, clock of the standing pose
    double ready_weight = 0; // 0..1 of the fielding stance in the standing pose
    double move_weight = 0;  // 0..1 of the gaits against it
    double run_weight = 0;   // 0..1
    double body_yaw = 0;     // rad, positive to the left
    double last_rate = 1;    // of the stride against the recorded pace
    double turn_amount = 0;  // 0..1, steps made while turning on the spot
    std::array<double, GAITS> weights{};
    PoseTransition transition;

private:
    struct Foot {
        engine::Vec3 place{0.0f};  // skeleton frame, m
        engine::Quat turned{0, 0, 0, 0};
    };
    struct Motion : BodyMotion {
        std::vector<Sided<Foot>> feet;  // for each of its rows
    };
    struct Loop {
        Motion motion;  // none: the model lacks it
        double speed = 0;   // m/s
        int strides = 1;    // in one length
        double stride_time() const { return motion.length() / strides; }
    };
    using Targets = std::array<double, GAITS>;

    // Shares a weight among gaits of rising speed.
    template <size_t count>
    void _share(const std::array<Gait, count>& gaits, double speed, double weight, Targets& targets) const;
    Targets _targets(const engine::Vec2& flat, double speed) const;
    static Motion _with_feet(BodyMotion motion, engine::Skeleton& skeleton, const PlayerBones& bones);
    void _write_pose();
    void _add(const Motion& motion, double time, double weight);
    void _place_feet();

    engine::Handle<engine::Skeleton> _skeleton;
    PlayerBones _bones;
    std::array<Loop, GAITS> _gaits;
    Motion _idle, _stance;
    std::vector<engine::Quat> _turn_sum;
    std::vector<engine::Vec4> _move_sum;  // w: sum of the weights
    Sided<Foot> _feet_sum;
    double _weight_sum = 0;
    int _added = 0;  // motions in the present pose
};
