/*
 * Checks pitches from the hand to the plate: the aim, the flight, the strike call and the scatter.
 * Aiming and flying are tested against each other, since aim_velocity must find a start that
 * crossing then carries to the target. The plate's plane is z = 0 and pitches come from negative
 * z. Random misses use a fixed seed, so each run sees the same ones.
 */
#include "scripts/ball/pitch_physics.h"

#include <gtest/gtest.h>

using engine::DVec3;

namespace {

TEST(Pitch, EveryKindReachesItsTarget) {
    const DVec3 from(-0.5, 1.8, -16.9), target(0, 0.875, 0);
    for (int kind = 0; kind < pitch_physics::KINDS; ++kind) {
        const double pace = pitch_physics::speed(kind, false, 100);
        const DVec3 velocity = pitch_physics::aim_velocity(from, target, pace, kind);
        // The aim may turn the velocity but must not change its speed.
        EXPECT_NEAR(glm::length(velocity), pace, 1e-9);
        const PitchCrossing reached = pitch_physics::crossing(from, velocity, kind);
        EXPECT_LT(glm::distance(reached.point, target), 0.005) << kind;
        EXPECT_EQ(reached.bounces, 0);
    }
    const struct {
        int kind;
        double pace;
        DVec3 velocity;
        // Flown straight at an even pace, the first pitch would need 0.5 / 0.483 = 1.035 m/s
        // sideways. It starts with 1.201, so the aim makes up for what happens in flight.
        double time;
    } cases[] = {{0, 36.7, {1.201, -1.207, 36.661}, 0.483}, {2, 28.6, {0.394, 3.063, 28.433}, 0.623}};
    for (const auto& c : cases) {
        const DVec3 velocity = pitch_physics::aim_velocity(from, target, c.pace, c.kind);
        EXPECT_LT(glm::distance(velocity, c.velocity), 0.01);
        EXPECT_NEAR(pitch_physics::crossing(from, velocity, c.kind).time, c.time, 0.001);
    }
    // The last argument is held between 1 and 5: 0 acts as 1, and 9 acts as 5.
    EXPECT_EQ(pitch_physics::aim_velocity(from, target, 36, 0, 0), pitch_physics::aim_velocity(from, target, 36, 0, 1));
    EXPECT_EQ(pitch_physics::aim_velocity(from, target, 36, 0, 9), pitch_physics::aim_velocity(from, target, 36, 0, 5));
}

TEST(Pitch, ABallPastThePlaneIsThere) {
    // z is already 0.5 past the plane, so there is no flight to work out and the point comes back
    // unchanged.
    const PitchCrossing here = pitch_physics::crossing({0.1, 1, 0.5}, {0, 0, 30}, 0, 0.43);
    EXPECT_EQ(here.point, DVec3(0.1, 1, 0.5));
    EXPECT_EQ(here.time, 0.0);
}

TEST(Pitch, AStrikeTouchesTheZone) {
    const struct {
        double x, y;
        int bounces;
        bool strike;
    } cases[] = {
        {0, 0.875, 0, true},
        {0, 0.875, 1, false},
        {0.2159 + 0.0258, 1.2 + 0.0258, 0, true},
        {-0.2159 - 0.037, 0.8, 0, false},
        {0.1, 0.55 - 0.0365, 0, true},
        {0.1, 0.55 - 0.0367, 0, false},
        {0.2159 + 0.03, 1.2 + 0.03, 0, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(pitch_physics::strike({c.x, c.y, 0}, c.bounces), c.strike) << c.x << " " << c.y;
    }
}

TEST(Pitch, BadTimingAndTiredArmsMiss) {
    EXPECT_EQ(pitch_physics::timing_bias(0.04, false), engine::DVec2(0));
    const engine::DVec2 late = pitch_physics::timing_bias(0.2, false);
    EXPECT_NEAR(late.x, 0.0757, 0.0001);
    EXPECT_NEAR(late.y, -0.4206, 0.0001);
    EXPECT_EQ(pitch_physics::timing_bias(-0.2, false), -late);
    EXPECT_EQ(pitch_physics::speed(3, true, 130), pitch_physics::speed(3, true, 100));
    EXPECT_NEAR(pitch_physics::speed(0, false, 0), 34.5, 1e-9);
    EXPECT_NEAR(pitch_physics::sway_radius(35), 0.102, 0.001);

    engine::Random random(5);
    const double spread = pitch_physics::control_spread(12, true, 0);
    double widest = 0.0;
    for (int i = 0; i < 5000; ++i) {
        const engine::DVec2 miss = pitch_physics::miss(12, true, 0, 0.0, random);
        widest = std::max({widest, std::abs(miss.x), std::abs(miss.y)});
    }
    // Equality this close needs both a scatter cut off at 2.7 spreads and at least one of the ten
    // thousand numbers reaching the cut.
    EXPECT_NEAR(widest, 2.7 * spread, 1e-9);
}

}  // namespace
