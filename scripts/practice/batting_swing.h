// One swing or bunt: when the bat gets where, whether it meets the ball between two steps, and how the ball leaves it.
// Owned by the batting node, which steps it, poses the batter by it and hands it the bat of the posed body. Knows no
// body, scene or screen.
//
// A timed swing is a human's: begun within its window it is played faster or slower, so that the bat meets the ball. A
// plain one runs at its own pace and lets the collision decide. World frame, metres, seconds; clip times are those of
// the swing as it was recorded.
#pragma once

#include <optional>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/batting_physics.h"
#include "scripts/practice/timing.h"

class BattingSwing {
public:
    static constexpr double LOAD = 0.44;        // clip time of the loaded stance,
    static constexpr double CONTACT = 0.66;     // at which the bat meets the ball,
    static constexpr double END = 2.53;         // and of the last pose
    static constexpr double RATE = 1.65;        // clip seconds a second
    static constexpr double PLANE = -0.3;       // z at which ball and bat meet
    static constexpr engine::DVec3 WAITING_HANDS{0, 0.12, -0.1};  // m from where they were recorded
    static constexpr double LONGEST_STEP = 1.0 / 240;  // while a swing meets a pitch: a bat turns far in less

    // --- who bats, and how; in force when a swing begins
    struct Batter {
        bool right = true, short_grip = false;
        bool timed = true;
        int difficulty = 1;             // 0 easy to 2 hard
        double strength = 0.65;         // 0 contact to 1 power
        double contact = 1, power = 1;  // ratings, 1 average
        double effort = 1;              // of a plain swing's speed, 1 the usual
    } batter;
    engine::DVec3 nominal_contact{0.0};  // where the bat's sweet spot is at CONTACT when the hands reach for nothing

    // --- the swing under way
    bool swung = false, bunt_active = false;
    double swing_age = 0, swing_at = 0;       // s since it began; the pitch's clock then
    double swing_rate = RATE, swing_plane = PLANE;
    double timing_error = 0;                  // s, negative early
    double swing_window = 0.067;              // s
    engine::DVec3 timing_zone{0.0};           // where the pitch crosses PLANE
    bool timing_reach = false;                // in time, and the ball within reach
    engine::DVec2 locked_aim{0, 0.95};        // x and height to which the bat is carried
    engine::DVec2 bunt_aim{0, 0.9};
    double sample_time = 0;                   // clip time of the present pose

    // As he is told: accurate where the ball has the barrel's full speed.
    Timing timing() const;

    double nominal_rate() const;
    void reset();  // before each pitch
    // `arrival` is the pitch's clock when the ball reaches PLANE, there at `predicted`. No ball: it is not in flight
    // yet.
    void swing(double clock, const engine::DVec2& aim, const BallState* ball, double arrival,
               const engine::DVec3& predicted);
    void bunt(double clock);

    // --- each step, in this order: the time, the aim, then the pose
    void advance(double dt) { swing_age += swung ? dt : 0; }
    void follow(const engine::DVec2& aim, double dt);  // a plain swing can still be led
    void follow_bunt(const BallState& ball, double dt);
    double pose_time(double clock);  // sets sample_time
    // How far the hands reach from the recorded swing. `aim` counts before the swing; waggle: of the waiting hands.
    engine::DVec3 hand_offset(const engine::DVec2& aim, const engine::DVec3& waggle = engine::DVec3(0.0)) const;
    // For the batter's body.
    double drop_scale() const { return bunt_active ? 0.45 : 1; }
    double barrel_speed() const;  // at the ball, of a usual swing's

    // --- the ball
    struct Bat {
        engine::DVec3 knob, tip;
    };
    // Both as they were before and are after the step.
    std::optional<BatContact> meet(const engine::DVec3& ball_before, const engine::DVec3& ball_after,
                                   const Bat& bat_before, const Bat& bat_after, double dt) const;
    engine::DVec3 launch(const BatContact& contact, const engine::DVec3& incoming) const;  // m/s

private:
    void _time(const BallState& ball);
    void _judge(const engine::DVec3& zone);
    double _hardness() const;  // 0..1: of a swing beyond the balanced one
    double _moment() const;    // s either side of the right instant

    double _head_start = 0;  // clip s that a swing gains on its way: so late that even the fastest one would miss
    double _from_time = 0;             // clip time at which the swing began
    engine::DVec2 _from_aim{0, 0.95};  // and what the hands reached for then
};
