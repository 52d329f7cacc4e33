/*
 * Pins the generator to fixed output and checks the shape of its draws. The first test compares
 * sequences from equal seeds and one known value; the second draws 20000 times from a fixed seed,
 * so its outcome does not vary between runs.
 */
#include "engine/core/random.h"

#include <cmath>

#include <gtest/gtest.h>

using engine::Random;

// Saved games and scripted runs rest on these very numbers.
TEST(Random, TheSequenceIsTheSameEverywhere) {
    Random random(20261028);
    const uint32_t expected[] = {random.next(), random.next()};
    Random again(20261028);
    EXPECT_EQ(again.next(), expected[0]);
    // Putting back its own state must not disturb the sequence.
    again.set_state(again.state());
    EXPECT_EQ(again.next(), expected[1]);
    Random fixed(1);
    EXPECT_EQ(fixed.next(), 0xa5925a6cu);
}

TEST(Random, RangesHoldTheirEndsAndTheNormalDrawItsSpread) {
    Random random(7);
    bool low = false, high = false;
    double sum = 0, squares = 0;
    for (int i = 0; i < 20000; ++i) {
        const int64_t whole = random.integer(0, 4);
        ASSERT_TRUE(whole >= 0 && whole <= 4);
        low |= whole == 0;
        high |= whole == 4;
        const double real = random.range(-1, 1);
        ASSERT_TRUE(real >= -1 && real < 1);
        const double normal = random.normal(2, 3);
        sum += normal;
        squares += (normal - 2) * (normal - 2);
    }
    EXPECT_TRUE(low && high);
    // The mean of 20000 draws with spread 3 strays by about 3 / sqrt(20000) = 0.02, so 0.1 leaves
    // ample room.
    EXPECT_NEAR(sum / 20000, 2, 0.1);
    EXPECT_NEAR(std::sqrt(squares / 20000), 3, 0.1);
}
