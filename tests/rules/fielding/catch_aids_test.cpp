/*
 * Checks the three aids for a human fielder: the catch ring, the slow motion and the balls that
 * turn his way. The first two keep state between calls, so the order of advance, press and query
 * matters in their tests. Balls are placed by running a free fall backwards from the glove, which
 * makes the time to arrival known. The turned balls are drawn at random and are therefore judged
 * over many seeds.
 */
#include <gtest/gtest.h>

#include "scripts/fielding/catch_timing.h"
#include "scripts/fielding/fielding_focus.h"
#include "scripts/fielding/fielding_opportunities.h"

using engine::DVec3;

namespace {

constexpr double DEGREES = engine::PI / 180.0;
const DVec3 GLOVE(0, 1.2, -30);

// A ball that would be at the glove in so many seconds, less what it falls; aside by the offset.
DVec3 ball_before(double seconds, const DVec3& velocity, const DVec3& aside = DVec3(0)) {
    // At speed v the ball moves v * s and falls 4.9 * s * s, so both are undone here. With 0.2 s
    // left and the velocity of the first test, it starts at z = -26 and y = 0.996.
    return GLOVE + aside - velocity * seconds + DVec3(0, 4.9 * seconds * seconds, 0);
}

TEST(CatchTiming, TheRingClosesAndThePressCounts) {
    const DVec3 velocity(0, 2, -20);
    const struct {
        double before;
        bool showing, arms;
    } cases[] = {{1.2, false, false}, {1.1, true, false}, {0.4, true, false}, {0.2, true, true}, {0.05, true, true}};
    for (const auto& c : cases) {
        CatchTiming timing;
        timing.advance(0.0, ball_before(c.before, velocity), velocity, GLOVE, true);
        EXPECT_EQ(timing.showing, c.showing) << c.before;
        // The ring shrinks in step with the time left, starting 1.1 s ahead: at 0.4 s it is 0.4 /
        // 1.1 = 0.364. While hidden it reads as full size.
        EXPECT_NEAR(timing.ring(), c.showing ? c.before / 1.1 : 1.0, 1e-9);
        // A press counts at 0.2 s but not at 0.4 s, although the ring is already showing then.
        timing.press();
        EXPECT_EQ(timing.radius_bonus(), c.arms ? 0.12 : 0.0) << c.before;
        // The press is still good after 0.45 s, even with no ball to follow. The late case below
        // waits 0.47 s and loses it.
        timing.advance(0.45, {}, {}, {}, false);
        EXPECT_EQ(timing.caught(), c.arms);
        EXPECT_EQ(timing.feedback, c.arms ? "퍼펙트 캐치" : "");
        // Asking uses up the catch, so it can't be rewarded twice.
        EXPECT_FALSE(timing.caught()) << "once";
    }
    CatchTiming late;
    late.advance(0.0, ball_before(0.2, velocity), velocity, GLOVE, true);
    late.press();
    late.advance(0.47, {}, {}, {}, false);
    EXPECT_FALSE(late.caught());
}

TEST(CatchTiming, ARollerComesStraight) {
    CatchTiming timing;
    timing.advance(0.0, {0, 0.04, -20}, {0, 0, -10}, {0, 0.04, -25}, true);
    EXPECT_NEAR(timing.miss, 0.0, 1e-9);
    // The ball is on the ground, so no fall is reckoned: 5 m at 10 m/s makes 0.5 s.
    EXPECT_NEAR(timing.eta, 0.5, 1e-9);
    // Only 0.42 s away, well within the ring's time, so it is the low speed alone that hides it.
    timing.advance(0.0, {0, 0.04, -20}, {0, 0, -1.2}, {0, 0.04, -20.5}, true);
    EXPECT_FALSE(timing.showing) << "too slow";
}

TEST(FieldingFocus, OneSlowMotionAPlay) {
    FieldingFocus focus;
    const DVec3 velocity(0, 1, -25);
    EXPECT_TRUE(focus.difficult_approach(ball_before(0.25, velocity, {0.8, 0, 0}), velocity, GLOVE));
    EXPECT_FALSE(focus.difficult_approach(ball_before(0.25, velocity), velocity, GLOVE)) << "straight into the glove";
    EXPECT_FALSE(focus.difficult_approach(ball_before(0.6, velocity, {0.8, 0, 0}), velocity, GLOVE)) << "not yet";

    constexpr double DT = 0.01;
    double slow = 0.0, time = 0.0, least = 1.0;
    for (; time < 2.0; time += DT) {
        const double scale = focus.advance(DT, true, true, false, true);
        slow += scale < 1.0 ? DT : 0.0;
        least = std::min(least, scale);
    }
    EXPECT_DOUBLE_EQ(least, FieldingFocus::SCALE);
    // About 0.53 s in all, though slow motion is asked for in every step of the two seconds. The
    // allowance is one and a half steps.
    EXPECT_NEAR(slow, 0.42 + 0.45 / 4, 0.015);
    EXPECT_FALSE(focus.difficult_approach(ball_before(0.25, velocity, {0.8, 0, 0}), velocity, GLOVE)) << "used";
    // This call ends the play and gives the slow motion back. In the last call the first flag
    // stays true, so the play goes on and used remains set.
    focus.advance(DT, false, false, false, false);
    EXPECT_LT(focus.advance(DT, true, true, false, true), 1.0) << "the next play has its own";
    EXPECT_EQ(focus.advance(DT, true, false, false, false), 1.0) << "switched off: full speed at once";
    EXPECT_TRUE(focus.used);
}

DVec3 batted(double spray, double launch, double speed = 35.0) {
    return DVec3(std::sin(spray * DEGREES) * std::cos(launch * DEGREES), std::sin(launch * DEGREES),
                 -std::cos(spray * DEGREES) * std::cos(launch * DEGREES)) * speed;
}
DVec3 defender(double bearing, double distance) {
    return {std::sin(bearing * DEGREES) * distance, 0, -std::cos(bearing * DEGREES) * distance};
}

TEST(Opportunities, SomeBallsTurnTowardsTheHuman) {
    const struct {
        const char* what;
        const char* role;
        double spray, launch, bearing, distance;
        int need;
        bool may_turn;
        double turn;  // degrees, give or take the aim's scatter
    } cases[] = {
        {"20 degrees off", "SS", 0, 10, -20, 35, 1, true, -16},
        {"30 degrees off, little need", "SS", 0, 10, -30, 35, 1, false, 0},
        {"30 degrees off, more need", "SS", 0, 10, -30, 35, 2, true, -30},
        {"no need", "SS", 0, 10, -10, 35, 0, false, 0},
        {"a high fly", "CF", 10, 50, 0, 90, 2, true, -10},
        {"a pop-up", "CF", 10, 53, 0, 90, 2, false, 0},
        {"playing in", "1B", 10, 10, 30, 10, 3, false, 0},
        {"a pitcher", "P", 10, 10, 0, 18, 3, false, 0},
        {"a foul ball", "3B", -46, 10, -40, 30, 3, false, 0},
        {"never beyond the line", "3B", -30, 10, -49, 30, 3, true, -11},
    };
    for (const auto& c : cases) {
        int turned = 0;
        for (int seed = 0; seed < 200; ++seed) {
            engine::Random random(seed);
            const DVec3 before = batted(c.spray, c.launch), at = defender(c.bearing, c.distance);
            const DVec3 after = fielding_opportunities::launch_velocity({}, before, at, c.role, 1, random, c.need);
            // A ball left alone comes back bit for bit the same, so an exact comparison tells the
            // two apart.
            if (after == before) continue;
            ++turned;
            const double spray = std::atan2(after.x, -after.z) / DEGREES;
            // The aim scatters by up to 0.1 radian, about 5.7 degrees. For the last row that alone
            // would allow -46.7, so the next check holds the ball inside the line.
            ASSERT_NEAR(spray - c.spray, c.turn, 0.1 / DEGREES + 0.01) << c.what;
            ASSERT_LE(std::abs(spray), 44.001);
            ASSERT_NEAR(glm::length(after), 35.0, 1e-9);
            // The turn is about the vertical axis: height and speed of the hit stay as they were.
            ASSERT_EQ(after.y, before.y);
        }
        EXPECT_EQ(turned > 60, c.may_turn) << c.what;
        // With a need of 1, a ball that may turn does so for 61 to 119 of the 200 seeds, so it
        // remains a matter of chance.
        EXPECT_LT(turned, c.need == 1 ? 120 : 200) << c.what;
    }
    EXPECT_TRUE(fielding_opportunities::toward({}, batted(10, 10), defender(18, 30)));
    EXPECT_FALSE(fielding_opportunities::toward({}, batted(10, 10), defender(20, 30)));
}

}  // namespace
