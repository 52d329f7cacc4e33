// Works out in every tick where the human's fielder should run and when his catch must begin so that the glove meets
// the ball, and takes him back to his place afterwards. As an assist it holds the player's own presses back for the
// right moment and offers its way of running; as an autopilot it plays alone. Reads the forecast of fungo practice,
// never the future; the stadium root keeps one assist, scripted runs add an autopilot.
#pragma once

#include <optional>
#include <string>

#include "engine/core/random.h"
#include "scripts/fielding/fungo.h"

class FielderAi : public engine::Node {
public:
    FielderAi();
    void setup(Player& fielder, Fungo& session);
    void on_enter_tree() override;

    Player* walker = nullptr;
    Fungo* fungo = nullptr;
    bool enabled = true;
    bool assist = false;      // else the autopilot
    bool move_assist = true;  // as an assist: also runs, while the player leaves stick and keys alone
    double skill = 1;         // of the autopilot, 0..1
    double timing_error = 0;  // s, of the autopilot for the coming ball
    bool pressed = false;     // something was started for this ball

    CatchKind queued_kind = CatchKind::none;  // the player's press that waits
    bool queued_explicit = false, queued_hold = false;  // he chose that kind himself; he keeps the button down
    CatchKind dive_kind = CatchKind::none;    // his dive that waits
    double dive_aim = 0, dive_time = 0;  // rad; s of the request, on the ticks' clock

    double last_arrive = INFINITY;  // s, of the last point that could be reached
    CatchKind last_kind = CatchKind::plain;
    engine::Vec3 home_look{0, 1.4f, 0};
    // Where he waits for the next ball, world: where he was put, or has walked himself since the last one. Whoever puts
    // him elsewhere resets it.
    std::optional<engine::Vec3> place;

    // --- the player's buttons
    void request(CatchKind kind, bool hold, bool chosen);
    void request_dive(CatchKind kind, double turn);
    void release();
    void physics_step(double dt) override;

    // s to run so far in a direction of the body's frame, from a speed on.
    static double run_time(double distance, double speed, const engine::Vec2& direction);

private:
    using Vec2 = engine::Vec2;
    using Vec3 = engine::Vec3;
    struct Pick {
        Vec3 spot;           // for the feet, world
        double arrive;       // s
        CatchKind kind;
    };
    std::optional<Pick> _pick(const std::vector<Fungo::Ahead>& path) const;
    std::optional<Pick> _reachable(const Fungo::Ahead& at, double needed_before) const;
    bool _caught_after_bounce(const Pick& pick, const std::vector<Fungo::Ahead>& path) const;
    void _plan(double dt);
    bool _without_pick(const std::vector<Fungo::Ahead>& path, double dt);
    std::optional<Vec3> _chase_goal(const std::vector<Fungo::Ahead>& path) const;
    void _run_to(const Vec3& spot, double from);
    void _keep_place();
    void _return(double dt);
    bool _press(CatchKind kind);
    bool _press_hinted_dive();
    void _serve_player();
    void _steer(const Vec2& stick);
    void _look_at(const Vec3& point, double rate, double dt);
    void _watch_ball(double dt) { _look_at(fungo->ball->world_position(), 10, dt); }
    double _elevation(const Vec3& point) const;  // rad, from the eye, as far as he can look
    void _nod_for_player(double dt);
    Vec2 _local_way(const Vec3& to) const;  // level, body frame, m

    engine::Random _random{4242};
    double _clock = 0;
    double _return_time = 0;                      // s that he has been on his way back
    bool _walks = false, _chooses_place = false;  // the player moves him; and does so between two balls
    std::optional<double> _players_pitch;  // rad, to which the view returns after the assist took it down to a ball
};
