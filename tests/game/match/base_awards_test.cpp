/*
 * Plays what follows when men are given bases or sent back, and checks the score, the bases and
 * the time it takes. The fixture sets up the rules first: put_on() fills bases, bat() brings the
 * batter and opens the pitch, and only then does a test record the walk, home run or foul.
 * awards->begin() turns that result into routes, and walk_through() steps the match until the
 * award phase is over. The two tests with a human runner leave the fixture's match and start
 * another, where the controls move him.
 */
#include "scripts/match/base_awards.h"

#include <gtest/gtest.h>

#include "scripts/match/baserunning.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/runner_role.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

class BaseAwardsTest : public testing::Test {
protected:
    BaseAwardsTest() {
        match.seed = 1;
        match.start_match("");
    }
    void put_on(int base) {
        // The new man touches each base on his way, so for put_on(3) that is 1, 2, 3. Men who are
        // ahead must be put on first, or he would pass over their bases.
        const int id = match.rules.start_live_ball();
        for (int next = 1; next <= base; ++next) match.rules.touch_base(id, next, match.age);
        match.rules.end_play();
    }
    void bat() {
        // The order matters: the rules name the batter, sync() then brings the runners in line
        // with the rules, and the pitch is opened last.
        match.plate.batter = match.rules.begin_plate();
        match.runners->sync();
        match.rules.begin_pitch();
    }
    // Seconds until the ball is in play again.
    double walk_through() {
        // The loop gives up after 60 s, so an award that hangs shows as a time over the test's
        // upper bound.
        const double start = match.age;
        while (match.phase == MatchPhase::award && match.age < start + 60) match.advance(1.0 / 60);
        return match.age - start;
    }

    BareMatch bare;
    DemoMatch& match = bare.match();
};

}  // namespace

TEST_F(BaseAwardsTest, AWalkPushesEverybodyOn) {
    for (const int base : {3, 2, 1}) put_on(base);
    bat();
    for (int ball = 0; ball < 4; ++ball) {
        // bat() has opened the first pitch already.
        if (ball > 0) match.rules.begin_pitch();
        match.rules.pitch(PitchCall::ball, true, match.age);
    }
    match.awards->begin(PlayResult::walk);
    const double time = walk_through();
    EXPECT_EQ(match.phase, MatchPhase::between);
    EXPECT_GT(time, 8.5);  // nobody hurries
    EXPECT_LT(time, 20);
    // With the bases full the walk forces the man on third home, and the three behind him fill the
    // bags again.
    EXPECT_EQ(match.rules.score[0], 1);
    for (int base = 1; base <= 3; ++base) {
        const int id = match.rules.bases[size_t(base) - 1];
        ASSERT_GE(id, 0) << base;
        EXPECT_TRUE(match.runners->on_bag(id, base)) << base;
    }
}

TEST_F(BaseAwardsTest, AHomeRunLeadsAllAroundTheBases) {
    put_on(2);
    bat();
    match.rules.start_live_ball();
    match.baserunning->start_batter({0.9f, 0, -0.1f});
    match.rules.home_run(match.age);
    match.awards->begin(PlayResult::home_run);
    const std::vector<int> around = {1, 2, 3, 4};
    EXPECT_EQ(match.awards->routes.at(match.plate.batter), around);
    const double time = walk_through();
    EXPECT_GT(time, 14);
    EXPECT_LT(time, 25);
    // The man from second and the batter.
    EXPECT_EQ(match.rules.score[0], 2);
    EXPECT_TRUE(match.runners->ai_runners.empty());
}

TEST_F(BaseAwardsTest, AFoulSendsWhoHadLeftBack) {
    put_on(1);
    bat();
    const int runner = match.rules.bases[0];
    match.enter(MatchPhase::pitch);
    match.baserunning->run_to(runner, 2);
    // Only his body moves for these 2 s while the match stands still, so he is off his base when
    // the foul is called.
    for (int i = 0; i < 120; ++i) match.runners->ai_runners.at(runner).body->advance(1.0 / 60);
    match.rules.start_live_ball();
    match.rules.foul_ball(match.age);
    match.awards->begin(PlayResult::foul);
    EXPECT_GT(walk_through(), 1);
    EXPECT_TRUE(match.runners->on_bag(runner, 1));
    EXPECT_EQ(match.rules.bases[0], runner);
}

// He had just come home: nobody else stands on his base at once.
TEST_F(BaseAwardsTest, AFoulSendsWhoHadScoredBackOverHisBases) {
    put_on(2);
    bat();
    const int runner = match.rules.bases[1];
    match.rules.start_live_ball();
    MatchRunner* const body = match.runners->ai_runners.at(runner).body;
    body->set_world_position({0.5f, 0, -0.5f});
    // He is marked as home and sent off before the foul undoes it; the same body must come back,
    // not a second one.
    match.runners->physical_bases[runner] = HOME;
    match.runners->send_off(runner);
    match.rules.foul_ball(match.age);
    match.awards->begin(PlayResult::foul);
    ASSERT_TRUE(match.runners->ai_runners.contains(runner));
    EXPECT_EQ(match.runners->ai_runners.at(runner).body, body);
    // From home he goes by third, not straight across to second.
    const std::vector<int> back = {3, 2};
    EXPECT_EQ(match.awards->routes.at(runner), back);
    EXPECT_LT(walk_through(), 20);
    EXPECT_TRUE(match.runners->on_bag(runner, 2));
}

// He slides into first, keeps the button down and looks at something else.
TEST_F(BaseAwardsTest, WaitForNobodyWhoLiesOnABag) {
    // The fixture has started a match already, so it is left before a new one begins with a human
    // in it.
    match.leave();
    match.seed = 1;
    match.start_match("SS");
    for (Patience wait; wait(!match.human_batting() || match.phase != MatchPhase::pitch);) match.advance(1.0 / 60);
    match.rules.start_live_ball();
    match.runner->run();
    match.rules.home_run(match.age);
    match.awards->begin(PlayResult::home_run);
    FpRunner& man = *match.runners->runner;
    const auto left = [&] { return glm::distance(man.world_position(), Vec3(BAGS[1])); };
    for (Patience wait; wait(!man.sliding);) {
        const Vec3 way = Vec3(BAGS[1]) - man.world_position();
        // The stick is read relative to the view, so he is turned to first again on each step and
        // runs forward; the slide is pressed within 3 m of the bag.
        match.runner->set_view({0, float(yaw_of(way.x, way.z)), 0});
        match.runner->move({0, -1});
        if (left() < 3) match.controls->slide_press();
        match.advance(1.0 / 60);
    }
    // The stick is let go, but the slide button is still down while the award waits for him.
    match.runner->move({0, 0});
    EXPECT_LT(walk_through(), 50);
    EXPECT_EQ(match.rules.score[MatchScene::TEAM], 1);
}

// He turns away from first and runs into the wall, the stick held down.
TEST_F(BaseAwardsTest, WaitForNobodyWhoPushesAgainstTheWall) {
    match.leave();
    match.seed = 1;
    match.start_match("SS");
    for (Patience wait; wait(!match.human_batting() || match.phase != MatchPhase::pitch);) match.advance(1.0 / 60);
    for (int ball = 0; ball < 4; ++ball) {
        if (ball > 0) match.rules.begin_pitch();
        match.rules.pitch(PitchCall::ball, true, match.age);
    }
    match.awards->begin(PlayResult::walk);
    // The stick stays like this for the whole walk, since nothing resets it. He still has to end
    // on his bag, and in under 30 s.
    match.controls->set_move({0, 1});
    EXPECT_LT(walk_through(), 30);
    EXPECT_TRUE(match.runner->on_his_bag());
}
