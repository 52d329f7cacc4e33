/*
 * Checks how a pitch is agreed on by signs: plan picks kind and target from the count, or
 * choose_kind and choose_target set them by hand and confirm_call completes the call. A later
 * change of target opens it again.
 */
#include "scripts/referee/pitch_signs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

using namespace engine;

TEST(PitchSigns, CallByTheCount) {
    const std::array kinds = {0, 2, 5, 7};
    Random random(3);
    PitchSigns signs;
    int last = -1;
    for (int i = 0; i < 400; ++i) {
        // Runs through the twelve counts in turn. A full count falls in the three-ball branch,
        // which is asked first. last is kept over reset_plate, so an early count must differ from
        // whatever was called just before.
        const int balls = i % 4, strikes = i / 4 % 3;
        signs.reset_plate(PitchSigns::Authority::pitcher);
        EXPECT_FALSE(signs.complete());
        signs.plan(balls, strikes, kinds, random);
        EXPECT_TRUE(signs.complete());
        const auto [kind, at] = signs.called;
        if (balls == 3) {  // one over the middle
            EXPECT_EQ(kind, 0);
            EXPECT_LE(std::abs(at.x), 0.12);
        } else if (strikes == 2) {  // something low that breaks
            EXPECT_NE(kind, 0);
            EXPECT_LE(at.y, 0.67);
        } else {
            EXPECT_NE(kind, last);
            EXPECT_GE(std::abs(at.x), 0.09);
        }
        last = kind;
        // The fingers are the place in his list counted from 1: kind 5 is third in kinds, so three
        // fingers.
        EXPECT_EQ(signs.sign_fingers(kinds), std::ranges::find(kinds, kind) - kinds.begin() + 1);
    }
    const std::array only = {4};
    for (int i = 0; i < 3; ++i) signs.plan(0, 2, only, random);
    EXPECT_EQ(signs.called.kind, 4);
    signs.plan(3, 0, only, random);
    EXPECT_EQ(signs.sign_fingers(only), 0);  // he has no such pitch
}

TEST(PitchSigns, AreGivenAnewAfterEveryChange) {
    PitchSigns signs;
    signs.reset_plate(PitchSigns::Authority::catcher);
    signs.choose_kind(2);
    EXPECT_FALSE(signs.confirm_call());  // where?
    signs.choose_target({-2, 9});
    EXPECT_EQ(signs.called.target, DVec2(-0.6, 1.5));
    EXPECT_TRUE(signs.confirm_call());
    EXPECT_TRUE(signs.complete());
    signs.choose_target({0.2, 0.6});
    EXPECT_FALSE(signs.complete());
    // x is 0.2, so an argument of the same sign reads as inside and the opposite sign as outside.
    EXPECT_EQ(signs.sign_direction(0.9), "몸쪽 낮게");
    EXPECT_EQ(signs.sign_direction(-0.9), "바깥쪽 낮게");
    EXPECT_FALSE(signs.shake_off(2));
    const int64_t serial = signs.call_serial;
    EXPECT_TRUE(signs.shake_off(1));
    EXPECT_EQ(signs.call_serial, serial + 1);
}
