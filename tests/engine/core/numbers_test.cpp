/*
 * Checks that take_number cuts one number off the front of the view it is given, and leaves the
 * view alone where there is none or one too large for a float.
 */
#include "engine/core/numbers.h"

#include <gtest/gtest.h>

TEST(Numbers, AreReadOneAfterTheOther) {
    std::string_view text = "-1.5.25-3e2+4.1em";
    for (const float expected : {-1.5f, 0.25f, -300.0f, 4.1f}) EXPECT_EQ(engine::take_number(text), expected);
    EXPECT_EQ(text, "em");
    for (const std::string_view none : {"", "-", ".", "+.e1", "e5", "inf", "nan", "1e999"}) {
        std::string_view left = none;
        EXPECT_FALSE(engine::take_number(left)) << none;
        EXPECT_EQ(left, none);
    }
}
