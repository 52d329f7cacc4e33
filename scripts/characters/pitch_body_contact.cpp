/*
 * Answers two questions about a pitched ball from plain geometry. For a touch on the body, each
 * capsule between two joints is carried in a straight line from its place before the tick to its
 * place after it, while the ball goes its own straight way, and the earliest meeting wins. For the
 * strike zone, the ball is tested in height first and then against the outline of the plate on the
 * ground. Both rest on the same distance from a point to a segment, and nothing is kept between
 * calls.
 */
#include "scripts/characters/pitch_body_contact.h"

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/pitch_physics.h"

using namespace engine;

namespace pitch_body_contact {
namespace {

// Takes the place of the 0.055 of a bare shin, so a guarded one is met 29 mm earlier.
constexpr double GUARDED_SHIN = 0.084;

// The body between two joints; the same joint twice is a sphere.
constexpr struct Capsule {
    const char* region;
    BodyPoint from, to;
    double radius;
} CAPSULES[] = {
    {"torso", PELVIS, CHEST, 0.155},
    {"shoulder", CHEST, NECK, 0.115},
    {"head", HEAD, HEAD, 0.135},
    {"upper_arm_L", UPPER_ARM_L, FOREARM_L, 0.058},
    {"upper_arm_R", UPPER_ARM_R, FOREARM_R, 0.058},
    {"forearm_L", FOREARM_L, HAND_L, 0.047},
    {"forearm_R", FOREARM_R, HAND_R, 0.047},
    {"hand_L", HAND_L, HAND_L, 0.06},
    {"hand_R", HAND_R, HAND_R, 0.06},
    {"thigh_L", THIGH_L, SHIN_L, 0.075},
    {"thigh_R", THIGH_R, SHIN_R, 0.075},
    {"shin_L", SHIN_L, FOOT_L, 0.055},
    {"shin_R", SHIN_R, FOOT_R, 0.055},
};

// Projects the point on the segment and clamps the share to 0..1, so beyond an end the end itself
// is nearest. The test of length2 keeps a sphere, whose two joints are one, from dividing by zero.
double distance_to_segment(const Vec3& point, const Vec3& a, const Vec3& b) {
    const Vec3 way = b - a;
    const float length2 = glm::dot(way, way);
    const float along = length2 > 0 ? clamp(glm::dot(point - a, way) / length2, 0.0f, 1.0f) : 0.0f;
    return glm::distance(point, a + way * along);
}

}  // namespace

std::optional<Hit> sweep(const Vec3& ball_before, const Vec3& ball_after, const BodyPoints& before,
                         const BodyPoints& after, std::optional<Side> guard) {
    std::optional<Hit> first;
    for (const Capsule& part : CAPSULES) {
        const Vec3 &from0 = before[part.from], &from1 = after[part.from], &to0 = before[part.to], &to1 = after[part.to];
        // A joint without a usable place drops its own capsule for this tick; the other parts
        // still count.
        if (!is_finite(from0) || !is_finite(from1) || !is_finite(to0) || !is_finite(to1)) continue;
        const bool guarded = guard && part.from == (*guard == Side::L ? SHIN_L : SHIN_R);
        const double radius = guarded ? GUARDED_SHIN : part.radius;
        // No nearer than this in the whole tick: go on by what the gap allows, until it is closed.
        const double closing =
            glm::distance(ball_before, ball_after) + std::max(glm::distance(from0, from1), glm::distance(to0, to1));
        double t = 0;
        // Once a hit is known, a part stops as soon as its t reaches that hit, so a later one
        // cannot replace it and a tie stays with the part higher in the table. A part that uses up
        // its 96 steps counts as missed.
        for (int i = 0; i < 96 && t <= 1 && !(first && t >= first->f); ++i) {
            const Vec3 ball = lerp(ball_before, ball_after, t);
            const double gap =
                distance_to_segment(ball, lerp(from0, from1, t), lerp(to0, to1, t)) - radius - ball_physics::RADIUS;
            if (gap <= 0.00001) {
                first = Hit{t, ball, part.region, radius};
                break;
            }
            // Nothing moves, so the gap stays what it is; the touch at t = 0 was tested just
            // above. This also keeps the division below off zero.
            if (closing < 0.000001) break;
            // With a gap of 0.5 m and 1 m of closing in the tick, t goes on by 0.475. The factor
            // stays a little short of the earliest possible touch, and the floor keeps t moving
            // when the gap is tiny.
            t += std::max(0.95 * gap / closing, 0.000001);
        }
    }
    return first;
}

bool in_strike_zone(const Vec3& ball) {
    constexpr double R = ball_physics::RADIUS;
    if (ball.y + R < pitch_physics::ZONE_LOW || ball.y - R > pitch_physics::ZONE_HIGH) return false;
    constexpr float half = float(pitch_physics::ZONE_HALF_WIDTH);
    // Corners against the clock as seen from above, back point first.
    constexpr Vec3 plate[] = {
        {0, 0, 0}, {half, 0, -half}, {half, 0, -2 * half}, {-half, 0, -2 * half}, {-half, 0, -half}};
    const Vec3 ground(ball.x, 0, ball.z);
    bool inside = true;
    for (size_t i = 0; i < std::size(plate); ++i) {
        const Vec3 &a = plate[i], &b = plate[(i + 1) % std::size(plate)];
        // A ball whose centre is outside still counts when its edge reaches over a side of the
        // plate.
        if (distance_to_segment(ground, a, b) <= R) return true;
        // With this order of corners a point within has all five cross products pointing up; a
        // single negative one puts it outside. Reversing the corners would turn the answer round.
        inside &= glm::cross(b - a, ground - a).y >= 0;
    }
    return inside;
}

}  // namespace pitch_body_contact
