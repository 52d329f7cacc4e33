// The fielder that the human plays: a capsule that walks, an eye, a whole body that is posed anew in every frame, and
// the arms before the eye. The stadium root makes one and hands it to all modes: they tell him what to do, and read
// what comes of it. He never decides whether a ball was caught and never moves it: those who do read the glove here,
// and tell him that he has it.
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

// How a throw is made. Rate: so many seconds of its clip pass in one.
struct ThrowStyle {
    static constexpr double RATE = 1.3;
    bool turns = true;   // to the target by himself, on the clip's legs; else the player turns and walks
    bool held = false;   // waits, cocked, for release_throw
    double rate = RATE;
    double release_in = 0;  // s, if not 0: the arm goes back so fast that the ball leaves his hand then
};

class Player : public engine::CharacterBody, public FpArmsOwner {
public:
    Player();
    void on_enter_tree() override;  // makes eye, body and arms
    void finish_loading();          // he does nothing before
    void begin_anew();              // nothing of what he did is left in him
    void refresh_motion_settings();

    engine::Camera* camera() const { return _camera; }
    FpArms* fp_arms() const { return _arms; }
    engine::Node3D* avatar() const { return _avatar; }
    engine::AnimationPlayer* avatar_animation() const { return _animation; }
    const PlayerBones& bones() const { return _bones; }

    void physics_step(double dt) override;
    void frame_step(double dt) override;  // after it
    // His owner calls both steps, not the tree.
    void step_from_outside(bool on);
    // Else actions run on frame time, the gait follows the stick and the eye is the owner's.
    bool stepped_by_physics() const { return physics_steps() || _stepped_from_outside; }
    bool paused() const { return _paused; }
    void set_paused(bool on) { _paused = on; }  // input is frozen, the body coasts to a stop
    bool loading() const { return _loading; }

    // --- walking and looking
    static constexpr double GRAVITY = 20, WALK_SPEED = 6.0;       // m/s², m/s at full stick
    static constexpr double MIN_PITCH = -1.29, MAX_PITCH = 1.32;  // rad
    static constexpr double SPRINT_SCALE_SIDE = 0.8, SPRINT_SCALE_BACK = 0.66;
    void steer(const engine::Vec2& stick) { _stick = stick; }  // x right, y back, length up to 1
    void guide(const engine::Vec2& stick) { _guide = stick; }  // steers while the player does not
    engine::Vec2 own_input() const;                            // stick and keys
    void clear_input() { _stick = engine::Vec2(0.0f); }
    void look(const engine::Vec2& delta);  // pixels of drag, already scaled; x right, y down
    void set_pitch(double pitch) { _pitch = pitch; }
    bool has_looked() const { return _eye.looked; }  // the player has turned his view, in this frame
    double yaw() const { return engine::yaw_of(-transform().basis[2].x, -transform().basis[2].z); }
    // Feet to the place, eyes to the target, both world. Ends what he was catching, not a throw.
    void set_view(const engine::Vec3& place, const engine::Vec3& target);
    void reset_first_person_pose();  // the view jumped: nothing may glide from the old place
    void face_ahead();               // the visible body stands as the node does
    // Somebody else has posed body and eye: his own steps lead them from there, within so many seconds.
    void ease_from_pose(double seconds);

    // --- what of the body is seen
    struct Meshes {
        std::vector<engine::MeshInstance*> upper;  // only their shadows, unless he is looked at from outside
        std::vector<engine::MeshInstance*> lower;
        std::vector<engine::MeshInstance*> torso;  // copies without head and arms, for his own eye
    };
    const Meshes& meshes() const { return _meshes; }
    bool inspecting() const { return _inspecting; }  // the view from outside
    void set_inspection(bool enabled);
    // After changing him. The share of its triangles that the glove before his eye keeps; meshes that are others now.
    int lighten_avatar(double glove);
    void set_equipment_role(std::string_view role);  // the glove that goes with the position
    // While the body stands in for the pitcher and its frame step rests: hides what would stand before the eye.
    void set_pitch_view_culling(bool enabled, double look_pitch = 0, double look_yaw = 0);
    // Bob of the running eye, body frame.
    engine::Vec3 running_camera_offset(double speed, double phase, double full_speed = 6.6) const;
    static constexpr double GROUND_VIEW_SHIFT = 0.21;  // of the near plane's height, while a low ball comes
    double camera_bob() const { return _settings.bob; }
    void update_camera(double dt);  // 0: at once

    // --- between the plays
    enum class Stance { upright, ready, under_fly };
    void stand(Stance stance) { _stance.now = stance; }
    void split_step();
    void new_play();  // no ball, no toss and no bare hand is left of the last one

    // --- the ball that comes
    void set_receive_hint(std::optional<engine::Vec3> in_body_frame);
    void lead_glove(std::optional<engine::Vec3> world) { _glove_to = world; }  // where it should meet the ball
    const std::optional<engine::Vec3>& predicted_landing_point() const { return _landing; }
    void set_predicted_landing_point(const engine::Vec3& world) { _landing = world; }
    void clear_ball_prediction() { _landing.reset(), _coming.reset(); }
    void set_ball_flight(const engine::Vec3& position, const engine::Vec3& ball_velocity, double ball_gravity = 20,
                         double ground_height = 0);

    // --- catching
    static constexpr double CATCH_HOLD_MAX = 6.0;  // s; a catch that follows the ball has no limit
    static constexpr double LANDING = 0.55;        // s from a jump's touchdown to its end
    static constexpr double JUMP_WINDUP = 0.12, JUMP_SPEED = 5.0, JUMP_FLIGHT_TIME = 0.5;  // s, m/s, s
    void play_catch(CatchKind kind, std::optional<engine::Vec3> ball = {});
    void hold_catch(CatchKind kind, bool from_friend = false);
    void release_catch();
    void end_catch();
    bool begin_barehand();
    bool can_receive() const;            // the glove is where it can take a ball
    double catch_assist_radius() const;  // m
    engine::Vec3 manual_receive_reference() const override;
    engine::Vec3 glove_pocket_world() const;  // of the glove that is to be seen: judges of a catch read it
    bool near_outfield_wall() const;
    void set_base_stretch(std::optional<engine::Vec3> base, std::optional<engine::Vec3> receive = {});
    void clear_base_stretch();

    bool start_dive(CatchKind kind, double turn);
    void set_dive_target(const engine::Vec3& world);
    bool is_diving() const override { return _catch.dives(); }
    bool dive_busy() const { return is_diving() && _catch.duration - _catch.time > 0.7; }
    // Where the glove of the running dive meets a ball, and a low one; world.
    std::array<engine::Vec3, 2> dive_reach() const { return {_dive.reach, _dive.reach_low}; }

    // --- with the ball
    void take_ball(bool bare = false);  // he has it
    void lose_ball() { _held.ball = _held.bare = false; }
    void keep_ball() { _held.ball = true; }  // he has had it all along
    bool holds_ball() const { return _held.ball; }
    double held_for() const { return _held.time; }  // s
    bool holds_barehanded() const { return _held.bare; }
    bool bare_handed() const { return _held.bare || _catch.bare; }  // has it in the bare hand, or tries to get it
    void reach_for_runner(std::optional<engine::Vec3> place);       // with the ball in the glove; world
    void reach_home(const engine::Vec2& aim, bool held);            // the same, led by the player
    bool tags() const { return _tag.held; }

    struct Throw {                     // begun anew with each; times are the clip's own
        enum class Kind { none, standing, running, toss } kind = Kind::none;
        ThrowStyle style;
        double time = 0, length = 0, release = 0;  // s
        bool released = false, release_pending = false;  // the second: at the end of this frame
        engine::Vec3 target{0.0f};           // world; may change until the release

        const BodyMotion* motion = nullptr;
        const MotionFacts* facts = nullptr;
        double rate = ThrowStyle::RATE;      // at present
        double pace = 1;                     // of it: slows down to wait, and gathers speed again
        double yaw_from = 0, yaw_to = 0, body_offset = 0;
        std::vector<engine::BonePose> from;  // the body as the throw found it
        ThrowFootwork footwork;              // where the player walks

        explicit operator bool() const { return kind != Kind::none; }
        bool tosses() const { return kind == Kind::toss; }
        bool over() const { return time >= length && !release_pending; }
        double sample_time() const { return release_pending ? release : std::min(time, length); }
        double weight(double at) const {     // against gait and stances
            return engine::smoothstep(0, 0.2, at) * (1 - engine::smoothstep(length - 0.3, length, at));
        }
    };
    const Throw& throwing() const { return _throw; }
    engine::Signal<engine::Vec3, engine::Vec3> throw_released;  // from the hand, to the target; world
    bool play_throw(const engine::Vec3& target, const ThrowStyle& style = {});
    bool play_glove_toss(const engine::Vec3& target);  // held until release_throw
    void release_throw(std::optional<engine::Vec3> target = {});
    void cancel_throw();        // unless the ball has left his hand
    void end_throw() { _throw = {}; }
    void walk_out_of_throw();   // one that turned him: he has his own legs again
    engine::Vec3 throw_ball_seat(const engine::Vec3& glove_seat) const;  // world: where the held ball sits
    engine::Vec3 throw_hand_world() const;

    double ground_speed() const override { return glm::length(engine::Vec2(velocity.x, velocity.z)); }
    double gait_phase() const override { return _gait.phase; }
    bool tracks_receive_hints() const override { return true; }

private:
    using Vec3 = engine::Vec3;

    // --- player.cpp
    void _set_yaw(double yaw) { set_basis(engine::turn_y(yaw)); }
    engine::Vec2 _input_axis() const;
    void _drive_gait(double dt);
    engine::Vec2 _stick{0.0f}, _guide{0.0f};
    bool _paused = false, _loading = true, _stepped_from_outside = false;
    struct {
        double move_scale = 0.88, bob = 1;
        bool ground_view = true;
    } _settings;
    Locomotion _gait;
    double _yaw_rate = 0, _last_yaw = 0;  // rad/s, rad
    PoseTransition _taken_over;

    // --- player_avatar.cpp
    void _load_avatar();
    void _find_clips();
    int _lighten();
    void _cut_torso(engine::MeshInstance& source);
    bool _torso_allowed(const engine::MeshInstance& copy) const;
    void _show_lower(bool shown);
    void _show_torso(bool shown);
    void _update_visibility();
    engine::Camera* _camera = nullptr;
    engine::Node3D* _avatar = nullptr;
    engine::AnimationPlayer* _animation = nullptr;
    engine::BoneAttachment* _head = nullptr;
    PlayerBones _bones;
    HandFrames _hand_frames;
    std::vector<bool> _lower_bones;                  // of the skeleton: pelvis and legs
    std::map<CatchKind, BodyMotion> _catch_motions;  // the avatar's clips
    BodyMotion _standing_throw, _running_throw;
    Meshes _meshes;
    bool _inspecting = false;
    double _glove_detail = 0.5;
    bool _lower_hidden = false, _body_turned = false, _looks_down = false, _low_view = false, _bent_over = false,
         _bent_for_ball = false;
    bool _pitch_view_culling = false, _pitch_view_body_hidden = false;

    // --- player_eye.cpp
    void _keep_eye_inside_fence(Vec3& eye) const;
    void _turn_eye();
    void _update_ground_view(double dt);
    struct {
        std::optional<Vec3> steady;  // smoothed, body frame
        Vec3 follows{0.0f};          // what the head adds in a dive; pitch, yaw, roll
        double ground = 0;           // 0..1: the picture shows more of the ground
        bool looked = false;
    } _eye;

    // --- player_stance.cpp: the skeleton's frame
    struct Foot {
        engine::Transform place;
        Vec3 hip, thigh;  // the joint, and from there to the knee
    };
    using Feet = Sided<Foot>;
    const Vec3& _at(int bone) const { return _skeleton->global_pose(bone).origin; }
    void _bend(int bone, const Vec3& axis, double angle);
    Feet _feet() const;
    void _plant(const Feet& feet);  // after the hips have moved
    // Last, whatever the layers have made of it: no sole and no elbow in the ground, no limb faster than one is.
    void _keep_above_ground();
    void _slow_limbs(double dt);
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
    Sided<LimbPace> _arm_pace, _leg_pace;
    struct {
        Stance now = Stance::ready;
        double ready = 0, camp = 0, carry = 0;  // weights of the layers, 0..1
        double split = -1;                      // s into a split step; below 0: none
        double swing = 0;                       // of the gait, -1..1
    } _stance;

    // --- player_catch.cpp
    void _start_catch(CatchKind kind, std::optional<Vec3> ball, double turn);  // rad, of a dive
    double _hold_point() const { return catch_facts(_catch.kind).contact * _catch.duration; }
    double _clip_fraction() const;
    double _catch_remaining() const;  // s
    // Under the end of a catch the body already gets back into its stance, and need not stand up in between.
    bool _acting() const { return _catch && _catch_remaining() > STANCE_RETURN; }
    static constexpr double STANCE_RETURN = 0.35;  // s
    bool _low_backhand() const;
    bool _reaches_low() const { return _catch.kind == CatchKind::low || _low_backhand(); }
    double _flight_time() const;
    void _follow_prediction();
    void _advance_catch(double dt);
    bool _launch_jump(double dt);                   // before the body moves; true when it takes off
    static double jump_clip_lift(double fraction);  // m, that the clip itself rises
    void _end_jump_or_catch();                      // after it
    void _advance_catch_on_frame_time(double dt);
    void _update_adaptive_catch(double dt);
    CatchKind _wanted_receive_pose() const;
    void _fade_catch_pose();
    std::optional<Vec3> _landing, _glove_to;  // world
    std::optional<Vec3> _coming;              // where the ball is when an arm that starts now gets there, world
    std::optional<Vec3> _glove_before_eye() const;
    std::optional<uint64_t> _fly_ball_tick;   // when a falling fly ball was last reported

    // --- player_catch_pose.cpp
    void _remember_pose();
    void _pose_catch(double dt);
    void _reach_for_target(double fraction, double weight, double dt);
    void _get_down(double drop, const Vec3& target, double dt);
    struct Reach {                           // how a catch lies on the body; begun anew with it
        const BodyMotion* motion = nullptr;
        std::vector<engine::BonePose> from;  // the body as the catch found it; see _remember_pose
        double legs = 1;                     // weight of the clip's legs against the gait's
        double weight = 0;                   // 0..1, of the glove's way to the ball
        std::optional<Vec3> target;          // world
        bool predicted = false, given = false, locked = false;  // the target: foretold, a dive's; left alone now
        double lock_fraction = 0;            // of the clip, when a prediction ended
        bool followed = false;               // the ball, at first: gets up from there, let go or not
        Vec3 local{0.0f};                    // the target
        Vec3 led{0.0f};                      // from the clip's glove to where it is wanted
        double down = 0, sunk = 0;           // m down to a low ball: the glove, the hips alone
        double stoop = 0;                    // 0..1 of a low catch on the run
        std::vector<engine::BonePose> fades_from;  // another kind has taken over
        double fade = 1;
        bool legs_fade = false;              // else they were the gait's, and go on
    } _reach;

    // --- player_dive.cpp
    void _begin_dive(double turn);
    void _dive_tick(double from, double dt);
    double _dive_blend_in() const { return _dive.from_run ? 0.22 : 0.12; }
    Vec3 _root_velocity(const MotionFacts& facts, double from, double to, double turn, double dt) const;
    engine::Basis _head_in_body() const;
    Vec3 _head_follow_angles() const;
    struct Dive {                     // begun anew with each, and over with it
        const MotionFacts* facts = nullptr;
        double yaw = 0, offset = 0;   // rad
        double look_yaw = 0;          // rad, of the view against the diving body
        Vec3 carry{0.0f};             // m/s that he ran
        bool from_run = false;
        engine::Basis head{1.0f};     // as it began
        Vec3 reach{0.0f}, reach_low{0.0f};
    } _dive;

    // --- player_throw.cpp
    void _begin_throw(Throw next, const Vec3& target);
    double _advance_throw(double dt);                // where the clip was before, s
    void _turn_to_target(double before, double dt);  // the same
    void _throw_tick(double dt);
    void _pose_throw(double dt);
    void _turn_hips_over_feet(const engine::BonePose& wanted);
    void _emit_release();
    Throw _throw;

    // --- player_special.cpp
    void _pose_wall_reach();
    void _pose_barehand();
    void _pose_glove_toss();
    bool _stretches() const;
    void _end_base_stretch();
    void _pose_base_stretch(double dt);
    struct {
        bool ball = false, bare = false;
        double time = 0;      // s since he took one
        Vec3 taken_at{0.0f};  // by the bare hand, world
    } _held;
    struct {
        std::optional<Vec3> anchor, receive;
        double weight = 0, way = 0;    // 0..1; rad
        float drop = 0;                // m, of the hips
        Side foot = Side::L;
    } _stretch;
    HomeTag _tag;

    // --- player_arms.cpp
    void _make_arms();
    void _pose_arms(double dt);
    void _show_arm_sleeves(bool shown);
    void _show_arms();
    void _pose_catching_arms();
    FpArms* _arms = nullptr;
    int _refit_frames = 90;
};
