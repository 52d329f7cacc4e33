/*
 * Moves a ball in short sub-steps: each is a roll or a flight that may end in a bounce, then the
 * roof, then the wall. What a ball remembers lies in the caller's BallState, while the active park
 * is shared by all, so selecting another one changes every later step. simulate repeats step on a
 * state of its own, without a pitch's movement; solve_launch uses only fly.
 */
#include "scripts/ball/ball_physics.h"

#include <algorithm>
#include <cmath>

#include "scripts/ball/bags.h"
#include "scripts/ball/stadium_definitions.h"

using engine::DVec2;
using engine::DVec3;

namespace ball_physics {
namespace {

constexpr double MOUND_RADIUS = 2.7432;  // m
// The 0.286 - 0.02 of ground_height. step asks for the ground only below this height, so a higher
// mound needs a higher value here.
constexpr double MOUND_TOP = 0.266;      // m, highest ground anywhere
// A rebound at this speed would rise only about 4 cm.
constexpr double ROLLING_BELOW = 0.9;    // m/s upwards: a weaker rebound rolls
constexpr double RESTING_BELOW = 0.12;   // m/s

double flat_length(const DVec3& v) { return std::sqrt(v.x * v.x + v.z * v.z); }

// Gravity, drag, then the move with the new velocity.
void fly(DVec3& p, DVec3& v, double h, const DVec3& movement = DVec3(0.0)) {
    const double speed = glm::length(v);
    // Drag grows with the square of the speed: at 40 m/s it is 0.0055 * 1600 = 8.8 m/s², nearly as
    // much as gravity.
    v += (DVec3(0.0, -GRAVITY, 0.0) - v * (speed * DRAG) + movement) * h;
    p += v * h;
}

void roll(BallState& ball, const Park& park, double h) {
    const double before = flat_length(ball.v);
    const double after = before - (is_dirt(ball.p.x, ball.p.z) ? park.dirt_roll : park.grass_roll) * h;
    // Also catches a ball with no speed along the ground, which keeps the division by before below
    // from meeting zero.
    ball.stopped = after < RESTING_BELOW;
    ball.v = ball.stopped ? DVec3(0.0) : DVec3(ball.v.x, 0.0, ball.v.z) * (after / before);
    ball.p += ball.v * h;
    ball.p.y = ground_height(ball.p.x, ball.p.z) + RADIUS;
}

DVec3 pitch_movement(const BallState& ball) {
    DVec3 movement = ball.pitch_acceleration;
    if (movement == DVec3(0.0)) return movement;
    if (ball.pitch_wobble != 0.0) {
        // The wobble depends on the place along the pitch, not on time or chance, so the same
        // state stepped again takes the same path.
        movement.x += std::sin(1.9 * ball.p.z + 0.7) * ball.pitch_wobble;
        movement.y += std::cos(1.4 * ball.p.z) * ball.pitch_wobble * 0.6;
    }
    // At 30 m/s with a reference of 36 the movement is down to 0.69 of its full size. The lower
    // bound of 1 keeps a zero reference from dividing.
    const double pace = glm::length(ball.v) / std::max(ball.pitch_reference_speed, 1.0);
    return movement * (pace * pace);
}

void hit_ground(BallState& ball, const Park& park, double floor, bool dirt, BallEvents& events) {
    DVec3& v = ball.v;
    const double impact = -v.y, flat = flat_length(v);
    // A glancing ball keeps more of its speed than one that comes down steeply.
    const double glancing = engine::clamp(flat / (flat + 2.2 * impact + 0.001) - 0.5, 0.0, 0.5);
    // Flat 30 and impact 5 give a glancing of 0.23, so the park's figure moves 23% of the way to
    // 0.93. Flat 5 and impact 20 give 0, the park's figure alone. Half way is the most.
    const double keep = engine::lerp(dirt ? park.dirt_keep : park.grass_keep, 0.93, glancing);
    v = {v.x * keep, impact * (dirt ? park.dirt_bounce : park.grass_bounce), v.z * keep};
    ball.p.y = floor;
    ball.bounces += 1;
    ball.last_bounce = ball.p;
    events.add({BallEvent::bounce, dirt, ball.p, impact});
    // Nothing in step clears rolling again, so from here the ball follows the ground until it
    // rests.
    if (v.y < ROLLING_BELOW) {
        v.y = 0.0;
        ball.rolling = true;
    }
}

void hit_roof(BallState& ball, BallEvents& events) {
    const double ceiling = stadium_definitions::roof_height(ball.p.x, ball.p.z);
    if (ball.p.y + RADIUS < ceiling) return;
    ball.p.y = ceiling - RADIUS;
    const DVec3 normal = stadium_definitions::roof_normal(ball.p.x, ball.p.z);
    const double into = glm::dot(ball.v, normal);
    // Already on its way down: it is only set back under the roof, without an event.
    if (into <= 0.0) return;
    // Speed along the roof keeps three quarters; speed into it comes back as a quarter. 20 along
    // and 8 into it leave as 15 along and 2 away.
    ball.v = (ball.v - normal * into) * 0.75 - normal * (into * 0.25);
    events.add({BallEvent::roof, false, ball.p, into});
}

bool inside_wall(const DVec3& p) { return flat_length(p) < wall_radius(p.x, p.z); }

// The first point beyond the wall line on the way from a point inside to one outside.
DVec3 wall_crossing(const DVec3& inside, const DVec3& outside) {
    // low stays inside and high outside, so returning high gives a point not short of the line. 14
    // halvings narrow it to 1/16384 of the way.
    double low = 0.0, high = 1.0;
    for (int round = 0; round < 14; ++round) {
        const double middle = (low + high) / 2.0;
        (inside_wall(engine::lerp(inside, outside, middle)) ? low : high) = middle;
    }
    return engine::lerp(inside, outside, high);
}

void meet_wall(BallState& ball, const DVec3& before, BallEvents& events) {
    const double distance = flat_length(ball.p);
    const double wall = wall_radius(ball.p.x, ball.p.z);
    if (distance >= wall && inside_wall(before)) {
        const DVec3 crossing = wall_crossing(before, ball.p);
        // The whole ball must clear the top where it crosses, not where the sub-step ended. A
        // lower one falls through to the rebound.
        if (crossing.y - RADIUS >= wall_height(crossing.x, crossing.z)) {
            ball.out_of_play = true;
            ball.boundary_point = crossing;
            return;
        }
    }
    const double beyond = distance - (wall - RADIUS);
    if (beyond <= 0.0 || ball.p.y - RADIUS >= wall_height(ball.p.x, ball.p.z)) return;
    // Towards home plate, not square to the wall's face. distance is above zero because step calls
    // this only for balls far enough out.
    const DVec3 inward = DVec3(-ball.p.x, 0.0, -ball.p.z) / distance;
    ball.p += inward * beyond;  // also one that rolls along a wall which comes nearer
    const double outwards = -glm::dot(ball.v, inward);
    if (outwards <= 0.0) return;
    // Straight in at 30 m/s: 30 * 0.38 * 0.6 = 6.84 m/s comes back. Sideways speed keeps 0.6, and
    // the vertical speed is restored below.
    const DVec3 rebound = (ball.v + inward * (outwards * 1.38)) * 0.6;
    ball.v = {rebound.x, ball.v.y, rebound.z};
    events.add({BallEvent::wall, false, ball.p, outwards});
}

}  // namespace

BallState make_state(const DVec3& position, const DVec3& velocity) {
    BallState state;
    state.p = position;
    state.v = velocity;
    return state;
}

BallEvents step(BallState& ball, double dt) {
    BallEvents events;
    const Park& park = stadium_definitions::current();
    const double safe = stadium_definitions::nearest_wall() - RADIUS;  // no wall within this of home plate
    // The small limit stops a rounding remainder from becoming a sub-step of its own. A dt of 0.01
    // s makes two full sub-steps and one of 0.00167 s.
    for (double remaining = dt; remaining > 0.000001 && !ball.stopped; remaining -= STEP) {
        const double h = std::min(STEP, remaining);
        const DVec3 before = ball.p;
        if (ball.rolling) {
            roll(ball, park, h);
        } else {
            fly(ball.p, ball.v, h, pitch_movement(ball));
            // Spares the ground query high up, and leaves a ball alone that is rising from a
            // bounce.
            if (ball.p.y < MOUND_TOP + RADIUS && ball.v.y < 0.0) {
                const double floor = ground_height(before.x, before.z) + RADIUS;
                if (ball.p.y < floor) hit_ground(ball, park, floor, is_dirt(before.x, before.z), events);
            }
        }
        if (park.roof) hit_roof(ball, events);
        const bool near_wall = ball.p.x * ball.p.x + ball.p.z * ball.p.z > safe * safe;
        // Out of play ends only the walls; roof, ground and rolling still apply.
        if (near_wall && !ball.out_of_play) meet_wall(ball, before, events);
    }
    return events;
}

std::vector<DVec3> simulate(const DVec3& position, const DVec3& velocity, double duration, double interval) {
    std::vector<DVec3> path{position};
    // Written this way round to refuse NaN too; a zero interval would never end the loop.
    if (!(interval > 0.0)) return path;
    BallState ball = make_state(position, velocity);
    // Whole intervals only, so the path may overrun: a duration of 1 s at 0.4 s gives three steps,
    // to 1.2 s.
    for (double elapsed = 0.0; elapsed < duration && !ball.stopped; elapsed += interval) {
        step(ball, interval);
        path.push_back(ball.p);
    }
    return path;
}

DVec3 solve_launch(const DVec3& from, const DVec3& target, double time, int iterations) {
    time = std::max(time, STEP);
    // First guess without drag. Each round then flies it with drag and adds the miss divided by
    // the time: 2 m short after 4 s adds 0.5 m/s.
    DVec3 launch = (target - from + DVec3(0.0, 0.5 * GRAVITY * time * time, 0.0)) / time;
    for (int round = engine::clamp(iterations, 1, 24); round > 0; --round) {
        DVec3 p = from, v = launch;
        for (double t = 0.0; t < time - 0.00001;) {
            const double h = std::min(STEP, time - t);
            fly(p, v, h);
            t += h;
        }
        launch += (target - p) / time;
    }
    return launch;
}

double ground_height(double x, double z) {
    const double dx = x - MOUND.x, dz = z - MOUND.y, squared = dx * dx + dz * dz;
    if (squared >= MOUND_RADIUS * MOUND_RADIUS) return 0.0;
    // Level within 0.79 m of the centre, then sloping down; 2 m out it is 0.089 m high. The 0.02
    // sinks the rim, so the slope meets the field slightly inside the radius.
    return std::max(0.0, 0.286 * engine::clamp((MOUND_RADIUS - std::sqrt(squared)) / 1.95, 0.0, 1.0) - 0.02);
}

bool is_dirt(double x, double z) {
    const DVec2 q(x, z);
    const auto within = [&q](const DVec2& centre, double reach) {
        const DVec2 d = q - centre;
        return glm::dot(d, d) <= reach * reach;
    };
    // First, because the mound lies within the grass square that the next test would call grass.
    if (within(MOUND, 2.9)) return true;
    // A diamond round the middle of the bases. The bags are 19.4 from there by this measure,
    // beyond 15.5, so they stay on dirt; the z limit cuts off the corner towards home.
    const bool grass_square = std::abs(x) + std::abs(z + BAG_OFFSET) < 15.5 && z < -6.8;
    if (grass_square) return false;
    const bool infield = within({0.0, RUBBER.z}, 29.4) && std::abs(x) + z < 2.8;
    return infield || glm::dot(q, q) < 5.4 * 5.4;
}

void configure_stadium(std::string_view id) { stadium_definitions::select(id); }
double wall_radius(double x, double z) { return stadium_definitions::radius(x, z); }
double wall_height(double x, double z) { return stadium_definitions::wall_height(x, z); }
const std::vector<double>& foul_outline() { return stadium_definitions::foul_outline(); }

}  // namespace ball_physics
