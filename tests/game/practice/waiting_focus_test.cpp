/*
 * Tries how the view closes in on home while a pitcher waits and how it is given back. The tests
 * change a bare camera and one Pitcher between runs, then read fov and focused.
 */
#include "scripts/practice/waiting_focus.h"

#include <gtest/gtest.h>

using namespace engine;

namespace {

struct Waiting : testing::Test {
    Camera eyes;
    WaitingFocus focus;
    WaitingFocus::Pitcher pitcher{.camera = &eyes, .ready = true};

    Waiting() {
        eyes.fov = 70;
        eyes.set_position({0, 1.9f, -18});
        look(0);
    }
    void look(double aside) {  // degrees past home
        eyes.look_at(HOME);
        eyes.set_basis(turn_y(aside * PI / 180) * eyes.transform().basis);
    }
    void run(double seconds) {
        // The 1e-6 keeps rounding from adding a step: 0.39 s are 39 steps.
        for (double t = 0; t < seconds - 1e-6; t += 0.01) focus.advance(pitcher, 0.01);
    }
    static constexpr Vec3 HOME{0, 0.85f, 0};
};

}  // namespace

TEST_F(Waiting, BringsHomeNearUntilHeReallyMoves) {
    run(0.39);
    EXPECT_EQ(eyes.fov, 70);
    run(3);
    EXPECT_NEAR(eyes.fov, WaitingFocus::LENS, 0.1);
    pitcher.stick = {0.5f, 0};
    run(0.15);
    pitcher.stick = {0, 0};
    run(0.5);
    EXPECT_TRUE(focus.focused);
    pitcher.wanted = false;
    run(0.2);
    EXPECT_FALSE(focus.focused);
    run(3);
    EXPECT_EQ(eyes.fov, 70);
}

TEST_F(Waiting, FollowsAGlanceAsideButDoesNotBeginThere) {
    look(30);
    run(1);
    EXPECT_FALSE(focus.focused);
    look(0);
    run(1);
    look(30);
    run(1);
    EXPECT_TRUE(focus.focused);
    // Thirty degrees aside are too far to begin but not too far to stay; 34 end it.
    look(34);
    run(0.3);
    EXPECT_FALSE(focus.focused);
}

TEST_F(Waiting, GivesTheViewBackAtOnce) {
    run(2);
    pitcher.ready = false;
    run(0.01);
    EXPECT_FALSE(focus.focused);
    pitcher.ready = true;
    run(2);
    Camera another;
    another.fov = 50;
    another.set_transform(eyes.transform());
    // The first camera must get its own 70 back, though the focus now works on the other, whose 50
    // returns when no camera is left.
    pitcher.camera = &another;
    run(2);
    EXPECT_EQ(eyes.fov, 70);
    EXPECT_LT(another.fov, 35);
    pitcher.camera = nullptr;
    run(0.01);
    EXPECT_EQ(another.fov, 50);
}
