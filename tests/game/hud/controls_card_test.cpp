/*
 * Drives the card that teaches a newcomer the controls. The tests write into hands what he does,
 * run a few frames so that the card reads it through its callback, and then look at the step it
 * has reached, which is -1 once it is over. Steps can also be skipped with next().
 */
#include "scripts/hud/controls_card.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "scripts/hud/match_layout.h"
#include "scripts/profile/demo_profile.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

constexpr int THROW = 5, LAST = 7;

struct Newcomer : testing::Test {
    const TemporaryFolder folder;
    Tree tree;
    DemoProfile profile;
    HandsSeen hands;
    // The callback returns the fixture's current hands, so a change shows at the next frame that
    // asks for them.
    ControlsCard& card = tree.root().add(std::make_unique<ControlsCard>(profile, [this] { return hands; }));
    Newcomer() { card.begin(); }
    void step(int count = 3) {
        for (int i = 0; i < count; ++i) tree.frame(1.0 / 60);
    }
};

}  // namespace

TEST_F(Newcomer, WhoStandsHasNotWalked) {
    // Ten seconds of swaying by 1 cm add up to about 6 m of path, yet he is never more than 1 cm
    // from where he began. Adding up the path would end the step wrongly.
    constexpr int SWAYS = 600;
    for (int i = 0; i < SWAYS; ++i) {
        hands.eye.x = i % 2 ? 0.01f : 0;
        hands.look.x = i % 2 ? 0.01f : 0;
        step(1);
    }
    EXPECT_EQ(card.step(), 0);
    // Now 1 m in one direction, which ends the first step and no more than that.
    for (int i = 0; i < 10; ++i) {
        hands.eye.x += 0.1f;
        step(1);
    }
    EXPECT_EQ(card.step(), 1);
}

// In the field the mouse belongs to the view, and no button can be pressed.
TEST_F(Newcomer, TheLastStepEndsByItselfOnceHeHasBeenOnTheBench) {
    while (card.step() < LAST) card.next();
    const auto plays = [&](bool waits) {
        hands.waits = waits;
        step();
    };
    // Playing alone does not end the step, nor does arriving on the bench; it takes the return to
    // play after the bench.
    plays(false);
    EXPECT_EQ(card.step(), LAST);
    plays(true);
    EXPECT_EQ(card.step(), LAST);
    plays(false);
    EXPECT_EQ(card.step(), -1);
    EXPECT_TRUE(profile.onboarding_seen());
}

// He is told how to read the gauge while he looks at it.
TEST_F(Newcomer, TheCardLeavesTheThrowGaugeInSight) {
    while (card.step() < THROW) card.next();
    for (const Vec2 window : {Vec2(640, 360), {960, 540}, {1024, 768}, {2400, 1080}, {1600, 900}}) {
        tree.window_size = window;
        // The smaller ratio sets the scale, so the view is at least 1600 by 900: a window of 1024
        // x 768 gives 1600 x 1200, and one of 2400 x 1080 gives 2000 x 900.
        tree.view_size = window / std::min(window.x / 1600, window.y / 900);
        tree.view_resized.emit();
        const Rect gauge = MatchLayout::make(card.size(), card.pixel(), ControlPreferences()).throw_panel;
        float lowest = 0;
        // y grows downwards, so the greatest end is the lowest edge of the card's parts. It has to
        // stay more than 12 above the gauge.
        for (const Control* part : card.all<Control>()) lowest = std::max(lowest, part->rect().end().y);
        EXPECT_LT(lowest + 12, gauge.position.y) << window.x << " x " << window.y;
    }
}
