// The fielder that the human plays: a capsule that walks, an eye, a whole body that is posed anew in every frame, and
// the arms before the eye. The stadium root makes one and hands it to all modes. It never decides whether a ball was
// caught and never moves the ball: those who do read the glove here, and write the outcome back.
//
// Frames. World: m, y up. Body: x to the fielder's right, -z ahead. Skeleton: the avatar's own, +x to his left, +z
// ahead. Eye: the camera's. The avatar stands turned by pi + body_offset.
#pragma once

#include <array>
#include <map>
#include <optional>

#include "engine/physics/character_body.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/characters/body_motion.h"
#include "scripts/characters/home_tag.h"
#include "scripts/characters/limb_pace.h"
#include "scripts/characters/locomotion.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/characters/throw_footwork.h"
#include "scripts/players/fp_arms_owner.h"

class FpArms;

class Player : public engine::CharacterBody, public FpArmsOwner {
public:
    Player();
    void on_enter_tree() override;

    // --- walking and looking
    static constexpr double MIN_PITCH = -1.29, MAX_PITCH = 1.32;  // rad
    static constexpr double SPRINT_SCALE_SIDE = 0.8, SPRINT_SCALE_BACK = 0.66;
    engine::Vec2 move_input{0.0f};    // stick: x right, y back, length up to 1
    engine::Vec2 assist_input{0.0f};  // steers while the player does not
    engine::Vec2 own_input() const;   // stick and keys
    bool sprinting = false;
    bool paused = false;   // input is frozen, the body coasts to a stop
    bool loading = true;   // until finish_loading
    bool externally_stepped_physics = false;  // the owner calls both steps; also see stepped_by_physics
    double walk_speed = 6.0;   // m/s at full stick
    double move_scale = 0.88;  // the player's setting, as are the next two
    double camera_bob = 1.0;
    bool ground_view_assist = true;
    double gravity = 20;       // m/s²
    engine::Camera* camera = nullptr;
    FpArms* fp_arms = nullptr;
    HomeTag home_tag;

    void look(const engine::Vec2& delta);  // pixels of drag, already scaled; x right, y down
    // Feet to the place, eyes to the target, both world. Ends what he was catching, not a throw.
    void set_view(const engine::Vec3& place, const engine::Vec3& target);
    void clear_input();
    void finish_loading();
    void refresh_motion_settings();
    void reset_first_person_pose();  // the view jumped: nothing may glide from the old place
    // Somebody else has posed body and eye: his own steps lead them from there, within so many seconds.
    void ease_from_pose(double seconds);
    double yaw() const { return engine::yaw_of(-transform().basis[2].x, -transform().basis[2].z); }

    void physics_step(double dt) override;
    void frame_step(double dt) override;  // after it
    // Else actions run on frame time, the gait follows the stick and the eye is the owner's.
    bool stepped_by_physics() const { return physics_steps() || externally_stepped_physics; }

    // --- body and what of it is seen
    engine::Node3D* avatar = nullptr;
    engine::AnimationPlayer* avatar_animation = nullptr;
    PlayerBones bones;
    Locomotion locomotion;
    engine::BoneAttachment* head_attachment = nullptr;
    std::vector<engine::MeshInstance*> upper_meshes;  // only their shadows, unless he is looked at from outside
    std::vector<engine::MeshInstance*> lower_meshes;
    std::vector<engine::MeshInstance*> fp_torso;      // copies without head and arms, for his own eye
    bool inspecting = false;                          // the view from outside
    void set_inspection(bool enabled);
    double mesh_glove_ratio = 0.5;                    // of the glove's triangles before his own eye
    int lighten_avatar();                             // after changing it; meshes that are others now
    void set_equipment_role(std::string_view role);   // the glove that goes with the position
    // While the body stands in for the pitcher and its frame step rests: hides what would stand before the eye.
    void set_pitch_view_culling(bool enabled, double look_pitch = 0, double look_yaw = 0);

    // --- eye
    static constexpr double GROUND_VIEW_SHIFT = 0.21;  // of the near plane's height
    std::optional<engine::Vec3> stable_eye;            // smoothed, body frame
    engine::Vec3 dive_view{0.0f};                      // what the head adds in a dive; pitch, yaw, roll
    double ground_view = 0;                            // 0..1: the picture shows more of the ground
    bool assist_pitch = false;                         // somebody else than the assist has turned the view
    // Bob of the running eye, body frame.
    engine::Vec3 running_camera_offset(double speed, double phase, double full_speed = 6.6) const;
    void _update_camera(double dt);

    // --- stances between the plays
    bool ready_stance = true, fly_wait = false;
    double ready_layer = 0, camp_layer = 0, carry_layer = 0;  // 0..1
    double split_time = -1;                                   // s into a split step; below 0: none
    void split_step();

    // --- catching
    static constexpr double CATCH_HOLD_MAX = 6.0;        // s; a catch that follows the ball has no limit
    static constexpr double LANDING = 0.55;              // s from a jump's touchdown to its end
    static constexpr double JUMP_WINDUP = 0.12, JUMP_SPEED = 5.0, JUMP_FLIGHT_TIME = 0.5;  // s, m/s, s
    double action_duration = 0;                    // s
    double lower_body_weight = 1;                  // of the clip's legs against the gait
    bool catch_hold = false;
    std::optional<engine::Vec3> catch_target_world;
    bool catch_target_locked = false;              // a match sets it when it gives him the ball
    bool catch_uses_prediction = false;
    double catch_reach_weight = 0;                 // 0..1
    std::optional<engine::Vec3> predicted_landing_point;
    bool receiving_throw = false;
    std::optional<engine::Vec3> fp_receive;        // world: where the glove should meet the ball
    bool holding_ball = false;
    double hold_time = 0;                          // s
    bool jump_pending = false, jump_started = false;
    double jump_air_time = 0, jump_speed_now = JUMP_SPEED;

    void play_catch(CatchKind kind, std::optional<engine::Vec3> ball = {});
    void hold_catch(CatchKind kind);
    void release_catch();
    void set_receive_hint(std::optional<engine::Vec3> in_body_frame);
    void set_predicted_landing_point(const engine::Vec3& world) { predicted_landing_point = world; }
    void clear_ball_prediction() { predicted_landing_point.reset(); }
    void set_ball_flight(const engine::Vec3& position, const engine::Vec3& ball_velocity, double ball_gravity = 20,
                         double ground_height = 0);
    double catch_assist_radius() const;            // m
    engine::Vec3 manual_receive_reference() const override;
    bool low_backhand() const;
    bool reaches_low() const { return action_kind == CatchKind::low || low_backhand(); }
    void _finish_action();

    // --- throwing. Times are the clip's own: throw_rate of its seconds pass in one.
    static constexpr double THROW_RATE = 1.3;
    static constexpr double THROW_COCK = 0.24;     // a held throw waits so long before the release
    bool throw_active = false;                     // cleared from outside: the throw is off, unless it was released
    std::string throw_name, special_throw;         // special: "glove_toss" or nothing
    double throw_time = 0, throw_length = 1.7, throw_release = 1.1, throw_rate = THROW_RATE, throw_pace = 1;
    bool throw_hold = false, throw_released_flag = false, throw_release_pending = false;
    std::optional<engine::Vec3> throw_target;      // world; may change until the release
    bool throw_auto_turn = true;                   // turns to the target by himself; else the player does
    ThrowFootwork throw_footwork;                  // for that case
    engine::Signal<engine::Vec3, engine::Vec3> throw_released;  // from the hand, to the target; world

    bool play_throw(const engine::Vec3& target);
    engine::Vec3 throw_ball_seat(const engine::Vec3& glove_seat) const;  // world: where the held ball sits
    engine::Vec3 throw_hand_world() const;
    engine::Vec3 glove_pocket_world() const;       // of the glove that is to be seen: judges of a catch read it

    // --- dives and special plays
    double dive_turn = 0;                          // rad, asked for the next dive
    CatchKind dive_hint = CatchKind::none;         // the dive that fungo practice suggests
    double dive_look_yaw = 0;                      // rad, of the view against the diving body
    std::optional<engine::Vec3> dive_reach_world, dive_reach_low_world;
    bool barehand_held = false, holding_barehand = false;
    std::optional<engine::Vec3> barehand_capture_point;

    bool start_dive(CatchKind kind, double turn);
    void set_dive_target(const engine::Vec3& world);
    bool is_diving() const override { return action_active && ::is_dive(action_kind); }
    bool dive_busy() const { return is_diving() && action_duration - action_time > 0.7; }
    bool begin_barehand();
    bool play_glove_toss(const engine::Vec3& target);
    bool near_outfield_wall() const;
    void set_base_stretch(std::optional<engine::Vec3> base, std::optional<engine::Vec3> receive = {});
    void clear_base_stretch();
    void clear_special_actions();

    double ground_speed() const override { return glm::length(engine::Vec2(velocity.x, velocity.z)); }
    double gait_phase() const override { return locomotion.phase; }
    bool tracks_receive_hints() const override { return true; }

private:
    using Vec3 = engine::Vec3;

    // --- player.cpp
    void _set_yaw(double yaw) { set_basis(engine::turn_y(yaw)); }
    engine::Vec2 _input_axis() const;
    void _drive_gait(double dt);
    void _play_fallback_clip(double speed, bool running);
    double _yaw_rate = 0, _last_yaw = 0;  // rad/s, rad
    PoseTransition _taken_over;

    // --- player_avatar.cpp
    void _load_avatar();
    void _find_clips();
    void _cut_torso(engine::MeshInstance& source);
    bool _torso_allowed(const engine::MeshInstance& copy) const;
    void _show_lower(bool shown);
    void _show_torso(bool shown);
    void _update_visibility();
    bool _lower_hidden = false, _body_turned = false, _looks_down = false, _low_view = false, _bent_over = false;
    bool _pitch_view_culling = false, _pitch_view_body_hidden = false;
    std::string _idle_clip, _walk_clip, _run_clip, _stance_clip;  // for a model without gaits
    HandFrames _hand_frames;
    std::map<CatchKind, BodyMotion> _catches;                     // the avatar's clips
    BodyMotion _standing_throw, _running_throw;
    std::vector<bool> _lower_bones;                               // of the skeleton: pelvis and legs

    // --- player_eye.cpp
    void _keep_eye_inside_fence(Vec3& eye) const;
    void _turn_eye();
    void _update_ground_view(double dt);

    // --- player_stance.cpp: the skeleton's frame
    struct Foot {
        engine::Transform place;
        Vec3 hip, thigh;  // the joint, and from there to the knee
    };
    using Feet = Sided<Foot>;
    const Vec3& _at(int bone) const { return avatar_skeleton->global_pose(bone).origin; }
    void _bend(int bone, const Vec3& axis, double angle);
    Feet _feet() const;
    void _plant(const Feet& feet);                                // after the hips have moved
    // Last, whatever the layers have made of it: no sole and no elbow in the ground, no limb faster than one is.
    void _keep_above_ground();
    void _slow_limbs(double dt);
    Sided<LimbPace> _arm_pace, _leg_pace;
    void _move_pelvis(const Vec3& by);
    void _sink_hips(double sink, double back_share = 0.55);
    void _place_hand(Side side, const Vec3& target, double weight);
    void _cover_with_throwing_hand(double weight);
    void _update_split_step(double dt);
    void _update_stance_layers(double dt);
    void _pose_ready(double weight);
    void _pose_camp(double weight);
    void _pose_carry(double weight, double dt);
    double _action_share() const;
    double _gait_swing = 0;                                       // -1..1

    // --- player_catch.cpp
    double _hold_point() const { return catch_facts(action_kind).contact * action_duration; }
    double _clip_fraction() const;
    double _action_remaining() const;                             // s
    // Under the end of a catch the body already gets back into its stance, and need not stand up in between.
    bool _acting() const { return action_active && _action_remaining() > STANCE_RETURN; }
    static constexpr double STANCE_RETURN = 0.35;                 // s
    double _flight_time() const;
    void _follow_prediction();
    void _advance_action(double dt);
    bool _launch_jump(double dt);                                 // before the body moves; true when it takes off
    bool _airborne() const { return action_active && jump_started && jump_landed_time < 0; }
    static double jump_clip_lift(double fraction);                // m, that the clip itself rises
    void _end_jump_or_action();                                   // after it
    void _advance_action_on_frame_time(double dt);
    void _update_adaptive_catch(double dt);
    CatchKind _wanted_receive_pose() const;
    void _fade_catch_pose();
    bool _followed_ball = false;                                  // was adaptive: gets up from there, let go or not
    const BodyMotion* _action_motion = nullptr;                   // the clip that is being laid on the body
    std::vector<engine::BonePose> _action_from;                   // the body as the action found it; see _remember_pose
    std::vector<engine::BonePose> _catch_pose_from;
    double _catch_pose_blend = 1;
    bool _catch_legs_fade = false;                                // else they were the gait's, and go on
    double _lock_fraction = 0;                                    // of the clip, when a followed prediction ended
    std::optional<uint64_t> _fly_ball_tick;                       // when a falling fly ball was last reported

    // --- player_catch_pose.cpp
    void _remember_pose();
    void _pose_action(double dt);
    void _reach_for_target(double fraction, double weight, double dt);
    void _get_down(double drop, const Vec3& target, double dt);
    Vec3 _catch_target_local{0.0f};
    double _down = 0, _sunk = 0;                                  // m down to a low ball: the glove, the hips alone
    double _stoop = 0;                                            // 0..1 of a low catch on the run
    Vec3 _led{0.0f};                                              // from the clip's glove to where it is wanted

    // --- player_throw.cpp
    double _advance_throw(double dt);                             // clip seconds passed
    double _throw_sample_time() const;
    double _throw_weight(double time) const;                      // against gait and stances
    double _throw_body_weight() const { return _throw_weight(_throw_sample_time()); }
    void _start_throw(const Vec3& target);
    void _throw_tick(double dt);
    void _pose_throw(double dt);
    void _turn_hips_over_feet(const engine::BonePose& wanted);
    void _emit_release();
    const BodyMotion* _throw_motion = nullptr;
    const MotionFacts* _throw_facts = nullptr;
    double _throw_yaw_from = 0, _throw_yaw_to = 0, _throw_body_offset = 0;
    std::vector<engine::BonePose> _pose_snapshot;

    // --- player_dive.cpp
    void _begin_dive();
    void _dive_tick(double from, double dt);
    double _dive_blend_in() const { return _dive_from_run && is_diving() ? 0.22 : 0.12; }
    Vec3 _root_velocity(const MotionFacts& facts, double from, double to, double turn, double dt) const;
    engine::Basis _head_in_body() const;
    Vec3 _head_follow_angles() const;
    const MotionFacts* _dive_facts = nullptr;
    double _dive_yaw = 0, _dive_offset = 0;
    Vec3 _dive_carry{0.0f};
    bool _dive_from_run = false, _dive_target_fixed = false;
    engine::Basis _dive_head{1.0f};

    // --- player_special.cpp
    void _pose_wall_reach();
    void _pose_barehand();
    void _pose_glove_toss();
    bool _stretches() const;
    void _end_base_stretch();
    void _pose_base_stretch(double dt);
    std::optional<Vec3> _stretch_anchor, _stretch_receive;
    double _stretch_weight = 0, _stretch_way = 0;                 // 0..1; rad
    float _stretch_drop = 0;                                      // m, of the hips
    Side _stretch_foot = Side::L;

    // --- player_arms.cpp
    void _make_arms();
    void _pose_arms(double dt);
    void _show_arm_sleeves(bool shown);
    void _show_arms();
    void _pose_catching_arms();
    int _refit_frames = 90;
};
