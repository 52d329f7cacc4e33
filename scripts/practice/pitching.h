// A pitcher who is a person: the fielder's body on the rubber, seen from his own eyes. From the aim through the windup,
// the release that he times himself and the catcher's return throw, one clock drives body, view and the ball in hand.
// Stepped by whoever hosts it: pitching practice, or the match. It says how the ball leaves the hand; what becomes of
// the pitch is told to it. The catcher is lent to it and posed here, so that he sets up for the aim.
//
// Course points lie in the plate plane: x across, y up, metres. Stamina 0 to 100.
#pragma once

#include <span>

#include "engine/audio/sound_player.h"
#include "engine/core/random.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/platform/play_memory.h"
#include "scripts/practice/pitch_release.h"
#include "scripts/practice/timing.h"
#include "scripts/referee/pitcher_state.h"

class Baseball;
class ImpactFeel;
class Player;
class PracticeCatcher;

class Pitching : public engine::Node3D, public PitchChoices {
public:
    // s of the clock, which begins with the windup.
    static constexpr double RELEASE = PitchPose::RELEASE;
    static constexpr double TAP_TIME = 0.42;            // a control let go earlier is no release
    static constexpr double EARLY_GATE = 0.42;          // s before RELEASE: earlier taps are refused
    static constexpr double EARLY_LAUNCH = 0.06, LATE_LAUNCH = 0.11, PERFECT = 0.033;  // s around RELEASE
    static constexpr double RETURN_START = 3.9;         // the return throw leaves the catcher

    Pitching();
    void setup(Player& walker, engine::Handle<ImpactFeel> feel = {});  // once, in the tree

    // --- hosts
    bool active = false, frozen = false;                // frozen: takes no input, and time stands still
    // Takes the rubber. keep_view: he walked there himself, and nothing may jump.
    void start(Baseball& ball, PracticeCatcher& catcher, bool keep_view = false);
    bool poses_catcher = true;                          // else his host does, with this:
    double return_time() const;                         // s since he began to throw the ball back; 0: he does not
    // Gives the body back where the pitch has carried it. Its own steps bring it from there into its stance: the host
    // takes or switches them on again.
    void stop();
    // One step. In the one in which the ball leaves the hand, how: from there it is the host's.
    std::optional<PitchRelease> advance(double dt);
    void received();                                    // the catcher has it: he throws it back

    // --- what he brings along; set by the host
    std::vector<int> available_kinds{0, 1, 2, 3};
    double stamina = 100;
    double control_scale = 1, arm = 1;                  // factors on his misses, on the pace
    const PitcherState* match_pitcher_state = nullptr;  // pressure and signature pitch, in a match
    std::optional<PitchForm> custom_form;
    engine::Random rng;

    // --- choices, with those that last; taken only while he stands ready
    int delivery_style = 0;                             // 0 overhand, 1 underhand
    void set_aim(const engine::DVec2& course);
    void select_kind(int pitch_kind);
    void select_effort(bool full_effort);
    void cycle_style();
    void set_available_pitch_types(std::span<const int> kinds);

    // --- the delivery
    enum class Phase : uint8_t { ready, windup, flight } phase = Phase::ready;  // flight: until he stands ready again
    double clock = 0;
    enum class BallAt : uint8_t { hand, away, mitt, catchers_hand, returning, glove };
    struct Delivery {                                   // begun anew with each windup
        int kind = 0, style = 0;
        bool full = false;
        double stamina = 100;
        engine::DVec2 aim{0.0};                         // as it was at the release: the sway of that instant included
        double timing = INFINITY;                       // s from RELEASE; infinite until he has let go
        double release_at = INFINITY, launch_clock = RELEASE;  // of the clock
        bool automatic = false;                         // he never let go
        bool returned = false;                          // the catcher got it, and throws it back
        BallAt ball = BallAt::hand;
        PitchRelease release;
    } delivery;
    bool in_release_window() const;                     // letting go now is accurate
    double input_hint = 0;                              // s for which "too early" is to be shown
    bool begin();                                       // true: a windup has begun. A second press is the release
    void release_button();
    void cancel();                                      // a windup is taken back, and he has the ball
    bool released() const { return phase == Phase::flight; }
    Timing release_timing() const;                      // none before he has let go

    // --- what the aim overlay shows
    engine::DVec2 effective_aim() const;                // with the sway of a tired arm
    double control_radius() const;                      // m
    const std::vector<engine::DVec3>& preview_trajectory();  // expected, to the plate; empty once the ball is away

    // --- view
    double look_yaw = 0, look_pitch = -0.05;            // rad, against the body
    bool fielders_eye = false;                          // in a match: looks all round, and follows his head calmly
    void look(const engine::Vec2& delta);               // pixels
    const engine::Vec3& head_sway() const { return _head_sway; }  // rad, of the view, beyond where he looks

private:
    using Vec3 = engine::Vec3;
    using DVec2 = engine::DVec2;

    // --- pitching.cpp
    bool _aims() const { return phase == Phase::ready; }
    bool _let_go() const { return std::isfinite(delivery.release_at); }
    double _launch_time() const;
    void _time_release();
    PitchRelease _launch();
    double _pace(int pitch_kind, bool full_effort, double left) const;  // m/s, without luck and timing
    PitchFormEffects _form() const;
    void _stand_ready();
    void _return_throw();
    void _give(BallAt where);
    void _remember_preview_origin();

    // --- pitching_view.cpp
    void _take_body(bool keep_view);
    template <class Move> void _move_walker(Move move);  // his body stays where it is
    void _pose(double dt);
    void _place_eye(double dt);
    void _pose_arms(double dt);
    void _pose_catcher(double dt);
    Vec3 _hand() const;                                 // world: where the ball is that he holds,
    Vec3 _pocket() const;                               // and the one that he has caught

    Player* _walker = nullptr;
    Baseball* _ball = nullptr;
    PracticeCatcher* _catcher = nullptr;
    engine::Handle<ImpactFeel> _feel;
    std::unique_ptr<PitchPose> _rig, _fp_rig;           // whole body, arms before the eye
    PoseTransition _fade;                               // of the body, wherever the delivery would make it jump
    engine::SoundPlayer3D *_whip = nullptr, *_pop = nullptr;

    double _sway_clock = 0;                             // s of aiming
    std::optional<engine::Basis> _still_head;           // at the start of the delivery
    Vec3 _head_sway{0.0f}, _eye{0.0f};                  // rad; the walker's frame
    DVec2 _crossing{0.0};                               // where the pitch will meet the mitt
    Vec3 _return_from{0.0f}, _return_to{0.0f};
    engine::DVec3 _preview_origin{0.0};
    std::vector<engine::DVec3> _preview;
    double _previewed_at = -INFINITY;                   // of the sway's clock
};
