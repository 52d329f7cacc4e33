// The user's throw, from the press to the mitt.
#include <gtest/gtest.h>

#include "scripts/match/match_controls.h"
#include "support/bare_match.h"
#include "support/slide_to_second.h"

TEST(ThrowControl, ALongerPressThrowsHarder) {
    constexpr double DT = 1.0 / 60;
    const auto flight = [](double held) {
        BareMatch bare;
        DemoMatch& match = bare.match();
        slide_to_second(match);
        ThrowControl& control = match.controls->throwing;
        control.select_throw_base(1);
        EXPECT_TRUE(control.begin());
        for (double t = 0; t < held; t += DT) match.advance(DT);
        EXPECT_TRUE(control.release());
        for (double t = 0; t < 2 && !match.field->play.throwing; t += DT) match.advance(DT);
        EXPECT_TRUE(match.field->play.throwing);
        return match.field->play.throw_duration;  // s
    };
    const double weak = flight(0.05), strong = flight(0.7);
    EXPECT_GT(weak, 1.4 * strong);
}
