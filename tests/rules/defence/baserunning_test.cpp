/*
 * Checks the time estimates behind baserunning and the two decisions built on them: whether a
 * runner may break at once, and how far he may stray under a fly. Balls are made by solving for
 * the launch that lands at a chosen point after a chosen time, so each case can be written as a
 * place and a duration. Fielders are given as plain positions with matching velocities.
 */
#include "scripts/defence/baserunning_read.h"

#include <gtest/gtest.h>

#include "scripts/ball/bags.h"
#include "scripts/defence/defense_assignments.h"

using engine::DVec3;

namespace {

TEST(Baserunning, ThrowsAndRunnersTakeTheirTime) {
    EXPECT_NEAR(baserunning_read::throw_speed(60, true), 21.3, 1e-9);
    EXPECT_NEAR(baserunning_read::throw_speed(30, false), 25.25, 1e-9);
    EXPECT_EQ(baserunning_read::throw_speed(150, true), 19.0);
    EXPECT_NEAR(baserunning_read::runner_eta(BAGS[0], 0.0, BAGS[1], 7.7), 4.22, 0.005);
    // A runner already at his full 7.7 m/s saves 0.69 s over one who starts from rest.
    EXPECT_NEAR(baserunning_read::runner_eta(BAGS[0], 7.7, BAGS[1], 7.7), 3.53, 0.005);
    EXPECT_EQ(baserunning_read::runner_eta(BAGS[1], 3.0, BAGS[1], 7.7), 0.0);
    // From rest 5 m to a ball, less the 0.25 m that count as there.
    EXPECT_NEAR(defense_assignments::arrival_time({0, 0, 0}, {0, 0, 0}, {5, 0, 0}), 1.128, 0.005);
    // Running at 4 m/s the wrong way, a fielder must first stop and turn, which has to cost about
    // half a second or more.
    EXPECT_GT(defense_assignments::arrival_time({0, 0, 0}, {-4, 0, 0}, {5, 0, 0}),
              defense_assignments::arrival_time({0, 0, 0}, {0, 0, 0}, {5, 0, 0}) + 0.49);
}

// A fly that comes down at the point after the given time.
BallState fly_to(const DVec3& landing, double seconds) {
    // The flight starts 15 m up, so it is no longer a ball that has just been hit; the last check
    // of the next test covers that one.
    return ball_physics::make_state({0, 15, -15}, ball_physics::solve_launch({0, 15, -15}, landing, seconds, 20));
}

TEST(Baserunning, OnlyADeepBallThatNobodyReachesIsSafe) {
    const std::vector<DVec3> near_it = {{-20, 0, -62}}, far_off = {{60, 0, -40}, {0, 0, -18}};
    // One velocity for each fielder of the longest list above; the shorter lists leave some
    // unused.
    const std::vector<DVec3> still(2, DVec3(0));
    const DVec3 gap(-25, 0.04, -60);
    const struct {
        const char* what;
        DVec3 landing;
        // The row with {} binds this reference to a temporary vector, which lives as long as cases
        // because the row is initialised with braces.
        const std::vector<DVec3>& fielders;
        bool safe;
    } cases[] = {
        {"a gap", gap, far_off, true},
        {"a fielder under it", gap, near_it, false},
        {"shallow", {-10, 0.04, -35}, far_off, false},
        {"near the foul line", {-59.5, 0.04, -60}, far_off, false},
        {"over the wall", {-30, 10, -125}, far_off, false},
        {"nobody in the field", gap, {}, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(baserunning_read::safe_to_break(fly_to(c.landing, 2.6), c.fielders, still, 6.7), c.safe) << c.what;
    }
    BallState close = ball_physics::make_state({0, 3, -10}, {-12, 20, -25});
    EXPECT_FALSE(baserunning_read::safe_to_break(close, far_off, still, 6.7)) << "just hit";
}

// Of a man on first.
TEST(Baserunning, UnderAFlyAManGoesAsFarAsHeCanComeBackFrom) {
    const struct {
        const char* what;
        DVec3 landing;
        double seconds;
        // Bounds, not one value, as the lead comes out of a simulated flight. Where both are 0 the
        // runner must stay on the bag.
        double least, most;  // m
    } cases[] = {
        {"deep", {-20, 0.04, -95}, 4, 12, 13},
        {"behind first", {33, 0.04, -36}, 4, 3, 10},
        {"before a man who comes in", {4, 0.04, -63}, 3, 14, 18},
        {"over the infield", {5, 0.04, -30}, 4, 0, 0},
        {"foul", {70, 0.04, -60}, 4, 0, 0},
        {"a liner at an infielder", {0, 0.04, -60}, 1.2, 0, 0},
        {"a liner over him", {0, 0.04, -70}, 2, 12, 15},
    };
    constexpr DVec3 from(0, 1.5, -12);
    for (const auto& c : cases) {
        const DVec3 velocity = ball_physics::solve_launch(from, c.landing, c.seconds, 20);
        const BallState ball = ball_physics::make_state(from, velocity);
        const double lead = baserunning_read::safe_lead(ball, 1);
        EXPECT_GE(lead, c.least) << c.what;
        EXPECT_LE(lead, c.most) << c.what;
    }
}

}  // namespace
