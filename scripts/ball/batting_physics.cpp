/*
 * Finds whether a bat meets the ball and what velocity the ball leaves with. sweep searches one
 * tick for the first touch and fills the geometry of a BatContact; the caller may then add the
 * timing fields. response works out a plain collision and, where timing_error is set, passes it to
 * timing_response, which keeps only its speed and takes the direction from timing, pitch location
 * and swing strength. Nothing is stored between calls.
 */
#include "scripts/ball/batting_physics.h"

#include <algorithm>
#include <cmath>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/ball_rules.h"
#include "scripts/ball/pitch_physics.h"

using engine::clamp;
using engine::DVec3;
using engine::lerp;

namespace batting_physics {
namespace {

constexpr double SWEET_SPOT = 0.74;
constexpr double HANDLE = 0.27;             // below it the bat never meets the ball
constexpr double FASTEST_COLLISION = 48.0;  // m/s
constexpr double BALANCED_SWING = 0.65;     // of strength
constexpr double ZONE_CENTRE = ball_rules::ZONE_MIDDLE.y;
constexpr double RADIANS = engine::PI / 180.0;

// Centre of the ball to the bat's axis when they touch, m.
double touching(double u) { return 0.014 + 0.018 * engine::smoothstep(0.28, 0.65, u) + ball_physics::RADIUS; }

// From soft through 1 at the balanced swing to hard.
double by_strength(double strength, double soft, double hard) {
    // Two straight pieces that meet at 1. Strength 0.825 lies halfway up the upper one, so
    // effort_speed gives 1.1 and effort_window 0.91.
    const double s = clamp(strength, 0.0, 1.0);
    return s <= BALANCED_SWING ? lerp(soft, 1.0, s / BALANCED_SWING)
                               : lerp(1.0, hard, (s - BALANCED_SWING) / (1.0 - BALANCED_SWING));
}

// Share of the way from the sweet spot to where the bat gives nothing.
double sweetness(double u, double width) { return 1.0 - clamp(std::abs(u - SWEET_SPOT) / width, 0.0, 1.0); }

}  // namespace

Nearest closest(const DVec3& p, const DVec3& a, const DVec3& b) {
    const DVec3 along = b - a;
    // The floor under the squared length keeps a segment of no length from dividing by zero; the
    // answer is then a itself.
    const double u = clamp(glm::dot(p - a, along) / std::max(glm::dot(along, along), 0.00001), 0.0, 1.0);
    return {a + along * u, u};
}

std::optional<BatContact> sweep(const DVec3& ball_before, const DVec3& ball_after, const DVec3& knob_before,
                                const DVec3& tip_before, const DVec3& knob_after, const DVec3& tip_after, double dt) {
    struct Sample {
        DVec3 ball;
        Nearest bat;
        bool touches;
    };
    const auto sample = [&](double f) {
        const DVec3 ball = lerp(ball_before, ball_after, f);
        const Nearest bat = closest(ball, lerp(knob_before, knob_after, f), lerp(tip_before, tip_after, f));
        return Sample{ball, bat, glm::distance(ball, bat.p) <= touching(bat.u)};
    };
    // 1920 samples a second, so 16 for a tick of 1/120 s. The tiny subtraction stops a rounding
    // error from making that 17.
    const int samples = std::max(2, int(std::ceil(dt * 1920.0 - 1e-9)));
    for (int i = 0; i <= samples; ++i) {
        const double f = double(i) / samples;
        const Sample found = sample(f);
        // A touch on the handle does not end the search; a later sample may meet the ball further
        // up the bat.
        if (found.bat.u < HANDLE || !found.touches) continue;
        // Halves the gap back to the previous sample twelve times, down to 1/4096 of it. high
        // moves only to touching moments, so the sample taken from it is a contact.
        double low = std::max(0.0, f - 1.0 / samples), high = f;
        for (int round = 0; round < 12; ++round) {
            const double middle = (low + high) / 2.0;
            (sample(middle).touches ? high : low) = middle;
        }
        const Sample first = sample(high);
        BatContact contact;
        contact.point = first.ball;
        contact.bat = first.bat.p;
        contact.u = first.bat.u;
        // Mean velocity over the tick of the bat's point at u, from where that same point was
        // before and after.
        contact.velocity = (lerp(knob_after, tip_after, contact.u) - lerp(knob_before, tip_before, contact.u)) /
                           std::max(dt, 0.00001);
        const DVec3 apart = first.ball - first.bat.p;
        const double distance = glm::length(apart);
        // A ball centred on the axis has no direction away from it; response recognises the zero
        // normal and chooses another.
        contact.normal = distance > 0.0 ? apart / distance : DVec3(0.0);
        contact.f = high;
        return contact;
    }
    return std::nullopt;
}

DVec3 response(const BatContact& contact, const DVec3& incoming) {
    const DVec3 closing = incoming - contact.velocity;
    DVec3 normal = contact.normal;
    if (glm::length(normal) < 0.5) {
        if (closing == DVec3(0.0)) return incoming;
        // Without a usable normal the ball is taken to be struck along its line of approach.
        normal = -glm::normalize(closing);
    }
    // The normal must point against the closing motion, or the push below would drive the ball on
    // through the bat.
    if (glm::dot(closing, normal) > 0.0) normal = -normal;
    // 0.48 at the sweet spot, 0.30 a quarter of the bat away from it, 0.12 from half a bat away.
    const double restitution = lerp(0.12, 0.48, sweetness(contact.u, 0.5));
    DVec3 outgoing = incoming - normal * ((1.0 + restitution) * glm::dot(closing, normal));
    outgoing = lerp(outgoing, contact.velocity, 0.08);
    if (contact.timing_error) {
        BatContact timed = contact;
        timed.incoming_speed = glm::length(incoming);
        return timing_response(timed, outgoing);
    }
    const double speed = glm::length(outgoing);
    return speed > FASTEST_COLLISION ? outgoing * (FASTEST_COLLISION / speed) : outgoing;
}

DVec3 timing_response(const BatContact& contact, const DVec3& physical) {
    const double ratio = clamp(contact.timing_error.value_or(0.0) / std::max(contact.timing_window, 0.001), -1.5, 1.5);
    const double off = std::abs(ratio);
    const double edge = clamp(edge_of(contact.zone), 0.0, 1.4);
    // Bad timing costs more than a pitch off the middle: half a window off and edge 0.5 give 1 -
    // 0.325 - 0.1 = 0.575.
    const double quality = clamp(1.0 - 0.65 * off - 0.2 * edge, 0.12, 1.0);

    double measured = clamp(glm::length(physical), 16.0, 53.0);
    if (contact.incoming_speed) {
        const double transferred = 1.85 * glm::length(contact.velocity) + 0.2 * *contact.incoming_speed;
        // Never below the collision's own speed, so a good timed hit can only gain from the
        // transfer.
        const double at_best = std::max(measured, clamp(transferred, 18.0, 53.0));
        measured = lerp(measured, at_best, 0.96 * sweetness(contact.u, 0.38));
    }
    const double exit_speed = lerp(18.0, measured * effort_speed(contact.swing_strength), quality);

    // Degrees: spray from centre field towards first base, and launch.
    const double spray = (82.0 * ratio - 9.0) * contact.side + 24.0 * contact.zone.x;
    // Falls to zero once the swing is 0.45 of the window off, and sooner towards the edge of the
    // zone.
    const double squared = clamp(1.0 - off / 0.45, 0.0, 1.0) * clamp(1.0 - 0.8 * edge, 0.0, 1.0);
    const double lift = lerp(-3.0, 3.0, clamp(contact.swing_strength, 0.0, 1.0));
    // Perfect timing on a pitch down the middle at strength 0.65 gives 14 + 14 + 0.9 = 28.9
    // degrees.
    const double launch = clamp(14.0 + squared * (14.0 + lift) + 22.0 * (contact.zone.y - ZONE_CENTRE) + 10.0 * off -
                                    8.0 * edge, -8.0, 48.0);
    // Zero azimuth is centre field, along -z. On time with zone.x 0, a right-hander sends the ball
    // 9 degrees towards third base, a left-hander 9 towards first.
    const double az = spray * RADIANS, el = launch * RADIANS;
    return DVec3(std::sin(az) * std::cos(el), std::sin(el), -std::cos(az) * std::cos(el)) * exit_speed;
}

// The foul lines run at 45 degrees from home plate, widened by a ball's radius so that a ball
// touching the line is fair.
bool fair(const DVec3& point) { return point.z <= 0.0 && std::abs(point.x) <= -point.z + ball_physics::RADIUS; }

double edge_of(const DVec3& point) {
    return std::max(std::abs(point.x) / 0.34, std::abs(point.y - ZONE_CENTRE) / 0.47);
}

bool reachable(const DVec3& point) { return pitch_physics::zone_distance(point) <= 0.115; }

double timing_window(int difficulty, const DVec3& point, double contact) {
    constexpr double BASE[] = {0.105, 0.075, 0.048};  // s
    // At difficulty 1 a pitch on the edge with an average batter leaves 0.075 * 0.72 = 0.054 s.
    return BASE[clamp(difficulty, 0, 2)] * lerp(1.0, 0.72, clamp(edge_of(point), 0.0, 1.0)) *
           std::sqrt(clamp(contact, 0.8, 1.4));
}

double effort_window(double strength) { return by_strength(strength, 1.18, 0.82); }
double effort_speed(double strength) { return by_strength(strength, 0.78, 1.2); }

}  // namespace batting_physics
