/*
 * Checks who is sent where when the defence has to support a play. A scene holds the positions,
 * the threatened bases and the state of the ball; plan turns it into a duty for each slot, a cover
 * for each base and perhaps a relay. The scene only points at its threatened bases, its people and
 * the plan before, so the tests keep those alive in locals until plan has returned. Players are
 * named by slot, and -1 stands for nobody.
 */
#include "scripts/defence/support_plan.h"

#include <gtest/gtest.h>

#include "scripts/ball/bags.h"

using engine::DVec3;
using Task = SupportPlan::Task;

namespace {

// Slots, used as indices into positions and duties. There are nine; the last two need no name
// here.
constexpr int P = 0, C = 1, B1 = 2, B2 = 3, B3 = 4, SS = 5, LF = 6;

SupportScene at_home() {
    SupportScene scene;
    scene.positions = support_plan::READY_PLACES;
    return scene;
}

double apart(const DVec3& a, const DVec3& b) { return glm::length(a - b); }

TEST(SupportPlan, EverybodyHasHisBase) {
    const int first[] = {1}, first_second[] = {1, 2}, all[] = {1, 2, 3, 4}, home[] = {4};
    const struct {
        const char* what;
        std::span<const int> threatened;
        int primary, holder, receiving, throw_base;
        // Bases count from 1 to 4, with home as 4, so the entry at 0 stays -1.
        std::array<int, 5> covers;  // by base
    } cases[] = {
        {"grounder to first: the pitcher covers", first, B1, -1, -1, 0, {-1, P, -1, -1, -1}},
        {"grounder to short", first_second, SS, -1, -1, 0, {-1, B1, B2, -1, -1}},
        {"grounder to second: short takes the bag", first_second, B2, -1, -1, 0, {-1, B1, SS, -1, -1}},
        {"bunt to the catcher: the pitcher takes the plate", first, C, -1, -1, 0, {-1, B1, -1, -1, P}},
        {"every base", all, LF, -1, -1, 0, {-1, B1, B2, B3, C}},
        {"a throw on its way keeps its man", first, -1, -1, SS, 2, {-1, B1, SS, -1, -1}},
        {"throw home", home, -1, -1, C, 4, {-1, -1, -1, -1, C}},
        {"nothing at stake", {}, -1, SS, -1, 0, {-1, -1, -1, -1, -1}},
    };
    for (const auto& c : cases) {
        SupportScene scene = at_home();
        // The ball lies where its fielder stands. When primary and holder are both -1 the outer
        // max gives slot 0, which keeps the index valid.
        scene.ball = scene.positions[size_t(std::max(0, std::max(c.primary, c.holder)))];
        scene.threatened = c.threatened;
        scene.primary = c.primary;
        scene.holder = c.holder;
        scene.receiving = c.receiving;
        scene.throw_base = c.throw_base;
        EXPECT_EQ(support_plan::plan(scene).covers, c.covers) << c.what;
    }
}

TEST(SupportPlan, NobodyMovesForAPitchUnlessSomebodySteals) {
    SupportScene scene = at_home();
    scene.primary = C;
    scene.pitch_in_flight = true;
    for (int slot = 0; slot < 9; ++slot) {
        const SupportPlan::Duty duty = support_plan::plan(scene).duties[size_t(slot)];
        // C is the primary and gets no support duty; the other eight must wait until the pitch has
        // arrived.
        EXPECT_EQ(duty.task, slot == C ? Task::none : Task::hold) << slot;
    }
    const int second[] = {2};
    scene.threatened = second;
    // The pitch is still in flight, yet a threatened base is reason enough to send its man.
    EXPECT_EQ(support_plan::plan(scene).covers[2], B2);
}

TEST(SupportPlan, ALongThrowHasARelayAndABackup) {
    SupportScene scene = at_home();
    // Third is threatened as well, which ties B3 to his base and leaves the relay to SS.
    const int threats[] = {4, 3};
    scene.threatened = threats;
    scene.holder = LF;
    scene.throw_base = 4;
    scene.positions[LF] = scene.ball = {-45, 0, -75};
    const SupportPlan held = support_plan::plan(scene);
    ASSERT_EQ(held.relay, SS);
    const DVec3 relay = held.duties[SS].goal;
    EXPECT_NEAR(apart(relay, BAGS[4]), 27.0, 1e-9);
    // The two legs add up to the direct way only if the relay stands on the straight line. The
    // throw is some 87.5 m long, so he is a little under a third of the way out from the plate.
    EXPECT_NEAR(apart(relay, BAGS[4]) + apart(relay, scene.ball), apart(scene.ball, BAGS[4]), 1e-9);  // on the way

    // The throw has left the hand: no holder any more, a receiver instead, and the line of the
    // throw is taken from its origin.
    scene.holder = -1;
    scene.receiving = C;
    scene.throw_origin = scene.ball;
    const SupportPlan thrown = support_plan::plan(scene);
    EXPECT_EQ(thrown.duties[P].task, Task::backup);
    EXPECT_NEAR(apart(thrown.duties[P].goal, BAGS[4]), 4.5, 1e-9);
    EXPECT_GT(thrown.duties[P].goal.z, 0.0);  // behind the plate, in the throw's line
}

// Down the lines the way home leads over third or first, where runners stand.
TEST(SupportPlan, ARelayStandsOnNoBag) {
    SupportScene scene = at_home();
    scene.holder = LF;
    scene.throw_base = 4;
    for (const double x : {-62.0, -59.0, -56.0, 59.0}) {
        scene.positions[LF] = scene.ball = {x, 0, -60};
        const SupportPlan plan = support_plan::plan(scene);
        ASSERT_GE(plan.relay, 0);
        const DVec3 relay = plan.duties[size_t(plan.relay)].goal;
        // A relay 27 m up the line would stand about where the bag is, so he must step aside by
        // more than 1.5 m. The next check keeps the detour below a metre.
        EXPECT_GT(apart(relay, BAGS[x < 0 ? 3 : 1]), 1.5) << x;
        EXPECT_LT(apart(relay, scene.ball) + apart(relay, BAGS[4]), apart(scene.ball, BAGS[4]) + 1) << x;
    }
}

TEST(SupportPlan, WhoHasADutyKeepsItUnlessAnotherIsMuchNearer) {
    SupportScene scene = at_home();
    scene.holder = LF;
    scene.throw_base = 4;
    scene.positions[LF] = scene.ball = {-45, 0, -75};
    const SupportPlan before = support_plan::plan(scene);
    // With no base threatened B3 is free to be the relay, unlike in the test of the long throw.
    ASSERT_EQ(before.relay, B3);
    const DVec3 goal = before.duties[B3].goal;
    // Both rounds compare with this same first plan, not with each other's result.
    scene.before = &before;
    for (const double nearer : {2.0, 4.0}) {
        scene.positions[B3] = goal + DVec3(6, 0, 0);
        // B3 is 6 m from the goal and SS 4 m or 2 m. Being 2 m nearer isn't enough to take over, 4
        // m is, so the duty doesn't flicker between two men.
        scene.positions[SS] = goal + DVec3(0, 0, 6 - nearer);
        EXPECT_EQ(support_plan::plan(scene).relay, nearer < 3 ? B3 : SS) << nearer;
    }
}

TEST(SupportPlan, APersonCoversHisBaseWhenHeComes) {
    const struct {
        const char* what;
        DVec3 position, velocity;
        bool on_bag, covers;
    } cases[] = {
        {"on the bag", BAGS[2], {0, 0, 0}, true, true},
        {"runs there", {5, 0, -36}, {-5, 0, -2.5}, false, true},
        {"stands near it", {2, 0, -37}, {0, 0, 0}, false, true},
        {"stands where he waited", {12, 0, -29}, {0, 0, 0}, false, false},
        {"runs away", {2, 0, -37}, {5, 0, 4}, false, false},
        {"comes too late", {60, 0, -60}, {-5, 0, 1.8}, false, false},
    };
    const int second[] = {2};
    for (const auto& c : cases) {
        SupportScene scene = at_home();
        scene.threatened = second;
        scene.positions[B2] = c.position;
        SupportScene::Person person{.slot = B2, .velocity = c.velocity};
        person.on_base[2] = c.on_bag;
        scene.people = std::span(&person, 1);
        const SupportPlan plan = support_plan::plan(scene);
        EXPECT_EQ(plan.covers[2], c.covers ? B2 : SS) << c.what;
        // The plan gives a person no orders in either case; it only decides whether to count on
        // him or to send SS.
        EXPECT_EQ(plan.duties[B2].task, Task::none) << c.what;
    }
}

}  // namespace
