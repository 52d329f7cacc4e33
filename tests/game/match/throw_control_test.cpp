// The user's throw, from the press to the mitt.
#include <gtest/gtest.h>

#include "scripts/ball/bags.h"
#include "scripts/match/match_controls.h"
#include "support/bare_match.h"
#include "support/slide_to_second.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;

// From the press until the ball has left his hand.
const FieldPlay& throw_ball(DemoMatch& match, double held) {
    // Holds the press for the given seconds, lets go, then allows up to 2 s for the arm to come
    // round. The play returned belongs to the match, so callers must read it while that match
    // lives.
    ThrowControl& control = match.controls->throwing;
    EXPECT_TRUE(control.begin());
    for (double t = 0; t < held; t += DT) match.advance(DT);
    EXPECT_TRUE(control.release());
    for (double t = 0; t < 2 && !match.field->play.throwing; t += DT) match.advance(DT);
    EXPECT_TRUE(match.field->play.throwing);
    return match.field->play;
}

}  // namespace

TEST(ThrowControl, ALongerPressThrowsHarder) {
    // Each throw gets a fresh match, so that only the length of the press differs. The duration is
    // copied out before the match goes.
    const auto flight = [](double held) {
        BareMatch bare;
        DemoMatch& match = bare.match();
        slide_to_second(match);
        match.controls->throwing.select_throw_base(1);
        return throw_ball(match, held).throw_duration;  // s
    };
    const double weak = flight(0.05), strong = flight(0.7);
    // Had the strong throw taken 0.5 s, the weak one would need more than 0.7 s.
    EXPECT_GT(weak, 1.4 * strong);
}

TEST(ThrowControl, GoesToTheSideOfTheBaseThatHeLooksAt) {
    const Vec3 bag(BAGS[1]);
    const auto thrown = [&](double left) {  // degrees beside it
        BareMatch bare;
        bare.preferences().values.throw_lock = false;
        DemoMatch& match = bare.match();
        slide_to_second(match);
        Player& body = match.stage.walker;
        const Vec3 eye = body.camera()->world_position(), way = bag + Vec3(0, 1.3f, 0) - eye;
        // Looks at a point 1.3 m above the bag, swung round the eye by the given angle; positive
        // degrees go left.
        body.set_view(body.world_position(), eye + turn_y(glm::radians(left)) * way);
        const FieldPlay& play = throw_ball(match, 0.3);
        EXPECT_EQ(play.throw_base, 1);
        return play.throw_target;
    };
    // The cross product of the way to the bag with up points to the thrower's right, so a throw
    // turned left must come out negative along it.
    const Vec3 straight = thrown(0), right(glm::normalize(glm::cross(bag - Vec3(0, 0, -38.8f), Vec3(0, 1, 0))));
    EXPECT_LT(glm::dot(thrown(10) - straight, right), -0.07f);
    EXPECT_GT(glm::dot(thrown(-10) - straight, right), 0.07f);
}
