#include "scripts/practice/batting_swing.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "scripts/ball/pitch_physics.h"

using namespace engine;

namespace {

constexpr double SWEET_SPOT = 0.74;
constexpr double SLOWEST = 1.02, FASTEST = 3.65;  // clip seconds a second of a retimed swing
constexpr double FOLLOW_THROUGH = 1.25;           // the same after the ball
constexpr double AIM_SPEED = 3.8, BUNT_AIM_SPEED = 0.55 * AIM_SPEED;  // m/s
constexpr double BUNT_SQUARE = 0.26;              // s
constexpr double FASTEST_BALL = 55;               // m/s
constexpr double BALANCED = 0.65;                 // strength
constexpr double STRIDES = 1.2, PLANTED = 1.68;   // s of the pitch's clock: about its release

// All that batting_physics::reachable() grants.
DVec2 within_reach(const DVec3& point) { return {clamp(point.x, -0.34, 0.34), clamp(point.y, 0.43, 1.32)}; }

DVec2 toward(const DVec2& from, const DVec2& to, double step) {
    const double way = glm::distance(from, to);
    return way <= step ? to : from + (to - from) * (step / way);
}

}  // namespace

double BattingSwing::nominal_rate() const { return RATE * (batter.short_grip ? 1.065 : 1); }

void BattingSwing::reset() {
    swung = bunt_active = timing_reach = false;
    swing_age = timing_error = _head_start = 0;
    swing_rate = nominal_rate();
    swing_plane = PLANE;
}

void BattingSwing::swing(double clock, const DVec2& aim, const BallState* ball, double arrival,
                         const DVec3& predicted) {
    reset();
    swung = true;
    swing_at = clock;
    _from_time = sample_time;
    locked_aim = _from_aim = aim;
    timing_error = clock + (CONTACT - LOAD) / swing_rate - arrival;
    if (!batter.timed) return;
    if (!ball) {
        locked_aim = {0, 0.91};
    } else if (ball->p.z >= PLANE) {
        _judge(predicted);
        locked_aim = within_reach(predicted);
    } else {
        _time(*ball);
    }
}

void BattingSwing::_judge(const DVec3& zone) {
    const double rating = clamp(batter.contact, 0.8, 1.4) * (batter.short_grip ? 1.06 : 1);
    timing_zone = zone;
    swing_window = batting_physics::timing_window(batter.difficulty, zone, rating) *
                   batting_physics::effort_window(batter.strength);
}

// A late swing meets the ball nearer the plate, an early one farther out.
void BattingSwing::_time(const BallState& ball) {
    const PitchCrossing at_plane = pitch_physics::crossing_state(ball, PLANE);
    _judge(at_plane.point);
    timing_error = (CONTACT - LOAD) / nominal_rate() - at_plane.time;
    timing_reach = batting_physics::reachable(timing_zone) && std::abs(timing_error) <= std::max(swing_window, 0.001);
    swing_plane = PLANE + clamp(timing_error * 2.2, -0.16, 0.14);
    const PitchCrossing meeting = pitch_physics::crossing_state(ball, swing_plane);
    locked_aim = within_reach(meeting.point) + DVec2(0, 0.03);
    if (!timing_reach) return;
    swing_rate = clamp((CONTACT - LOAD) / std::max(meeting.time, 0.001), SLOWEST, FASTEST);
    _head_start = CONTACT - LOAD - swing_rate * meeting.time;
}

void BattingSwing::bunt(double clock) {
    reset();
    swung = bunt_active = true;
    swing_at = clock;
    _from_time = sample_time;
    locked_aim = bunt_aim = _from_aim = {0, 0.9};
}

void BattingSwing::follow(const DVec2& aim, double dt) {
    if (swung && !bunt_active && !batter.timed) locked_aim = toward(locked_aim, aim, AIM_SPEED * dt);
}

void BattingSwing::follow_bunt(const BallState& ball, double dt) {
    if (!bunt_active || ball.p.z >= PLANE) return;
    bunt_aim = toward(bunt_aim, within_reach(pitch_physics::crossing_state(ball, PLANE).point), BUNT_AIM_SPEED * dt);
    locked_aim = bunt_aim;
}

double BattingSwing::pose_time(double clock) {
    double time = LOAD * smoothstep(STRIDES, PLANTED, clock);
    if (swung) {
        const double rate = batter.timed ? swing_rate : RATE, to_contact = (CONTACT - LOAD - _head_start) / rate;  // s
        const double quick = batter.timed ? to_contact + 0.1 : 0.24;  // s before the follow-through
        time = bunt_active
                   ? LOAD + (CONTACT - LOAD) * smoothstep(0, BUNT_SQUARE, swing_age)
                   : LOAD + std::min(swing_age, quick) * rate + std::max(0.0, swing_age - quick) * FOLLOW_THROUGH;
        time += _head_start * smoothstep(0, 0.8 * to_contact, swing_age);
        // Out of a half loaded stance he catches up instead of jumping.
        time -= (LOAD - std::min(_from_time, LOAD)) * (1 - smoothstep(0, 0.12, swing_age));
    }
    return sample_time = std::min(time, END);
}

DVec3 BattingSwing::hand_offset(const DVec2& aim, const DVec3& waggle) const {
    const double w = smoothstep(0.35, 0.6, sample_time) * (1 - smoothstep(0.82, 1.12, sample_time));
    DVec3 target(aim, PLANE);
    // The loaded hands are on their way already: from there on to the ball.
    if (swung)
        target = lerp(DVec3(_from_aim, PLANE), DVec3(locked_aim, swing_plane), smoothstep(LOAD, 0.6, sample_time));
    const double waiting = 1 - smoothstep(0.1, 0.45, sample_time) + smoothstep(1.9, END, sample_time);
    return (target - nominal_contact) * w + WAITING_HANDS * waiting + waggle;
}

double BattingSwing::_hardness() const {
    return clamp((batter.strength - BALANCED) / (1 - BALANCED), 0.0, 1.0);
}

double BattingSwing::_moment() const {
    constexpr double SOFT = 0.018, MIDDLING = 0.016, HARD = 0.006;
    const double soft = 1 - clamp(batter.strength / BALANCED, 0.0, 1.0);
    return lerp(lerp(MIDDLING, SOFT, soft), HARD, _hardness());
}

Timing BattingSwing::timing() const {
    if (std::abs(timing_error) <= _moment()) return Timing::accurate;
    return timing_error < 0 ? Timing::early : Timing::late;
}

// A person's barrel is at its full speed for one moment of his swing, and fastest for a ball down the middle; a hurried
// one is no faster. Who swings hard has a faster one for a shorter moment, reaches worse, and drags it behind his hands
// when he is off.
double BattingSwing::barrel_speed() const {
    constexpr double MIDDLE = 2.4, EDGE = 1.55, HARD_MIDDLE = 3.4, HARD_EDGE = 0.5;  // of a computer's
    constexpr double GROOVE = 0.1;   // of the way to the edge: as fast as in the middle
    constexpr double FADES = 0.002;  // s after the moment
    constexpr double DRAGS = 0.3;
    // On easy slow fielders let more balls fall, so his middle is smaller. On hard he is judged so strictly that a ball
    // is worth less which he met as well: his barrel makes up for it.
    struct Level {
        double reaches;              // of the way to the edge: as slow as there
        double makes_up;
    };
    constexpr std::array<Level, 3> LEVELS = {{{0.15, 1}, {0.35, 1}, {0.35, 1.1}}};
    if (!swung || bunt_active) return 1;
    if (!batter.timed) return batter.effort;
    if (!timing_reach) return 1;
    const Level& level = LEVELS[size_t(clamp(batter.difficulty, 0, 2))];
    const double edge = std::min(1.0, batting_physics::edge_of(timing_zone));
    const double balanced = lerp(MIDDLE, EDGE, smoothstep(GROOVE, level.reaches, edge));
    const double off = clamp((std::abs(timing_error) - _moment()) / FADES, 0.0, 1.0);
    const double met = lerp(balanced, lerp(HARD_MIDDLE, HARD_EDGE, edge), _hardness()) * level.makes_up;
    return met * RATE / swing_rate * (1 - off) - DRAGS * _hardness() * off;
}

std::optional<BatContact> BattingSwing::meet(const DVec3& ball_before, const DVec3& ball_after, const Bat& bat_before,
                                             const Bat& bat_after, double dt) const {
    if (!swung || sample_time < 0.48 || sample_time > 0.9) return std::nullopt;
    if (batter.timed && !bunt_active && !timing_reach) return std::nullopt;  // not with a barrel behind his back
    return batting_physics::sweep(ball_before, ball_after, bat_before.knob, bat_before.tip, bat_after.knob,
                                  bat_after.tip, dt);
}

DVec3 BattingSwing::launch(const BatContact& contact, const DVec3& incoming) const {
    DVec3 velocity;
    if (bunt_active) {
        const DVec3 bounced = batting_physics::response(contact, incoming);
        const double off = contact.u - SWEET_SPOT, side = batter.right ? 1 : -1;
        const double azimuth = clamp(std::atan2(bounced.x, -bounced.z), -0.75, 0.75) + off * 0.9 * side;
        const DVec3 way = glm::normalize(DVec3(std::sin(azimuth), -0.22, -std::cos(azimuth)));
        velocity = way * lerp(4.2, 8.5, clamp(std::abs(off) / 0.3, 0.0, 1.0));
    } else {
        const double rating = clamp(batter.contact, 0.8, 1.4) * (batter.short_grip ? 1.06 : 1);
        BatContact judged = contact;
        judged.u = clamp(SWEET_SPOT + (contact.u - SWEET_SPOT) / rating, 0.27, 1.0);
        if (batter.timed) {
            judged.timing_error = timing_error;
            judged.timing_window = swing_window;
            judged.zone = timing_zone;
            judged.side = batter.right ? 1 : -1;
            judged.swing_strength = batter.strength;
        }
        velocity = batting_physics::response(judged, incoming) * std::sqrt(clamp(batter.power, 0.75, 1.4));
    }
    if (batter.short_grip) velocity *= 0.92;
    const double speed = glm::length(velocity);
    return speed > FASTEST_BALL ? velocity * (FASTEST_BALL / speed) : velocity;
}
