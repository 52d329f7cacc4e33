/*
 * Checks how much breath a pitcher wins back while his side bats and between his own pitches.
 * sync_half sets the half and whether his side is at bat, pitch_released opens new waiting time,
 * and advance pays out by phase; runners and completed plates add lump sums. Limits hold the gains
 * down.
 */
#include "scripts/referee/pitcher_recovery.h"

#include <gtest/gtest.h>

#include "engine/io/record.h"

namespace {

// Adds up what 60 steps a second yield. The number of steps is rounded, since a product just under
// a whole number would otherwise lose one.
double rest(PitcherRecovery& recovery, MatchPhase phase, double seconds) {
    double gained = 0;
    for (int step = 0; step < int(std::round(seconds * 60)); ++step) gained += recovery.advance(1.0 / 60, phase, true);
    return gained;
}

TEST(PitcherRecovery, TheBenchGivesBreathUpToTheHalfsCap) {
    PitcherRecovery recovery;
    recovery.sync_half(1, true);
    recovery.pitch_released(1);
    EXPECT_NEAR(rest(recovery, MatchPhase::ready, 10), 3 * 0.075, 1e-9) << "no more than 3 s of waiting count";
    // 30 s are spent and 20 count, which makes 1.5; the two phases draw on one budget.
    EXPECT_NEAR(rest(recovery, MatchPhase::pitch, 15) + rest(recovery, MatchPhase::live, 15), 20 * 0.075, 1e-9);
    EXPECT_EQ(rest(recovery, MatchPhase::finished, 5), 0);

    EXPECT_EQ(recovery.runner_reached(7), 1.5);
    EXPECT_EQ(recovery.runner_reached(7), 0) << "he counts once";
    EXPECT_EQ(recovery.plate_completed(7), 1.5) << "but as a plate as well";
    recovery.pitch_released(2);
    EXPECT_NEAR(rest(recovery, MatchPhase::ready, 1), 0.075 * 1.12, 1e-9) << "a man on base quickens it";

    // Thirty plates at 1.5 ask for 45, enough to run into the cap, and the sum stops exactly on
    // it.
    for (int id = 10; id < 40; ++id) recovery.plate_completed(id);
    EXPECT_EQ(recovery.half_recovered, PitcherRecovery::HALF_CAP);
    EXPECT_EQ(rest(recovery, MatchPhase::live, 1), 0);
    recovery.sync_half(3, true);
    EXPECT_EQ(recovery.plate_completed(7), 1.5) << "another half";
}

TEST(PitcherRecovery, BetweenHisOwnPitchesHeGetsALittle) {
    PitcherRecovery recovery;
    recovery.sync_half(0, false);
    EXPECT_EQ(rest(recovery, MatchPhase::ready, 5), 0) << "nothing before the first pitch";
    recovery.pitch_released(1);
    EXPECT_EQ(rest(recovery, MatchPhase::live, 5), 0);
    EXPECT_NEAR(rest(recovery, MatchPhase::between, 10), 0.4, 1e-9);
    recovery.pitch_released(1);
    EXPECT_EQ(rest(recovery, MatchPhase::ready, 5), 0) << "the same pitch told twice";
    EXPECT_EQ(recovery.runner_reached(1) + recovery.plate_completed(1), 0) << "runners of the others";
    // The 0.4 won between pitches is kept apart from the half's total.
    EXPECT_EQ(recovery.half_recovered, 0);
}

TEST(PitcherRecovery, GoesOnAsSavedAndBelievesNothingElse) {
    PitcherRecovery recovery;
    recovery.sync_half(4, true);
    recovery.pitch_released(30);
    recovery.runner_reached(5);
    rest(recovery, MatchPhase::ready, 2);
    PitcherRecovery resumed;
    resumed.restore(recovery.snapshot());
    EXPECT_EQ(resumed.snapshot(), recovery.snapshot());
    EXPECT_EQ(resumed.runner_reached(5), 0);
    // Two of the 3 s of waiting were used before the snapshot, so one second is left to pay.
    EXPECT_NEAR(rest(resumed, MatchPhase::ready, 5), 0.075 * 1.12, 1e-9);

    engine::Record damaged = recovery.snapshot();
    damaged["half_recovered"] = std::nan("");
    damaged["defensive_budget"] = 1e9;
    damaged["ready_seconds"] = -INFINITY;
    damaged["reached"] = engine::Record({{int64_t(-3), true}, {"5", true}, {int64_t(6), false}, {int64_t(8), true}});
    damaged["offense"] = false;
    resumed.restore(damaged);
    EXPECT_EQ(resumed.half_recovered, 0);
    EXPECT_NEAR(rest(resumed, MatchPhase::ready, 60), 0.4, 1e-9);
    // The half number is the saved one, so the restored set of runners stays: 8 was marked true
    // and has had his turn, 6 was marked false and still counts.
    resumed.sync_half(4, true);
    EXPECT_EQ(resumed.runner_reached(8), 0);
    EXPECT_EQ(resumed.runner_reached(6), 1.5);
}

}  // namespace
