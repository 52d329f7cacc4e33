/*
 * Runs a single baserunner without a match and checks when he touches a bag, how his body moves
 * and when he slides. The fixture makes the runner in a tree of its own; a test sets him down with
 * begin or stand_on, gives him a bag with run_to and advances him step by step. advance returns
 * the offset of the touch within that step, or nothing, and run adds it to the steps already done.
 */
#include "scripts/defence/match_runner.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/ball/bags.h"
#include "support/checkout.h"

using namespace engine;

namespace {

class MatchRunnerTest : public testing::Test {
protected:
    // Seconds until he touched his bag, whatever the length of a step; the last offset is kept.
    double run(double dt, double longest = 12) {
        for (int step = 0; step * dt < longest; ++step) {
            if (const auto offset = runner.advance(dt)) {
                last_offset = *offset;
                // A touch 0.02 s into step 120 at 30 steps a second is at 4 + 0.02 = 4.02 s.
                // Without the offset the time would jump by whole steps.
                return step * dt + *offset;
            }
        }
        // So that a bag never reached fails the comparisons that expect a time.
        return INFINITY;
    }
    double from_bag(int base) const {
        const Vec3 way = runner.world_position() - Vec3(BAGS[size_t(base)]);
        return glm::length(Vec2(way.x, way.z));
    }

    Tree tree;
    // The comma sets the resource root before the runner is made. The tree is declared first
    // because it holds him.
    MatchRunner& runner = (files::set_resource_root(checkout::folder()), tree.root().make<MatchRunner>("Runner"));
    double last_offset = 0;
};

}  // namespace

// Safe or out hangs on it.
TEST_F(MatchRunnerTest, TouchesAtTheSameInstantWhateverTheStep) {
    int in_second_half = 0;
    for (double top_speed = 7.15; top_speed <= 7.85; top_speed += 0.05) {
        double touched[3];
        for (int i = 0; i < 3; ++i) {
            runner.begin(0, {-0.9f, 0, 0});
            runner.accel = 7.2;
            runner.top_speed = top_speed;
            runner.run_to(1, false);
            touched[i] = run(1.0 / (30 << i));
            // At 30 steps a second a step lasts 1/30 s, so an offset above 1/60 s lies in its
            // second half. The sweep of speeds has to hit that case several times.
            if (i == 0 && last_offset > 1.0 / 60) ++in_second_half;
        }
        EXPECT_NEAR(touched[0], touched[1], 1e-9) << top_speed;
        EXPECT_NEAR(touched[1], touched[2], 0.01) << top_speed;
        EXPECT_GT(touched[0], 3.9) << top_speed;
        EXPECT_LT(touched[0], 4.6) << top_speed;
    }
    EXPECT_GT(in_second_half, 2);  // the offset counts from the beginning of the whole step
}

TEST_F(MatchRunnerTest, NeitherJumpsNorThrowsHisLimbs) {
    const struct {
        int base;
        bool threat, goes_on;
    } cases[] = {{1, true, false}, {2, false, false}, {2, true, false}, {2, false, true}, {3, true, false}};
    // From home he starts beside the plate, otherwise from the bag before. With goes_on he is sent
    // one bag further as soon as he touches the first.
    for (const auto& [base, threat, goes_on] : cases) {
        if (base == 1) runner.begin(0, {-0.9f, 0, 0});
        else runner.stand_on(base - 1);
        runner.run_to(base, base > 1);
        runner.threatened = threat;
        runner.rounds = goes_on;
        float fastest = 0, wildest = 0;
        std::vector<Vec3> before;
        Vec3 was = runner.world_position();
        for (int i = 0; i < 720; ++i) {
            const bool touched = runner.advance(1.0 / 60).has_value();
            if (touched && goes_on && runner.bag() == base) runner.run_to(base + 1, true);
            // After ten of the twelve seconds, so that settling is held to the same limits on
            // movement.
            if (i == 600) runner.settle();
            fastest = std::max(fastest, glm::distance(was, runner.world_position()));
            was = runner.world_position();
            std::vector<Vec3> now;
            for (int bone = 0; bone < runner.skeleton->bone_count(); ++bone) {
                // Taken relative to where he is, so running doesn't count and a limb that leaps
                // between two poses does.
                now.push_back(runner.skeleton->world_pose(bone).origin - was);
            }
            for (size_t bone = 0; bone < before.size(); ++bone)
                wildest = std::max(wildest, glm::distance(before[bone], now[bone]));
            before = now;
        }
        const int last = goes_on ? base + 1 : base;
        EXPECT_LT(fastest, 0.15f) << base << threat << goes_on;
        EXPECT_LT(wildest, 0.25f) << base << threat << goes_on;
        EXPECT_TRUE(runner.on_bag(last)) << base << threat << goes_on;
        EXPECT_LT(from_bag(last), 0.35) << base << threat << goes_on;
        // The height of the pelvis shows that he ends on his feet, also after a slide.
        EXPECT_GT(runner.skeleton->world_pose(runner.bones.pelvis).origin.y, 0.85f);
    }
}

TEST_F(MatchRunnerTest, SlidesWhenATagComesAndHeIsFastEnough) {
    const struct {
        double speed;
        bool threat, slides;
    } cases[] = {{3, true, true}, {2.3, true, false}, {3, false, false}};
    // The first case is the one that slides; each of the others takes away one condition, the
    // speed or the threat.
    for (const auto& [speed, threat, slides] : cases) {
        runner.stand_on(1);
        runner.run_to(2, true);
        runner.top_speed = speed;
        runner.threatened = threat;
        bool slid = false;
        for (int i = 0; i < 900 && !runner.reached_bag; ++i) {
            runner.advance(1.0 / 60);
            slid |= runner.lies();
        }
        EXPECT_EQ(slid, slides) << speed << threat;
        EXPECT_TRUE(runner.reached_bag) << speed << threat;
    }
}

TEST_F(MatchRunnerTest, GetsUpBeforeHeRunsOn) {
    runner.stand_on(1);
    runner.run_to(2, true);
    runner.threatened = true;
    run(1.0 / 60);
    ASSERT_TRUE(runner.lies());
    runner.threatened = false;
    runner.run_to(3, true);
    // One second after the order he must still be lying by the bag. That second is added to the
    // time below, which has to come to between 5.9 and 7.9 s.
    for (int i = 0; i < 60; ++i) runner.advance(1.0 / 60);
    EXPECT_LT(from_bag(2), 1.2);
    EXPECT_TRUE(runner.lies());
    const double time = 1 + run(1.0 / 60);
    EXPECT_GT(time, 2.4 + 3.5);
    EXPECT_LT(time, 2.4 + 5.5);
}

TEST_F(MatchRunnerTest, GoesNoFurtherThanHeIsAllowed) {
    runner.stand_on(1);
    runner.run_to(2, true);
    // Two seconds of running first, so that he is under way when the limit comes.
    for (int i = 0; i < 120; ++i) runner.advance(1.0 / 60);
    for (const double allowed : {0.05, 0.0, 0.3}) {
        const Vec3 before = runner.world_position();
        runner.advance(0.1, allowed, {0.6f, 0, 0});
        // The limit is on the whole displacement of the step, and zero has to hold him where he
        // is.
        EXPECT_LT(glm::distance(before, runner.world_position()), allowed + 1e-4);
    }
}
