/*
 * Lets a simulated player walk and dive over a floor and counts the marks he leaves on the ground.
 * The fixture builds a tree with the floor, the walker and the presence node that follows him;
 * walk() drives physics and frames in turn, and marks() reads the outcome from the instances of a
 * MultiMesh. The node asks a callback for the state of the world, and that callback returns the
 * fixture's own field, so a test can change the world in the midst of a walk.
 */
#include "scripts/runtime/field_presence.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "scripts/characters/player.h"
#include "support/checkout.h"

using namespace engine;

namespace {

struct Traces : testing::Test {
    Tree tree;
    Player* walker = nullptr;
    FieldPresence* presence = nullptr;
    FieldPresence::World world{true, false, 1};

    Traces() {
        files::set_resource_root(checkout::folder());
        tree.root().make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        walker = &tree.root().make<Player>("Walker");
        walker->finish_loading();
        presence = &tree.root().make<FieldPresence>("Presence");
        presence->setup(*walker, [this] { return world; });
    }
    void walk(Vec2 stick, double seconds) {
        walker->steer(stick);
        for (double t = 0; t < seconds; t += 1.0 / 60) {
            tree.physics_tick(1.0 / 60);
            tree.frame(1.0 / 60);
        }
    }
    int marks(float kind) const {
        int count = 0;
        // An instance counts as a mark while custom.w is above zero. custom.y tells the kinds
        // apart: 0 for a footprint, 0.65 for the trail of a dive.
        for (const auto& mark : presence->find_first<MultiMesh>("Marks")->instances())
            count += mark.custom.w > 0 && mark.custom.y == kind;
        return count;
    }
};

}  // namespace

TEST_F(Traces, ClayTakesFootprintsAndGrassDoesNot) {
    walker->set_view({-18, 0.1f, -32}, {0, 1.6f, 0});  // a shortstop's place
    walk({0, 0}, 0.5);
    EXPECT_EQ(presence->step_number, 0);
    walk({0.4f, 0}, 2);
    const int steps = presence->step_number;
    EXPECT_GT(steps, 1);
    EXPECT_EQ(marks(0), steps);
    presence->clear_tracks();
    EXPECT_EQ(marks(0), 0);

    walker->set_view({0, 0.1f, -90}, {0, 1.6f, 0});  // far away on the lawn: no step for the leap
    walk({0, -1}, 2);
    // clear_tracks() takes the marks away but not the count of steps, which goes on from its old
    // value even where no print is left.
    EXPECT_GT(presence->step_number, steps);
    EXPECT_EQ(marks(0), 0);
    world.replaying = true;
    const int before = presence->step_number;
    walk({0, -1}, 1);
    EXPECT_EQ(presence->step_number, before);
}

TEST_F(Traces, AFielderWhomAMatchStepsLeavesThemToo) {
    walker->step_from_outside(true);
    walker->set_view({-18, 0.1f, -32}, {0, 1.6f, 0});
    walker->steer({0.4f, 0});
    // The walker's own steps are called by hand for 120 / 60 = 2 seconds; the tree gets frames but
    // no physics ticks.
    for (int i = 0; i < 120; ++i) {
        walker->physics_step(1.0 / 60);
        walker->frame_step(1.0 / 60);
        tree.frame(1.0 / 60);
    }
    EXPECT_GT(marks(0), 1);
}

TEST_F(Traces, ADiveDrawsATrailAndTheOldestMarkGivesWay) {
    walker->set_view({-18, 0.1f, -32}, {0, 1.6f, 0});
    walk({0, -1}, 0.5);
    ASSERT_TRUE(walker->start_dive(CatchKind::dive_forward, 0));
    walk({0, 0}, 2.5);
    EXPECT_GE(marks(0.65f), 2);
    // As many stamps as there are places use up all of them, so the trail of the dive must be gone
    // and footprints alone remain.
    for (int i = 0; i < FieldPresence::MARK_COUNT; ++i) presence->stamp({-18, 0, -32}, 0);
    EXPECT_EQ(marks(0.65f), 0);
    EXPECT_EQ(marks(0), FieldPresence::MARK_COUNT);
}
