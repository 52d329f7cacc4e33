/*
 * Holds the flight, bounce, roll, wall, roof and launch of the ball to fixed numbers. Most tests
 * make a BallState, move it with ball_physics::step, and look at the state or at the events that
 * the step returns. The park is shared by the whole program, so a test that sets another one
 * relies on the fixture to bring the classic one back. The last test reads a counter that the
 * replaced operator new keeps.
 */
#include "scripts/ball/ball_physics.h"

#include <cstdlib>
#include <new>

#include <gtest/gtest.h>

#include "scripts/ball/pitch_physics.h"

using engine::DVec3;

// Every allocation of this program is counted, to show that a ball needs none. Taken into its callers, half of such a
// pair looks wrong to the compiler.
static size_t allocations = 0;
// malloc may return null for zero bytes, which would look like a failure, so at least one is asked
// for.
void* operator new(size_t size, const std::nothrow_t&) noexcept {
    ++allocations;
    return std::malloc(size ? size : 1);
}
// Goes through the form above, so each allocation is counted once, and throws where that one
// returns null, as plain new must.
void* operator new(size_t size) {
    if (void* memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

constexpr double DT = ball_physics::STEP;

// Runs after each test, also after one that failed halfway, so no test sees the park of another.
struct BallTest : testing::Test {
    ~BallTest() override { ball_physics::configure_stadium("classic"); }
};

// The field lies toward negative z and y is up: 45 m/s at 28.9 degrees give about (0, 21.7,
// -39.4).
DVec3 launch(double speed, double degrees) {
    const double a = degrees * engine::PI / 180.0;
    return {0.0, speed * std::sin(a), -speed * std::cos(a)};
}

// Time and place of the first event of a kind, stepping at the finest step.
struct Seen {
    // Stays at -1 if the event never came, which no expected time comes near.
    double time = -1.0;
    DVec3 at{0.0};
    double speed = 0.0;
};
// Moves the ball itself and counts the time from this call on. A second call goes on where the
// first stopped, so the times have to be added up for the time since the launch.
Seen first(BallState& ball, BallEvent::Kind kind, double limit = 20.0) {
    for (double t = DT; t < limit; t += DT) {
        for (const BallEvent& event : ball_physics::step(ball, DT)) {
            if (event.kind == kind) return {t, event.at, event.speed};
        }
    }
    return {};
}

TEST_F(BallTest, AFlyBallBouncesMeetsTheWallAndRests) {
    BallState ball = ball_physics::make_state({0, 1, 0}, launch(45, 28.9));
    const Seen bounce = first(ball, BallEvent::bounce);
    EXPECT_NEAR(bounce.time, 3.913, 0.01);
    EXPECT_NEAR(bounce.at.z, -109.88, 0.02);
    // The wall is met about 0.87 s after the bounce.
    EXPECT_NEAR(bounce.time + first(ball, BallEvent::wall).time, 4.78, 0.01);
    ball_physics::step(ball, 30.0);
    EXPECT_TRUE(ball.stopped);
    EXPECT_NEAR(ball.p.z, -120.0, 0.1);
    EXPECT_FALSE(ball.out_of_play);
}

TEST_F(BallTest, ABallOverTheWallLeavesPlayAndFliesOn) {
    BallState ball = ball_physics::make_state({0, 1, 0}, launch(50, 35));
    double time = 0.0;
    // The time grows after each step, also after the one in which the ball leaves, so it is the
    // end of that step.
    for (; !ball.out_of_play && time < 10.0; time += DT) ball_physics::step(ball, DT);
    EXPECT_NEAR(time, 4.408, 0.01);
    EXPECT_NEAR(ball.boundary_point.y, 9.92, 0.02);
    // Height is left out: the wall's distance is measured along the ground.
    EXPECT_NEAR(glm::length(DVec3(ball.boundary_point.x, 0, ball.boundary_point.z)), 122.0, 0.01);
    ball_physics::step(ball, 0.5);
    EXPECT_LT(ball.p.z, -123.0);
}

TEST_F(BallTest, TheDomeHoldsTheBall) {
    ball_physics::configure_stadium("dome");
    BallState ball = ball_physics::make_state({0, 1, 0}, launch(60, 80));
    const Seen roof = first(ball, BallEvent::roof);
    EXPECT_NEAR(roof.time, 2.471, 0.01);
    EXPECT_NEAR(roof.at.y, 85.81, 0.02);
    EXPECT_NEAR(roof.at.z, -19.5, 0.05);
    EXPECT_NEAR(roof.speed, 15.7, 0.05);
}

TEST_F(BallTest, ADroppedBallBouncesThreeTimes) {
    BallState ball = ball_physics::make_state({0, 5, -80}, DVec3(0));
    double time = 0.0;
    for (const double expected : {1.012, 1.667, 1.879}) {
        time += first(ball, BallEvent::bounce).time;
        EXPECT_NEAR(time, expected, 0.01);
    }
    ball_physics::step(ball, 2 * DT);
    EXPECT_TRUE(ball.stopped);
    // A ball at rest makes no more events, however long the step.
    EXPECT_TRUE(ball_physics::step(ball, 1.0).empty());
}

TEST_F(BallTest, GroundSlowsARollingBall) {
    const struct {
        DVec3 from, velocity;
        double seconds;
    } cases[] = {{{0, ball_physics::RADIUS, -80}, {0, 0, -5}, 1.06},   // grass
                 {{4, ball_physics::RADIUS, 0}, {-5, 0, 0}, 1.88}};    // dirt round home plate
    for (const auto& c : cases) {
        BallState ball = ball_physics::make_state(c.from, c.velocity);
        // Set by hand, with the centre one radius above the ground, so that only the ground's
        // braking is measured and no bounce.
        ball.rolling = true;
        double time = 0.0;
        for (; !ball.stopped && time < 5.0; time += DT) ball_physics::step(ball, DT);
        EXPECT_NEAR(time, c.seconds, 0.01);
    }
}

TEST_F(BallTest, TheWallTakesMostOfTheSpeed) {
    BallState ball = ball_physics::make_state({0, 2, -121.9}, {10, 3, -20});
    const BallEvents events = ball_physics::step(ball, DT);
    // Must hold before events[0] is read, so it ends the test if it fails.
    ASSERT_EQ(events.size(), 1);
    EXPECT_NEAR(ball.v.z, 20 * 0.228, 0.05);
    EXPECT_NEAR(ball.v.x, 10 * 0.6, 0.05);
    EXPECT_NEAR(ball.v.y, 3.0, 0.1);
    // The speed of the event is that straight into the wall, 20 m/s, and not the whole 22.6 m/s of
    // the ball.
    EXPECT_NEAR(events[0].speed, 20, 0.1);
}

TEST_F(BallTest, APopUpIntoTheStandsIsOutOfPlay) {
    BallState ball = ball_physics::make_state({0, 1, 0}, {4, 25, 8});
    ball_physics::step(ball, 4.5);
    EXPECT_TRUE(ball.out_of_play);
    // Positive z is behind home plate.
    EXPECT_GT(ball.boundary_point.z, 0.0);
}

TEST_F(BallTest, TheStepOfTheCallerDoesNotMatter) {
    BallState fine = ball_physics::make_state({0, 1, 0}, {12, 20, -30}), coarse = fine;
    // Both loops cover 8 s only as long as STEP is 1/240 s.
    for (int i = 0; i < 240 * 8; ++i) ball_physics::step(fine, DT);
    for (int i = 0; i < 30 * 8; ++i) ball_physics::step(coarse, 1.0 / 30.0);
    EXPECT_LT(glm::distance(fine.p, coarse.p), 1e-6);
    EXPECT_EQ(fine.bounces, coarse.bounces);
    const BallState before = fine;
    // Half a microsecond is too short to move the ball at all, so the places must be exactly
    // equal.
    ball_physics::step(fine, 0.0000005);
    EXPECT_EQ(fine.p, before.p);
}

TEST_F(BallTest, ALaunchArrivesInTime) {
    const DVec3 from(-18, 1.6, -32), target(19.3973, 1.2, -19.3973);
    const DVec3 velocity = ball_physics::solve_launch(from, target, 1.2);
    EXPECT_LT(glm::distance(velocity, DVec3(34.84, 5.78, 11.74)), 0.02);
    BallState ball = ball_physics::make_state(from, velocity);
    ball_physics::step(ball, 1.2);
    EXPECT_LT(glm::distance(ball.p, target), 0.01);
    // For the last argument, 0 gives exactly what 1 gives, and 30 what 24 gives.
    EXPECT_EQ(ball_physics::solve_launch(from, target, 1.2, 0), ball_physics::solve_launch(from, target, 1.2, 1));
    EXPECT_EQ(ball_physics::solve_launch(from, target, 1.2, 30), ball_physics::solve_launch(from, target, 1.2, 24));
}

TEST_F(BallTest, DirtAndGrassLieWhereTheyShould) {
    // Pairs such as 5.3 and 5.5 stand on both sides of an edge, so a small shift of the dirt is
    // noticed.
    const struct {
        double x, z;
        bool dirt;
    } cases[] = {{0, 0, true},       {0, 5.3, true},    {0, 5.5, false},   {0, -19.4, true},  {0, -12, false},
                 {19.4, -19.4, true}, {0, -38.8, true}, {0, -49, false},   {0, -17.98, true}, {30, -18, false}};
    for (const auto& c : cases) EXPECT_EQ(ball_physics::is_dirt(c.x, c.z), c.dirt) << c.x << " " << c.z;
    EXPECT_NEAR(ball_physics::ground_height(0.5, -17.9832), 0.266, 1e-9);
    EXPECT_EQ(ball_physics::ground_height(0, -15.3), 0.0);
}

TEST_F(BallTest, NothingIsAllocated) {
    ball_physics::configure_stadium("dome");
    BallState warm = ball_physics::make_state({0, 1, 0}, launch(45, 28.9));
    // Has to come before the count is read, since this first step does work that later ones do not
    // repeat.
    ball_physics::step(warm, DT);  // traces the park's wall once
    const size_t before = allocations;
    // The second launch is the one that meets the roof in the dome test. No check stands inside
    // the loop, as the test library may allocate memory itself.
    for (const DVec3& velocity : {launch(45, 28.9), launch(60, 80), launch(50, 35), DVec3(20, 10, 10)}) {
        BallState ball = ball_physics::make_state({0, 1, 0}, velocity);
        ball_physics::step(ball, 15.0);
    }
    pitch_physics::aim_velocity({-0.5, 1.8, -16.9}, {0, 0.875, 0}, 36.7, 12);
    EXPECT_EQ(allocations, before);
}

}  // namespace
