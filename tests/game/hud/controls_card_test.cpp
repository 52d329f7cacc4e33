#include "scripts/hud/controls_card.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "scripts/profile/demo_profile.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

struct Newcomer : testing::Test {
    const TemporaryFolder folder;
    Tree tree;
    DemoProfile profile;
    HandsSeen hands;
    ControlsCard& card = tree.root().add(std::make_unique<ControlsCard>(profile, [this] { return hands; }));
    Newcomer() { card.begin(); }
    void step(int count = 3) {
        for (int i = 0; i < count; ++i) tree.frame(1.0 / 60);
    }
};

}  // namespace

TEST_F(Newcomer, WhoStandsHasNotWalked) {
    constexpr int SWAYS = 600;
    for (int i = 0; i < SWAYS; ++i) {
        hands.eye.x = i % 2 ? 0.01f : 0;
        hands.look.x = i % 2 ? 0.01f : 0;
        step(1);
    }
    EXPECT_EQ(card.step(), 0);
    for (int i = 0; i < 10; ++i) {
        hands.eye.x += 0.1f;
        step(1);
    }
    EXPECT_EQ(card.step(), 1);
}

// In the field the mouse belongs to the view, and no button can be pressed.
TEST_F(Newcomer, TheLastStepEndsByItselfOnceHeHasBeenOnTheBench) {
    constexpr int LAST = 7;
    while (card.step() < LAST) card.next();
    const auto plays = [&](bool waits) {
        hands.waits = waits;
        step();
    };
    plays(false);
    EXPECT_EQ(card.step(), LAST);
    plays(true);
    EXPECT_EQ(card.step(), LAST);
    plays(false);
    EXPECT_EQ(card.step(), -1);
    EXPECT_TRUE(profile.onboarding_seen());
}
