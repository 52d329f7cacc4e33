/*
 * Checks contact, launch and fair-ball rules against numbers worked out by hand. A helper sweeps a
 * bat and a ball through one step to produce a contact; the launch tests fill in a contact
 * themselves, so they don't depend on the sweep. Home plate is the origin, the field lies towards
 * negative z and y is up, so a ball hit back has a negative z velocity.
 */
#include "scripts/ball/batting_physics.h"

#include <gtest/gtest.h>

#include "scripts/ball/bags.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/ball/ball_rules.h"

using engine::DVec3;

namespace {

// A level bat along x that moves towards the pitcher, a ball that comes to meet it at u.
std::optional<BatContact> swing(double u, double dt = 1.0 / 60.0) {
    // Bat and ball start 0.6 m apart in z and close at 30 + 36 = 66 m/s. That is 1.1 m in a
    // sixtieth of a second, so they meet within one step.
    const DVec3 knob(0, 1, 0.3), tip(1, 1, 0.3), move(0, 0, -30 * dt);
    const DVec3 ball(u, 1, -0.3), flight(0, 0, 36 * dt);
    return batting_physics::sweep(ball, ball + flight, knob, tip, knob + move, tip + move, dt);
}

TEST(Bat, MeetsTheBallWhereAndWhenTheyTouch) {
    const auto hit = swing(0.74);
    // Stops the test here if there is no contact, because the lines below dereference the
    // optional.
    ASSERT_TRUE(hit);
    EXPECT_NEAR(hit->u, 0.74, 1e-6);
    EXPECT_NEAR(glm::distance(hit->point, hit->bat), 0.032 + ball_physics::RADIUS, 0.001);
    // f is the share of the step that has passed at the touch: the surfaces meet when the centres
    // are 0.0686 m apart, so 0.5314 / 66 = 0.00805 s, or 0.483 of the step.
    EXPECT_NEAR(hit->f, (0.6 - 0.0686) / 66 * 60, 0.001);
    EXPECT_LT(glm::distance(hit->velocity, DVec3(0, 0, -30)), 1e-6);
    EXPECT_LT(glm::distance(hit->normal, DVec3(0, 0, -1)), 1e-6);
    EXPECT_FALSE(swing(0.2)) << "the handle never hits";
    EXPECT_FALSE(swing(1.2));
}

TEST(Bat, GivesMostAtTheSweetSpot) {
    BatContact contact;
    contact.normal = {0, 0, -1};
    const struct {
        double u, restitution;
    } cases[] = {{0.74, 0.48}, {0.27, 0.1416}, {1.0, 0.2928}};
    for (const auto& c : cases) {
        contact.u = c.u;
        const DVec3 out = batting_physics::response(contact, {0, 0, 20});  // a bat at rest
        EXPECT_NEAR(-out.z, 20 * c.restitution * 0.92, 0.01);
    }
    // The bat alone moves at 60, yet 48 is expected, so this launch is capped.
    contact.velocity = {0, 0, -60};
    EXPECT_NEAR(glm::length(batting_physics::response(contact, {0, 0, 40})), 48.0, 1e-9);
}

TEST(Bat, ATimedSwingSpraysByItsError) {
    BatContact contact;
    contact.timing_window = 0.075;
    contact.zone = {0, 0.875, 0};
    contact.side = -1;
    // Spray is linear in the error: a full window late takes 9 to -73, which is -82, so half a
    // window early adds 41 and gives 50. The speed factor falls from 1 to 0.35 over a window,
    // hence 0.675 at half.
    const struct {
        double error, spray, launch, speed;
    } cases[] = {
        {0.0, 9.0, 28.9, 40.0},
        {0.075, -73.0, 24.0, 18 + 22 * 0.35},
        {-0.0375, 50.0, 19.0, 18 + 22 * 0.675},
    };
    for (const auto& c : cases) {
        contact.timing_error = c.error;
        const DVec3 v = batting_physics::timing_response(contact, {0, 0, -40});
        EXPECT_NEAR(std::atan2(v.x, -v.z) * 180 / engine::PI, c.spray, 1e-6);
        EXPECT_NEAR(std::asin(v.y / glm::length(v)) * 180 / engine::PI, c.launch, 1e-6);
        EXPECT_NEAR(glm::length(v), c.speed, 1e-6);
    }
    contact.timing_error = 0.0;
    contact.swing_strength = 1.0;
    contact.velocity = {0, 0, -40};
    contact.normal = {0, 0, -1};
    const DVec3 hardest = batting_physics::response(contact, {0, 0, 40});
    EXPECT_NEAR(glm::length(hardest), 53 * 1.2, 0.01) << "no cap on a timed launch";
}

TEST(Bat, ABattedBallIsFairByWhereItPassesTheBagEndsOrFirstComesDown) {
    const double bag = -BAGS[1].z;  // from home plate, along the middle
    // The foul line is where x equals the distance ahead, so a positive second argument is foul on
    // first base's side and a negative one is fair.
    const auto at = [](double ahead, double beyond_line) { return DVec3(ahead + beyond_line, 0, -ahead); };
    const struct {
        const char* told;
        DVec3 from, to;
        bool ends;
        // Empty means not decided yet. In the first row the ball passes the bag a quarter of the
        // way along, at -0.1 + 0.25 * 0.4 = 0, and on the line counts as fair.
        std::optional<bool> fair;
    } cases[] = {
        {"rolls past first fair, lies foul a step later", at(bag - 0.1, -0.1), at(bag + 0.3, 0.3), false, true},
        {"rolls past first foul, lies fair a step later", at(bag - 0.1, 0.3), at(bag + 0.3, -0.3), false, false},
        {"is foul before the bag, and may come back", at(9, 1), at(10, 1), false, {}},
        {"is fair before the bag, and may go out", at(9, -1), at(10, -1), false, {}},
        {"lies still before the bag", at(10, -1), at(10, -1), true, true},
        {"is picked up foul before the bag", at(9, -1), at(10, 1), true, false},
        {"comes down beyond the bag, fair", at(bag + 9, -1), at(bag + 9, -1), false, true},
        {"comes down beyond the bag, foul", at(bag + 9, 1), at(bag + 9, 1), false, false},
        {"comes down behind the plate", {0.1, 0, 1}, {0.1, 0, 1}, false, {}},
        {"rests there", {0.1, 0, 1}, {0.1, 0, 1}, true, false},
    };
    for (const auto& ball : cases) {
        EXPECT_EQ(ball_rules::judge_fair(ball.from, ball.to, ball.ends), ball.fair) << ball.told;
    }
}

TEST(Bat, FairGroundReachAndWindows) {
    EXPECT_FALSE(batting_physics::fair({0.5, 0, -0.4}));
    EXPECT_TRUE(batting_physics::fair({0.4, 0, -0.4}));
    EXPECT_FALSE(batting_physics::fair({0, 0, 0.01}));
    EXPECT_TRUE(batting_physics::reachable({0.33, 0.8, 0}));
    EXPECT_FALSE(batting_physics::reachable({0.332, 0.8, 0}));
    EXPECT_EQ(batting_physics::timing_window(5, {0, 0.875, 0}), 0.048);
    // The window is the same at 0.34 and at 0.68, so extra sideways distance stops counting by
    // then.
    EXPECT_EQ(batting_physics::timing_window(1, {0.68, 0.875, 0}), batting_physics::timing_window(1, {0.34, 0.875, 0}));
    EXPECT_NEAR(batting_physics::effort_window(0.0), 1.18, 1e-12);
    EXPECT_NEAR(batting_physics::effort_window(0.65), 1.0, 1e-12);
    EXPECT_NEAR(batting_physics::effort_speed(7.0), 1.2, 1e-12);
}

}  // namespace
