// The body in which the human runs the bases, seen from its own eyes: it goes by stick and keys where he looks, brakes,
// slides and stands up, and tells at which instant a shoe or a hand meets a bag and leaves it. A match makes one and
// steps it; a drill lets it step itself. It never decides who is safe and writes nothing but itself.
//
// World frame: m, y up. The node never turns: the model in it does, by body_yaw + pi. Bases: 1 to 3, home is 4.
#pragma once

#include <array>
#include <optional>

#include "engine/audio/sound_player.h"
#include "engine/physics/character_body.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/characters/baked_motion.h"
#include "scripts/characters/base_contact.h"
#include "scripts/characters/home_slide.h"
#include "scripts/characters/locomotion.h"
#include "scripts/platform/feel_settings.h"
#include "scripts/players/gear_owner.h"
#include "scripts/profile/balance_rules.h"

// What a run takes from the human's player.
struct RunnerStats {
    RunnerStats() = default;
    RunnerStats(const ProfileStats& player, const FeelSettings& feel)
        : body_kind(player.body_kind), run(player.run), camera_bob(feel.runner_bob), haptics(feel.vibration) {}
    std::string body_kind = "normal";  // for character_shape
    std::optional<double> run_speed;   // m/s; else
    double run = 1;                    // of the common speed; from 3 on a rating out of 100
    std::optional<double> camera_bob;  // what is missing stays as it is
    std::optional<bool> haptics;
    int starting_base = 0;             // he stands on it
};

class BatterActor;

class FpRunner : public engine::CharacterBody, public GearOwner {
public:
    FpRunner();
    Play gear_play() const override { return Play::running; }
    void on_enter_tree() override;

    // --- a run
    static constexpr double BASE_MOVE_SPEED = 8.0;  // m/s, that every runner reaches
    void start(const engine::Vec3& at, double yaw = 0, const RunnerStats& stats = {});
    void begin_on_base(int base);
    void stop();
    void configure_stats(const RunnerStats& stats);
    void warmup();                          // has all body kinds ready
    // Goes on from another camera's view without a jump.
    void inherit_view(const engine::Transform& eye, double fov = 80);
    // After a step: he is still in that batter's swing, and so far (0..1) into the run.
    void follow_swing(const BatterActor& batter, double into_run);

    bool active = false;
    bool frozen = false;                    // the match is paused
    double clock = 0;                       // s since the start
    double top_speed = BASE_MOVE_SPEED;     // m/s, at which the arms swing most; never holds him below BASE_MOVE_SPEED
    double speed = 0;                       // m/s over the ground
    bool moving = false;
    double body_yaw = 0;                    // rad

    // --- input
    engine::Vec2 move_input{0.0f};          // stick: x right, y back, length up to 1, as he looks
    bool local_keys = true;                 // W A S D move him, too; off where the computer runs
    double look_yaw = 0, look_pitch = 0;    // rad
    void set_move(const engine::Vec2& stick);
    void release_input() { move_input = engine::Vec2(0.0f); }
    void drag_look(const engine::Vec2& pixels);
    void set_home_hand(const engine::Vec2& reach, bool held);  // see HomeSlide::set_input

    // Steps him, in pieces short enough for exact touches. dt up to 0.25 s.
    void advance(double dt);
    void physics_step(double dt) override { advance(dt); }
    void frame_step(double dt) override;

    // --- bases. Emitted within advance: the fields below then hold for that touch.
    engine::Signal<int> base_touched, base_left;
    double base_event_fraction = 0;         // of the present advance, 0..1
    int active_base = -1;                   // on which he stands
    int last_touched_base = 0;
    bool first_base_overrun_protected = false;  // came from home and has not turned to second yet

    std::vector<engine::Vec3> contact_points() const;             // what can touch a bag now; world
    std::array<engine::Vec3, 12> tag_points() const;              // joints where a tag can hit; world
    engine::Vec3 tag_point(const engine::Vec3& glove) const;      // the nearest of them

    // --- slides
    static constexpr double GET_UP = 1.35;  // s into one feet first
    bool sliding = false, home_sliding = false;  // home: head first
    bool slide_hold = false;                // stays down on the bag while it is held
    double slide_age = 0;                   // s; waits on the bag, and jumps to GET_UP from there
    double slide_start_speed = 0;           // m/s
    engine::Vec3 slide_direction{0, 0, -1};
    int slide_contact_base = -1;            // the first one touched in this slide
    double slide_contact_age = 0;           // s
    HomeSlide home_hands;
    bool start_slide();                     // false: too slow, or he slides already
    bool home_slide_available() const;

    // --- body and eye
    engine::Node3D* model = nullptr;
    engine::Skeleton* skeleton = nullptr;
    engine::AnimationPlayer* animation = nullptr;  // never runs
    PlayerBones bones;
    Locomotion locomotion;
    engine::Camera* camera = nullptr;
    double eye_height = 1.7;                // m
    double camera_bob = 1;                  // 0..1.5, also of the roll and the dip at a touch
    bool haptics = true, audio_enabled = true;
    double feedback_strength = 0;           // 0..1: a touch is being felt
    void update_camera(double dt);         // 0: jumps there
    // Off: a whole man for all cameras, where the human looks at him with other eyes. Every start puts it on.
    void set_first_person(bool enabled);

private:
    using Vec3 = engine::Vec3;

    // --- fp_runner.cpp
    bool _awake() const { return active && !frozen && !_away && skeleton; }
    Vec3 _wish() const;                     // world, length up to 1
    void _step(double dt);
    void _steer(const Vec3& wish, double dt);
    void _steer_slide();
    void _move(double dt);
    void _stand_on_ground();
    void _set_low(bool low);                // the capsule
    void _footstep();
    bool _away = false;                     // the window has lost the focus
    int _last_step = 0;
    engine::SoundPlayer *_steps = nullptr, *_bag_sound = nullptr;

    // --- fp_runner_body.cpp
    void _build();
    void _share_out_meshes();
    void _show_own_body(bool shown);
    std::vector<engine::MeshInstance*> _upper;              // hidden from his own eye
    std::vector<engine::MeshInstance*> _legs, _own_copies;  // what it sees of him
    std::string _body_kind;
    int _look_revision = 0;

    // --- fp_runner_pose.cpp
    void _face(const Vec3& way, double dt);
    void _pose_running(double dt);
    void _swing_arms(double dt);
    void _relax_hands(double dt);
    void _turn_head();
    void _pose_slide(double dt);
    void _end_slide();
    void _stay_on_bag(double recovery, double dt);
    std::unique_ptr<ActionMotion> _motion;
    PoseTransition _blend;
    struct Body {                           // what comes and goes smoothly in a run; begun anew with each
        double stride_rate = 0;             // strides a second
        double raised = 0;                  // m, on a bag
        double arm_phase = 0;               // -1..1
        double fist = 0.5;                  // 0..1: how far the fingers are closed
        double slide_clock = 0;             // s since the slide began; slide_age may wait or jump
    } _body;

    // --- fp_runner_bases.cpp
    void _watch_first_base(const Vec3& wish);
    void _touch_bases();
    bool _stops_at(int base) const { return sliding && !home_sliding && base < 4; }
    void _touch(int base, double fraction);
    void _feel_touch(int base);
    std::vector<base_contact::Marker> _soles, _soles_and_hands;
    std::vector<Vec3> _points_before;       // contact points at the last step
    std::array<bool, 5> _on_base{};
    std::array<double, 5> _felt_at{};       // s of the clock
    bool _first_base_next = false;          // the next touch of first protects him there
    bool _home_ignored = false;             // until he has left the plate
    double _step_start = 0, _step_span = 1; // of the present advance
    uint64_t _run = 0;  // counts starts and stops: a handler may end the run in the middle of a step

    // --- fp_runner_eye.cpp: the node's frame
    static constexpr float MOST_LEAN = 0.28f, BEFORE_HEAD = 0.12f;  // m, of the eye
    Vec3 _eye_point() const;
    double _head_roll() const;
    void _keep_in_band(Vec3& eye) const;
    bool _looks_back = false;               // over his shoulder: the body would be in the way
    double _standing_eye = 1.7, _standing_roll = 0;
    Vec3 _eye{0.0f};                        // smoothed, without the dip
    Vec3 _view_offset{0.0f};                // left of the view that was taken over,
    Vec3 _swing_offset{0.0f};               // and what it was
    double _swung_at = 0;                   // rad, where he looked then
    double _into_run = 1;                   // 0..1, out of a swing
    double _roll = 0, _nod = 0;             // rad; the second: down to his hands, in a slide home
};
