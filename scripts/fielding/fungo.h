// Fungo practice: a coach hits balls of seven kinds at the human's fielder, who catches them and throws to first
// against a runner. Owns coach, ball, first baseman and runner, judges every ball and every throw, and never touches
// the screen: who shows something listens to its signals. The stadium root makes one for the whole run; field drills
// feed the same one.
//
// World frame of the ballpark: m, home plate at the origin, y up, -z to centre field, first base on the +x side.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/audio/sound_player.h"
#include "engine/core/random.h"
#include "scripts/ball/baseball.h"
#include "scripts/characters/player.h"
#include "scripts/platform/play_memory.h"

class BatterRunner;
class FirstBaseman;
class FungoCoach;
class ImpactFeel;

class Fungo : public engine::Node3D {
public:
    static constexpr int64_t SEED = 20261028;
    static constexpr double CATCH_RADIUS = 0.5, BOBBLE_RADIUS = 0.95;  // m from the glove's pocket
    static constexpr double POWER_FILL = 0.55;                         // s from no power to all
    static constexpr double POWER_OK = 0.35, POWER_ZONE_FROM = 0.55, POWER_ZONE_TO = 0.95;
    static constexpr engine::Vec3 AT_FIRST{18.75f, 0, -19.75f};        // world: the first baseman's place
    static constexpr double AIM_CONE_YAW = 15 * engine::PI / 180, AIM_CONE_PITCH = 11 * engine::PI / 180;

    struct Type {
        std::string_view key;
        const char* label;  // shown when it is hit
        double weight;      // of the random choice
    };
    static const std::array<Type, 7> TYPES;
    static const Type* type(std::string_view key);  // nullptr: no such

    Fungo();
    void setup(Player& player);  // once, in the tree

    Player* fielder = nullptr;
    FungoCoach* coach = nullptr;
    Baseball* ball = nullptr;
    FirstBaseman* first_baseman = nullptr;
    BatterRunner* runner = nullptr;
    engine::Handle<ImpactFeel> impact_feel;  // the root's, if there is one
    engine::Random rng{SEED};                // all draws, in a fixed order

    // --- how it is played; drills and scripted runs change it
    // Kinds to hit first. "_g" and "_b" behind a name: to the glove's side, to the other.
    std::vector<std::string> scripted;
    double difficulty = 1;              // factor on the spread
    bool throws_enabled = true;         // a catch leads to a throw to first
    bool auto_throw = false;            // which starts by itself, unaimed
    bool manual_controls = false;       // the glove is judged where the player holds it
    void play_freely();                 // as in free roam, whoever played here before

    // --- the session
    enum class Phase { idle, wait, swing, live, transfer, throwing, relay, result };
    bool running = false;
    Phase phase = Phase::idle;
    double phase_time = 0;              // s left of a timed phase
    std::string current = "grounder";   // kind of the ball in play
    using Stats = FungoTally;
    Stats stats;
    ThrowTally stats_throw;

    void start();
    void stop();  // drops a ball in play without a judgement
    void toggle() { running ? stop() : start(); }
    void wait_for_fielder();  // the coach does not swing yet; asked anew in every tick
    void frame_step(double dt) override;

    engine::Signal<const char*> batted;                              // the kind's label
    engine::Signal<std::string, std::string> judged;                 // caught, bobble, body, dropped, missed; message
    engine::Signal<Stats> stats_changed;                             // right after it
    // out, safe, wild, back; message. Back: an out already, as the ball was caught in the air.
    engine::Signal<std::string, std::string> relayed;

    // --- the ball in play
    std::vector<engine::Vec3> samples;  // its forecast path from the bat, SAMPLE_RATE a second
    static constexpr double SAMPLE_RATE = 60, FLIGHT = 7;  // 1/s, s
    double live_time = 0;               // s since the bat
    double play_clock = 0;              // the same, while the play goes on
    bool ball_bounced = false, resolved = false;
    std::string outcome;
    std::optional<engine::Vec3> intercept;  // where it passes nearest to the glove
    double intercept_time = 0;          // s until then
    bool press_seen = false;            // a catch was tried; its kind and the intercept_time then
    CatchKind press_kind = CatchKind::none;
    double press_lead = 0;
    double nearest = INFINITY;          // m between ball and glove, at the closest
    CatchKind dive_soon = CatchKind::none;  // the dive that would get it
    double dive_eta = 0, dive_soon_turn = 0;  // s, rad
    bool dive_due() const { return dive_soon != CatchKind::none && dive_eta > 0.2 && dive_eta < 0.85; }

    bool ball_live() const { return phase == Phase::live && !resolved; }
    // From the catch to the end of the throw.
    bool throw_goes_on() const { return phase == Phase::transfer || phase == Phase::throwing || phase == Phase::relay; }
    // The rest of the path with the time from now of each point.
    struct Ahead {
        engine::Vec3 point;
        double time;
    };
    std::vector<Ahead> trajectory_from_now() const;
    CatchKind auto_kind() const;        // the catch that suits the ball now
    engine::Vec3 pocket_world() const;  // of the whole body's glove
    engine::Vec3 view_pocket_world(bool seat = true) const;  // of the glove that is seen

    // --- the throw
    bool charging = false, throw_requested = false;
    double charge_time = 0, hold_elapsed = 0;  // s
    double throw_power = -1;            // 0..1 at the release; below 0: not aimed
    std::optional<engine::Vec3> throw_aim;
    std::string throw_note;             // why a throw went astray
    double relay_time = 0, relay_eta = 0;  // s

    bool can_throw() const { return phase == Phase::transfer; }
    void request_throw();
    void begin_charge();
    void release_throw();
    void cancel_throw();                // that is being loaded: he keeps the ball
    double power() const;               // 0..1
    engine::Vec2 aim_offset() const;    // rad that the view points to the right of the first baseman, and above
    bool aim_on_target() const;
    engine::Vec3 aim_point() const;

    // The ball leaves the coach's bat there, or a hand. Only in the phase "swing".
    void launch(const engine::Vec3& from, bool batted_ball = true);

private:
    using Vec3 = engine::Vec3;

    // --- fungo.cpp
    void _enter(Phase next, double seconds = 0);
    void _wait(double seconds);
    bool _halts();
    void _update_stance();
    void _clear_hints();
    void _on_bounce(const Vec3& at, double speed, bool dirt);
    void _resolve(std::string_view how);
    std::string _praise() const;
    std::string _miss_hint() const;
    void _finish_result(double dt);
    bool _halted = false;
    engine::SoundPlayer3D *_crack = nullptr, *_pop = nullptr, *_thud = nullptr;
    std::shared_ptr<engine::Sound> _dirt_thud, _grass_thud;

    // --- fungo_plan.cpp
    std::string _choose_type();
    engine::DVec3 _plan(std::string_view type, const Vec3& contact);
    engine::DVec3 _plan_grounder(const engine::DVec3& contact, const engine::DVec3& aim);
    int _dive_side = 0;  // 1 the glove's, -1 the other, 0 either

    // --- fungo_judge.cpp
    std::span<const Vec3> _next_samples(size_t count) const;
    double _time_of(const Vec3& sample) const;  // s from now; one of samples
    const Vec3* _nearest_sample(size_t count, const std::vector<Vec3>& places) const;
    void _update_intercept();
    Vec3 _receive_point() const;
    void _update_view_intercept();
    std::optional<Vec3> _point_before_eye() const;
    void _update_dive_hint();
    void _judge();
    bool _judge_glove(const Vec3& from, const Vec3& to);
    bool _hits_body(const Vec3& from, const Vec3& to);
    void _judge_passing(const Vec3& at);
    double _armed_distance = INFINITY;  // m from the pocket when it came within reach
    std::optional<Vec3> _last_pocket;

    // --- fungo_throw.cpp
    void _transfer(double dt);
    void _start_throw();
    void _advance_charge(double dt);
    void _on_throw_released(const Vec3& hand, const Vec3& target);
    void _relay(double dt);
    void _end_play(const char* result, const std::string& message, double seconds);
};
