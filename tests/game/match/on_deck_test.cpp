/*
 * Checks the batter who waits on deck: when he is shown, on which side he stands, which hand he
 * bats with, and that his practice swing moves smoothly. The deck gets its Lineup through a
 * callback given to setup() and is then driven by frame_step() alone, without a match around it.
 * The resource root has to be set before the deck is made.
 */
#include "scripts/match/on_deck.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/characters/batter_actor.h"
#include "support/checkout.h"

using namespace engine;

TEST(OnDeck, ShowsWhoBatsNextBesideHisDugout) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    Ballpark park;
    OnDeck::Lineup lineup{.playing = true, .quality = 0, .slot = 8};
    auto& deck = tree.root().make<OnDeck>("OnDeck");
    // The callback captures lineup by reference, so a change made below reaches the deck without
    // another setup().
    deck.setup(park, [&] { return lineup; });
    const auto step = [&] {
        deck.frame_step(1 / 60.0);
        return deck.find_first<BatterActor>();
    };
    EXPECT_FALSE(step() || deck.visible);  // the lowest tier does without him
    lineup.quality = 1;
    const BatterActor& batter = *step();
    EXPECT_TRUE(deck.visible);
    // The product drops the height, which leaves the distance over the ground between his head and
    // the spot.
    EXPECT_LT(glm::distance(batter.head_world() * Vec3(1, 0, 1), deck.spot(true)), 0.8f);
    EXPECT_TRUE(batter.right_handed);

    lineup.top = false;
    lineup.bats_left = true;
    step();
    EXPECT_FALSE(batter.right_handed);  // the human himself
    EXPECT_LT(glm::distance(batter.head_world() * Vec3(1, 0, 1), deck.spot(false)), 0.8f);
    // Once shared is set, the slot decides the hand and bats_left, still true here, no longer
    // does: slot 8 bats right, slot 3 left.
    lineup.shared = true;
    EXPECT_TRUE(lineup.next_bats_right());
    lineup.slot = 3;
    EXPECT_FALSE(lineup.next_bats_right());
}

TEST(OnDeck, SwingsWithoutAJump) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    Ballpark park;
    auto& deck = tree.root().make<OnDeck>("OnDeck");
    deck.setup(park, [] { return OnDeck::Lineup{.playing = true}; });
    deck.frame_step(0);
    const BatterActor& batter = *deck.find_first<BatterActor>();
    Vec3 tip = batter.point(1);
    double most = 0, still = 0;
    // Fourteen seconds of frames, with the way of the bat's tip measured from one to the next.
    for (int frame = 0; frame < 60 * 14; ++frame) {
        deck.frame_step(1 / 60.0);
        const double moved = glm::distance(batter.point(1), tip);
        tip = batter.point(1);
        most = std::max(most, moved);
        // The swing's own time, running 1.05 times as fast as the clock. Between 0.2 and 2.3 the
        // tip may race; outside it may move at most 0.06 in a frame.
        const double t = (deck.clock - OnDeck::SWING_AT) * 1.05;
        if (t < 0.2 || t > 2.3) still = std::max(still, moved);
    }
    EXPECT_GT(most, 0.5);
    EXPECT_LT(still, 0.06);
}
