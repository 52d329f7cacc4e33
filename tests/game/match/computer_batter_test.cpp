// What the player has chosen is how well the opponents bat.
#include "scripts/match/computer_batter.h"

#include <gtest/gtest.h>

#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/practice/batting.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

struct Swings {
    int count = 0;
    double aside = 0, off = 0;  // m and s, the mean miss
};

// The same pitch on its way to the same batter, again and again.
Swings read(DemoMatch& match, const DVec2& target) {
    constexpr int LOOKS = 2000;
    Batting& batting = match.stage.batting;
    const DVec3 hand = batting.pitch.release.origin;
    const DVec3 velocity = pitch_physics::aim_velocity(hand, DVec3(target, 0), 33, 0);
    // The state of the real ball is overwritten and the match is not advanced between looks, so
    // that each look is at this one pitch.
    batting.ball->state = pitch_physics::state(hand, velocity, 0);
    const PitchCrossing crossing = pitch_physics::crossing_state(batting.ball->state, BattingSwing::PLANE);
    // The moment to start a faultless swing: when the ball reaches the plane of the swing, less
    // the time the bat needs from load to contact.
    const double in_time =
        batting.clock + crossing.time - (BattingSwing::CONTACT - BattingSwing::LOAD) / BattingSwing::RATE;
    Swings swings;
    for (int i = 0; i < LOOKS; ++i) {
        // INFINITY stands for no swing. It is put back before each look, or the swing of the look
        // before would pass for this one.
        batting.pitch.swing_at = INFINITY;
        match.computer_batter->begin_pitch();
        match.computer_batter->advance();
        EXPECT_EQ(match.computer_batter->lets_go(), std::isinf(batting.pitch.swing_at));
        if (match.computer_batter->lets_go()) continue;
        ++swings.count;
        // Divided by the 2000 looks and not by the swings, so a pitch let go adds nothing.
        swings.aside += std::abs(batting.aim.x - crossing.point.x) / LOOKS;
        swings.off += std::abs(batting.pitch.swing_at - in_time) / LOOKS;
    }
    return swings;
}

}  // namespace

TEST(ComputerBatter, OpponentsBatBetterTheHarderItIs) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("SS");
    const Batting& batting = match.stage.batting;
    for (Patience wait; wait(batting.phase != Batting::Phase::incoming);) match.advance(1 / 60.0);
    ASSERT_FALSE(match.user_team_bats());
    std::array<Swings, 3> strikes, balls;
    for (size_t level = 0; level < strikes.size(); ++level) {
        match.difficulty = int(level);
        // Home plate reaches about 0.22 m to either side of its middle, so the pitch at 0 is a
        // strike and the one at 0.38 a ball.
        strikes[level] = read(match, {0, 0.9});
        balls[level] = read(match, {0.38, 0.9});
    }
    for (size_t harder : {1, 2}) {
        // Each step up must cut the miss by more than a fifth: 0.050 s at one level asks for less
        // than 0.040 s at the next.
        EXPECT_LT(strikes[harder].off, 0.8 * strikes[harder - 1].off) << harder;
        EXPECT_LT(strikes[harder].aside, 0.8 * strikes[harder - 1].aside) << harder;
        EXPECT_LT(balls[harder].count, 0.8 * balls[harder - 1].count) << harder << ": he chases";
    }
}
