// The friend sees a pitch that comes in few, late and uneven pictures fly as a ball flies.
#include "scripts/coop/shown_ball.h"

#include <gtest/gtest.h>

#include "engine/core/random.h"
#include "scripts/ball/pitch_physics.h"

using namespace engine;

TEST(ShownBall, NeitherLeapsNorGoesBackWhateverTheLine) {
    constexpr double STEP = 1.0 / 60;
    const DVec3 hand(-0.4, 1.8, -16.2);
    Random random(3);
    for (const double between : {0.09, 0.27, 0.37}) {    // s, from picture to picture
        for (int kind = 0; kind < 6; ++kind) {
            const DVec3 v = pitch_physics::aim_velocity(hand, {0.1, 0.8, 0}, pitch_physics::TYPES[kind].speed, kind);
            ShownBall ball;
            ball.put(Vec3(hand));
            BallState real = pitch_physics::state(hand, v, kind);
            double flown = random.uniform() * between, next = 0, z = hand.z;
            ball_physics::step(real, flown);             // when the first picture is taken
            for (double t = 0; ball.state().p.z < 0 && t < 2; t += STEP) {
                if (t >= next && real.p.z < 0) {
                    ball.fly({.ball = real, .age = flown});
                    const double wait = between * random.range(0.8, 1.25);
                    ball_physics::step(real, wait);
                    flown += wait;
                    next = t + between * random.range(0.8, 1.25);
                }
                const DVec3 before = ball.state().p;
                ball.advance(STEP);
                const DVec3 now = ball.state().p;
                EXPECT_GT(now.z, z) << kind << " " << t;
                EXPECT_LT(glm::distance(now, before), glm::length(v) * STEP * 1.35 + 0.3) << kind << " " << t;
                z = now.z;
            }
            EXPECT_GE(ball.state().p.z, 0) << "it never came";
        }
    }
}

// Off the fence between two pictures: the next one has it far from where it was thought to fly, and on another way.
TEST(ShownBall, GlidesToWhereItHasGoneUnseen) {
    constexpr double STEP = 1.0 / 60;
    ShownBall ball;
    ball.put({7, 6, -98});
    ball.fly({.ball = ball_physics::make_state({7, 6, -98}, {1, 2, -28}), .age = 10});
    for (int i = 0; i < 22; ++i) ball.advance(STEP);
    BallState real = ball_physics::make_state({7, 9, -100}, {1, 3, 12});
    ball.fly({.ball = real, .age = 10.4});
    for (int i = 0; i < 60; ++i) {
        const DVec3 before = ball.state().p;
        ball.advance(STEP);
        const double own = glm::length(ball.state().v) * STEP * 1.35;
        EXPECT_LT(glm::distance(ball.state().p, before), own + 0.25) << i;
    }
    ball_physics::step(real, ball.age() - 10.4);
    EXPECT_LT(glm::distance(ball.state().p, real.p), 0.3);
}

// The news of a block comes while the pitch is still seen on its way.
TEST(ShownBall, FliesOnToWhatHasStoppedIt) {
    constexpr double STEP = 1.0 / 60, FAST = 36;
    ShownBall ball;
    ball.put({0, 1, -8});
    ball.fly({.ball = ball_physics::make_state({0, 1, -8}, {0, -1, FAST}), .age = 10});
    for (int i = 0; i < 4; ++i) ball.advance(STEP);
    BallState real = ball_physics::make_state({0.1, 0.4, 0.7}, {0, 0.5, -2.4});
    ball.fly({.ball = real, .age = 10.3});
    for (int i = 0; i < 18; ++i) {
        const DVec3 before = ball.state().p;
        ball.advance(STEP);
        EXPECT_LT(glm::distance(ball.state().p, before), 1.35 * FAST * STEP) << i;
    }
    ball_physics::step(real, ball.age() - 10.3);
    EXPECT_LT(glm::distance(ball.state().p, real.p), 0.5);
}

TEST(ShownBall, ComesToRestInTheHandThatHasIt) {
    ShownBall ball;
    ball.put({0, 1, -10});
    ball.fly({.ball = ball_physics::make_state({0, 1, -10}, {0, 1, 25}), .age = 0});
    for (int i = 0; i < 20; ++i) ball.advance(1.0 / 60);
    const Vec3 glove(0.2f, 0.9f, 0);
    Vec3 before(ball.state().p);
    for (int i = 0; i < 30; ++i) {
        ball.rest(glove);
        ball.advance(1.0 / 60);
        EXPECT_LT(glm::distance(Vec3(ball.state().p), before), 0.75f);
        before = Vec3(ball.state().p);
    }
    EXPECT_LT(glm::distance(before, glove), 0.01f);
}

// It lay at the fence, was picked up and thrown between two pictures: it did not come from behind the fence.
TEST(ShownBall, IsThrownFromWhereItLay) {
    constexpr double STEP = 1.0 / 60;
    ShownBall ball;
    const DVec3 lies(23.9, ball_physics::RADIUS, -114.6);
    ball.put(Vec3(lies));
    for (const double age : {10.0, 11.4}) {
        const bool thrown = age > 10;
        ball.fly({.ball = thrown ? ball_physics::make_state({23.7, 2.1, -114.5}, {-6, 8, 28})
                                 : ball_physics::make_state(lies, {0, 0, 0}),
                  .age = age, .late = 0.45});
        for (int i = 0; i < (thrown ? 30 : 84); ++i) {
            const DVec3 before = ball.state().p;
            ball.advance(STEP);
            EXPECT_LT(glm::distance(ball.state().p, before), 30 * STEP * 1.35 + 0.25) << thrown << i;
        }
    }
    EXPECT_GT(ball.state().p.z, -110) << "it is on its way";
}

// Back to the pitcher it is no free ball for the match: each picture only says where it was.
TEST(ShownBall, IsThrownThroughTheAirBetweenTheHandsThatHaveIt) {
    constexpr double STEP = 1.0 / 60, BETWEEN = 0.4;     // s
    ShownBall ball;
    ball.put({0, 0.8f, 0.3f});
    for (const Vec3& seen : {Vec3(0, 2.5f, -8), Vec3(0, 2.4f, -16), Vec3(0, 1.7f, -17.8f)}) {
        ball.pass(BETWEEN);
        for (double t = 0; t < BETWEEN; t += STEP) {
            const DVec3 before = ball.state().p;
            ball.rest(seen);
            ball.advance(STEP);
            EXPECT_LT(glm::distance(ball.state().p, before), 0.4) << t;
        }
        EXPECT_LT(glm::distance(ball.state().p, DVec3(seen)), 0.01);
    }
    ball.rest({0.5f, 1.7f, -17.8f});
    EXPECT_EQ(ball.state().p.x, 0.5) << "it stays in the hand that has it, however fast that moves";
}
