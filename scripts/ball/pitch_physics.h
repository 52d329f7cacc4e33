// The kinds of pitches and what becomes of a pitcher's choice: speed, sway of the aim, error, release velocity, where
// and when the ball crosses a plane, strike or not. Stateless; the flight itself is ball_physics.
//
// A pitch flies from the mound (z about -18) towards +z; x is positive towards first base. Metres, seconds, m/s;
// stamina 0 to 100; full is a full-effort pitch. Timing is release minus ideal release: negative early, positive late.
#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <string_view>

#include "engine/core/math.h"
#include "engine/core/random.h"
#include "scripts/ball/ball_physics.h"

struct PitchKind {
    std::string_view name;  // as shown
    double speed;           // m/s at release
    engine::DVec3 spin;     // m/s², movement at the release speed; z is 0
    double spread;          // m at the plate, deviation of the error
    bool side_only = false;  // only from a sidearm or submarine slot
    double wobble = 0.0;     // m/s²
};

struct PitchCrossing {
    engine::DVec3 point{0.0};
    double time = 0.0;  // s from now
    int bounces = 0;    // before the plane
};

namespace pitch_physics {

// The index is the pitch kind everywhere, saved games included: a new kind is one more row at the end.
inline constexpr PitchKind TYPES[] = {
    {"직구", 36.7, {-0.5, 7.0, 0.0}, 0.035},
    {"슬라이더", 32.5, {6.5, 1.0, 0.0}, 0.052},
    {"커브", 28.6, {1.5, -5.0, 0.0}, 0.062},
    {"체인지업", 30.2, {-4.5, 0.7, 0.0}, 0.048},
    {"스위퍼", 30.8, {11.8, 1.2, 0.0}, 0.058},
    {"포크볼", 31.4, {-0.8, -3.6, 0.0}, 0.056},
    {"너클커브", 29.8, {2.6, -6.4, 0.0}, 0.06},
    {"투심", 35.7, {-4.2, 4.2, 0.0}, 0.04},
    {"커터", 34.7, {3.4, 4.6, 0.0}, 0.042},
    {"싱커", 34.9, {-5.2, 1.8, 0.0}, 0.043},
    {"서클체인지업", 30.0, {-6.2, 0.2, 0.0}, 0.05},
    {"업슛", 33.2, {-3.2, 9.6, 0.0}, 0.05, true},
    {"너클볼", 27.4, {0.0, 1.2, 0.0}, 0.09, false, 3.2},
    {"스플리터", 32.6, {-1.6, -2.4, 0.0}, 0.05},
    {"스크류볼", 29.6, {-7.6, -2.2, 0.0}, 0.06},
};
inline constexpr int KINDS = int(std::size(TYPES));
inline constexpr std::array<int, 4> BASE_KINDS = {0, 1, 2, 3};  // every pitcher owns these
constexpr bool exists(int kind) { return kind >= 0 && kind < KINDS; }
constexpr bool basic(int kind) { return std::ranges::find(BASE_KINDS, kind) != BASE_KINDS.end(); }

// Strike zone in the plane z = 0, the same for every batter.
inline constexpr double ZONE_HALF_WIDTH = 0.2159;
inline constexpr double ZONE_LOW = 0.55;
inline constexpr double ZONE_HIGH = 1.2;

double speed(int kind, bool full, double stamina);
double control_spread(int kind, bool full, double stamina);  // m at the plate
double sway_radius(double stamina, bool full = false);       // m
// Offset (x, y) of the aim after so many seconds of aiming. The same clock gives the same offset.
engine::DVec2 aim_sway(double stamina, bool full, double elapsed);

BallState state(const engine::DVec3& from, const engine::DVec3& velocity, int kind);
PitchCrossing crossing(const engine::DVec3& from, const engine::DVec3& velocity, int kind, double plane = 0.0);
PitchCrossing crossing_state(BallState state, double plane = 0.0);  // of a ball in flight
// Velocity of length pace whose path meets the plane z = 0 at the target.
engine::DVec3 aim_velocity(const engine::DVec3& from, const engine::DVec3& target, double pace, int kind,
                           int iterations = 5);

// Outside the zone by how much, 0 inside. In the plane z = 0.
double zone_distance(const engine::DVec3& point);
bool strike(const engine::DVec3& point, int bounces);

// Error (x, y) to add to the aim at the plate. Two normal draws: x, then y.
engine::DVec2 miss(int kind, bool full, double stamina, double timing, engine::Random& random);
double timing_window(bool full);  // s
engine::DVec2 timing_bias(double timing, bool full);

}  // namespace pitch_physics

template <class T> using PerPitch = std::array<T, pitch_physics::KINDS>;  // by pitch kind
