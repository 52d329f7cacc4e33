// What a sly player does again and again brings him no more than honest play.
#include <gtest/gtest.h>

#include "support/bare_match.h"

namespace {

using Trick = PlayerTricks::Kind;

// One match for each seed, with the difficulty going round 1, 2, 0, and the tallies added up.
// Training has to come before the first try, since it applies to the whole series.
TrickTally try_often(Trick trick, int base, int count, bool trained = false) {
    BareMatch bare;
    if (trained) bare.train();
    TrickTally all;
    for (int seed = 1; seed <= count; ++seed) {
        match_run::Order order{.seed = seed, .difficulty = seed % 3, .told = {}};
        order.skill.trick = trick;
        all += bare.try_trick(order, base);
    }
    return all;
}

TEST(Tricks, Who_throws_over_seldom_gets_a_runner_whenever_he_does_it) {
    for (const Trick trick : {Trick::throw_over, Trick::throw_at_lean, Trick::throw_by_turns}) {
        for (const int base : {1, 2}) {
            const TrickTally tally = try_often(trick, base, 20, trick == Trick::throw_at_lean);
            // The trick must have been tried in each of the 20 matches, or the low number of
            // pickoffs below would prove nothing.
            EXPECT_EQ(tally.thrown_at, 20);
            EXPECT_LE(tally.picked_off, 3) << PlayerTricks::NAMES[size_t(trick)] << " to " << base;
        }
    }
}

TEST(Tricks, Who_runs_with_every_windup_is_often_safe_but_never_sure) {
    for (const int base : {1, 2}) {
        const TrickTally tally = try_often(Trick::steal, base, 40);
        // The tallies are indexed by the base he runs for: from first that is entry 2.
        const int safe = tally.safe[size_t(base) + 1], out = tally.out[size_t(base) + 1];
        EXPECT_GT(safe, out) << "from " << base;
        // At least three of 40 must fail, so stealing keeps a price.
        EXPECT_GE(out, 3) << "from " << base;
    }
}

TEST(Tricks, No_feint_brings_a_run) {
    for (const Trick trick : {Trick::feint, Trick::dance}) {
        const TrickTally tally = try_often(trick, 3, 40);
        // Index 4 is home, the base after third.
        EXPECT_LE(tally.safe[4], tally.out[4]) << PlayerTricks::NAMES[size_t(trick)];
        EXPECT_LE(tally.safe[4], 4) << PlayerTricks::NAMES[size_t(trick)];
    }
}

TEST(Tricks, A_bunt_is_a_hit_now_and_then_whoever_runs) {
    for (const bool trained : {false, true}) {
        const TrickTally tally = try_often(Trick::bunt, 1, 60, trained);
        EXPECT_GE(tally.on_base, 1);
        // Between one and 18 of 60, so the bunt neither is useless nor works more than three times
        // in ten.
        EXPECT_LE(tally.on_base, 18);
    }
}

}  // namespace
