// Whether a swinging bat meets the ball within a tick, and how the ball leaves it: by collision, or by the timing of a
// human's swing. Also fair ground, a batter's reach and his timing window. Stateless; the swing itself is its owner's.
//
// World frame, metres, seconds. The bat is the segment from the knob (u = 0) to the tip (u = 1).
#pragma once

#include <optional>

#include "engine/core/math.h"

struct BatContact {
    engine::DVec3 point{0.0};     // centre of the ball
    engine::DVec3 bat{0.0};       // nearest point of the bat's axis
    double u = 0.74;              // its place along the bat
    engine::DVec3 velocity{0.0};  // m/s, of the bat there
    engine::DVec3 normal{0.0};    // unit, from the axis to the ball
    double f = 0.0;               // share of the tick gone by

    // Filled in by the owner of a timed swing before response(). Without timing_error the ball simply collides.
    std::optional<double> timing_error;  // s: swing at its contact point minus ball at the swing plane, positive late
    double timing_window = 0.0;          // s: timing_window() * effort_window()
    engine::DVec3 zone{0.0};             // where the pitch crosses the contact plane
    double side = 1.0;                   // 1 right-handed, -1 left-handed
    double swing_strength = 0.65;        // 0 to 1
    std::optional<double> incoming_speed;  // m/s, by response()
};

namespace batting_physics {

struct Nearest {
    engine::DVec3 p;  // nearest point of the segment
    double u;         // its place, 0 at a, 1 at b
};
Nearest closest(const engine::DVec3& p, const engine::DVec3& a, const engine::DVec3& b);

// First contact between ball and bat while both move straight from before to after.
std::optional<BatContact> sweep(const engine::DVec3& ball_before, const engine::DVec3& ball_after,
                                const engine::DVec3& knob_before, const engine::DVec3& tip_before,
                                const engine::DVec3& knob_after, const engine::DVec3& tip_after, double dt);
// Launch velocity.
engine::DVec3 response(const BatContact& contact, const engine::DVec3& incoming);
engine::DVec3 timing_response(const BatContact& contact, const engine::DVec3& physical);

bool fair(const engine::DVec3& point);
// How far from the middle of the strike zone: 0 there, 1 on a frame 0.34 m aside and 0.47 m above and below.
double edge_of(const engine::DVec3& point);
bool reachable(const engine::DVec3& point);  // of a pitch crossing there, by a timed swing

// Difficulty 0 easy to 2 hard; contact is the batter's rating, 1 average.
double timing_window(int difficulty, const engine::DVec3& point, double contact = 1.0);  // s
double effort_window(double strength);  // factor on the window
double effort_speed(double strength);   // factor on the exit speed

}  // namespace batting_physics
