/*
 * Checks at which instant of one long step a foot, a glove or a jump makes an out. OneStep builds
 * a live play with a man on first and a fielder whose shoes and glove the test places by hand.
 * Poses set before begin are where the step starts, those set after it are where it ends, and the
 * field's contacts judge the movement between. out_at then has the facts ruled and turns the time
 * of the first out into a share of the step.
 */
#include "scripts/defence/field_contacts.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/referee/slots.h"
#include "support/checkout.h"
#include "support/live_play.h"
#include "support/posed_fielder.h"

using namespace engine;

namespace {

constexpr double STEP = 0.1;
using slots::FIRST, slots::CATCHER;

// One step of a tenth of a second, with a person at that position: before it, in it, and what it came to.
struct OneStep {
    Tree tree;
    LivePlay play;
    PosedFielder fielder;
    int slot, runner, batter;

    // The resource root has to be set before LivePlay is built, hence the comma. Members are made
    // in the order of their declaration, so the man is on first before the ball is hit.
    explicit OneStep(int position)
        : play((files::set_resource_root(checkout::folder()), tree.root())), slot(position), runner(play.put_on(1)),
          batter(play.hit({0, 0, -1})) {
        play.field.take_position(slot, &fielder);
    }
    void begin() {
        play.scene.step = STEP;
        // The age moves on first, so during the step it stands for the step's end, and out_at
        // counts back from there.
        play.scene.age += STEP;
        play.scene.facts.open();
        play.field.begin_step();
    }
    void put_runner(const Vec3& at, int goal) {
        auto& man = play.runners.ai_runners.at(runner);
        man.body->set_world_position(at);
        man.goal = goal;
    }
    Vec3 nearest(const Vec3& to) const { return play.runners.tag_point(runner, to); }
    std::optional<double> out_at() {  // share of the step
        play.scene.facts.rule();
        const std::vector<RuledFact> outs = play.outs();
        if (outs.empty()) return std::nullopt;
        // With a STEP of 0.1, an out dated 0.08 s before the age gives 1 - 0.8 = 0.2.
        return 1 - (play.scene.age - outs.front().fact.time) / STEP;
    }
};

TEST(Contacts, AForceNeedsBallAndFootAtTheSameTime) {
    const Vec3 bag(BAGS[1]), aside = Vec3(1, 0, 1) / std::sqrt(2.0f);
    constexpr double EDGE = 0.2536;  // m from the middle, across the side
    const struct {
        const char* what;
        // Below zero the foot is on the bag. From 0.12 to -0.18 it covers 0.3 m and gets to the
        // edge after 0.12 / 0.3 = 0.4 of the step, which is the out expected there.
        double from, to;                // m of the foot from the bag's edge, outwards
        std::optional<double> caught;   // share of the step; none: he has it already
        std::optional<double> out;
    } cases[] = {
        {"waits on the bag", -0.1, -0.1, 0.2, 0.2},
        {"steps on it with the ball", 0.12, -0.18, {}, 0.4},
        {"has left it when the ball comes", -0.09, 0.21, 0.5, {}},
        {"leaves it with the ball", -0.15, 0.15, 0.2, 0.2},
        {"stands beside it", 0.05, 0.05, 0.2, {}},
    };
    for (const auto& c : cases) {
        OneStep step(FIRST);
        const auto foot = [&](double out) {
            const Vec3 place = bag + aside * float(EDGE + out);
            step.fielder.shoes = {place, place + Vec3(0, 0.01f, 0)};
        };
        // Received before the step begins, the ball is his throughout, so the foot alone settles
        // the instant.
        if (!c.caught) step.play.field.receive(step.slot, false);
        foot(c.from);
        step.begin();
        foot(c.to);
        if (c.caught) step.play.field.receive(step.slot, false, *c.caught);
        else step.play.field.contacts.check_bases(step.slot);
        const auto out = step.out_at();
        EXPECT_EQ(out.has_value(), c.out.has_value()) << c.what;
        EXPECT_NEAR(out.value_or(0), c.out.value_or(0), 0.001) << c.what;
    }
}

TEST(Contacts, ATagTakesATouch) {
    for (const double distance : {0.3, 0.33}) {
        OneStep step(FIRST);
        step.put_runner({12, 0, -27}, 2);
        step.play.field.receive(step.slot, false);
        step.begin();
        const Vec3 chest = step.nearest({13, 1.2f, -26});
        // Measured from the point of the runner that is nearest; the reach of a tag lies between
        // the two distances tried.
        step.fielder.glove = chest + normalized_or(Vec3(13, 1.2f, -26) - chest, {1, 0, 0}) * float(distance);
        EXPECT_EQ(step.play.field.contacts.try_tag(step.slot, STEP), distance < 0.31);
        EXPECT_EQ(step.out_at().has_value(), distance < 0.31);
    }
}

TEST(Contacts, AtHomeTheInstantCounts) {
    OneStep step(CATCHER);
    step.put_runner({-1.5f, 0, -1.5f}, 4);
    step.play.field.receive(step.slot, false);
    const Vec3 body = step.nearest({1, 1, 0});
    step.fielder.glove = body + Vec3(1, 0, 0);
    step.begin();
    // The glove covers 1.1 m, through the body. With a reach of 0.3 m it touches after 0.7 / 1.1 =
    // 0.64 of the step, and it is at the point itself after 1 / 1.1 = 0.91; the bounds below leave
    // room for both.
    step.fielder.glove = body - Vec3(0.1f, 0, 0);
    ASSERT_TRUE(step.play.field.contacts.try_tag(step.slot, STEP));
    const auto out = step.out_at();
    ASSERT_TRUE(out);
    EXPECT_GT(*out, 0.6);
    EXPECT_LT(*out, 0.92);
}

TEST(Contacts, ADodgingRunnerHasThreeFeet) {
    const Vec3 from(12, 0, -26.8f), line = glm::normalize(Vec3(BAGS[2]) - from), aside(-line.z, 0, line.x);
    for (const double away : {0.9, 1.0}) {
        OneStep step(FIRST);
        step.put_runner(from, 2);
        step.play.field.receive(step.slot, false);
        step.begin();
        // About 0.85 m off: too far to touch him, but an attempt, and his way is measured from
        // here.
        step.fielder.glove = step.nearest(from + Vec3(2, 1, 2)) + Vec3(0.6f, 0, 0.6f);
        EXPECT_FALSE(step.play.field.contacts.try_tag(step.slot, STEP));
        EXPECT_FALSE(step.out_at());
        step.begin();
        // The two values of away lie on either side of three feet, 0.9144 m. The metre gained
        // along the line is no offence.
        step.put_runner(from + line * 1.0f + aside * float(away), 2);
        step.play.field.contacts.check_ways();
        EXPECT_EQ(step.out_at().has_value(), away > 0.9144) << away;
    }
}

TEST(Contacts, AJumpAtTheWallBringsABallBack) {
    const double wall = ball_physics::wall_radius(0, -1);
    for (const bool jumps : {true, false}) {
        OneStep step(slots::CENTRE);
        MatchScene& scene = step.play.scene;
        scene.user_position = slots::CENTRE;
        step.fielder.jumps = jumps;
        step.fielder.caught = 0.5;
        BallState& ball = scene.active_ball->state;
        ball.out_of_play = true;
        step.begin();
        // From 0.4 m inside the wall to 0.2 m beyond it, so the ball crosses within this one step.
        const Vec3 before(0, 3.4f, -wall + 0.4f), after(0, 3.2f, -wall - 0.2f);
        EXPECT_EQ(step.play.field.contacts.try_wall_catch(before, after), jumps);
        EXPECT_EQ(step.play.field.holds(slots::CENTRE), jumps);
        EXPECT_EQ(ball.out_of_play, !jumps);
        const auto out = step.out_at();
        EXPECT_NEAR(out.value_or(0), jumps ? 0.5 : 0, 1e-6);  // a fly caught
    }
}

}  // namespace
