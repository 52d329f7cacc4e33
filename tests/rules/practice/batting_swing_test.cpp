/*
 * Drives a BattingSwing by hand and checks how its pose moves, when the bat can meet a ball, and
 * how fast the ball leaves. Ball states come from the pitch physics, while contacts are made up,
 * so each test varies one thing at a time. A swing or bunt has to be started before meet() can
 * report anything.
 */
#include "scripts/practice/batting_swing.h"

#include <gtest/gtest.h>

#include "scripts/ball/pitch_physics.h"

using namespace engine;

namespace {

BallState pitch_to(const DVec3& target) {
    const DVec3 from(-0.43, 1.75, -16.7);
    return pitch_physics::state(from, pitch_physics::aim_velocity(from, target, 36, 0), 0);
}

BatContact contact_at(double u) {
    BatContact contact;
    contact.u = u;
    contact.velocity = {0, 0, -30};
    contact.normal = {0, 0, -1};
    return contact;
}

}  // namespace

TEST(BattingSwing, NeverJumpsHoweverEarlyOrLateItBegins) {
    constexpr double DT = 1.0 / 240;
    // Begins below 1.52 come before the release, so swing() gets no ball; later ones get the ball
    // in flight.
    for (const double begin :
         {0.1, 0.5, 1.0, 1.53, 1.75, 1.85, 1.9, 1.95, 1.975}) {  // s of the pitch, released at 1.52
        BattingSwing swing;
        swing.batter.difficulty = 0;
        BallState ball = pitch_to({0.15, 0.7, 0});
        double last = 0;
        DVec3 hands = swing.hand_offset({0, 0.95});
        for (double clock = 0; clock < 4; clock += DT) {
            if (clock > 1.52) ball_physics::step(ball, DT);
            swing.advance(DT);
            if (!swing.swung && clock >= begin)
                swing.swing(clock, {0, 0.95}, clock > 1.52 ? &ball : nullptr, 2, {0, 0.8, -0.3});
            const double time = swing.pose_time(clock);
            const DVec3 reach = swing.hand_offset({0, 0.95});
            EXPECT_GE(time, last - 1e-9) << begin << " at " << clock;
            // One step is 1/240 s, so 0.05 lets the pose run at most 12 times as fast as the clock
            // while it catches up.
            EXPECT_LT(time - last, 0.05) << begin << " at " << clock;
            EXPECT_LT(glm::distance(hands, reach), 0.16) << begin << " at " << clock;
            last = time;
            hands = reach;
        }
        EXPECT_DOUBLE_EQ(last, BattingSwing::END);
    }
}

TEST(BattingSwing, MeetsTheBallOnlyWhileTheBatComesThrough) {
    BattingSwing swing;
    // The bat stands still across the ball's path from z -0.5 to -0.1, so only the pose time
    // decides.
    const BattingSwing::Bat bat{{-0.6, 0.9, -0.3}, {0.2, 0.9, -0.3}};
    const auto meets = [&](double time) {
        swing.sample_time = time;
        return swing.meet({0, 0.9, -0.5}, {0, 0.9, -0.1}, bat, bat, 1.0 / 120).has_value();
    };
    EXPECT_FALSE(meets(0.66));  // nobody swung
    swing.bunt(1);
    EXPECT_TRUE(meets(0.48));
    EXPECT_TRUE(meets(0.9));
    EXPECT_FALSE(meets(0.47));
    EXPECT_FALSE(meets(0.91));
}

TEST(BattingSwing, BuntsSoftlyAndHitsNothingBeyondTheFastest) {
    BattingSwing swing;
    swing.bunt(1);
    const auto speed = [&](double u) { return glm::length(swing.launch(contact_at(u), {0, -2, 34})); };
    EXPECT_NEAR(speed(0.74), 4.2, 1e-9);
    EXPECT_NEAR(speed(0.4), 8.5, 1e-9);
    EXPECT_LT(swing.launch(contact_at(0.74), {0, -2, 34}).z, 0);  // back into the field, and down
    EXPECT_LT(swing.launch(contact_at(0.74), {0, -2, 34}).y, 0);
    swing.batter.short_grip = true;
    EXPECT_NEAR(speed(0.74), 4.2 * 0.92, 1e-9);

    // Replacing the whole batter also drops the short grip set above.
    swing.batter = {.difficulty = 0, .strength = 1, .contact = 1.4, .power = 1.4};
    const BallState ball = pitch_to({0, 0.875, 0});
    swing.swing(1.52, {0, 0.95}, &ball, 2, {});
    BatContact best = contact_at(0.74);
    best.velocity = {0, 0, -60};
    // Set after swing(), so the launch is computed for perfect timing.
    swing.timing_error = 0;
    EXPECT_NEAR(glm::length(swing.launch(best, {0, -2, 40})), 55, 1e-9);
    // Less power falls below 55, so 55 above is a ceiling and not a constant.
    swing.batter.power = 0.75;
    EXPECT_LT(glm::length(swing.launch(best, {0, -2, 40})), 55);
}
