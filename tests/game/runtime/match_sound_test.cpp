// What a match sounds like to who plays it, as build/dev/tests/listen tells of whole ones.
#include <gtest/gtest.h>

#include "scripts/match/demo_match.h"
#include "scripts/platform/stadium_audio.h"
#include "scripts/practice/batting.h"
#include "scripts/runtime/field_presence.h"
#include "support/heard_match.h"
#include "support/visitor.h"

using Kind = HeardMatch::Kind;

// The crowd's answer can only be measured on a sure home run, so the test launches one itself in
// the first ball that the user hits.
TEST(MatchSound, TheBatStandsOverTheCrowdAndTheCrowdRisesForAHomeRun) {
    HeardMatch heard("SS", 1);
    DemoMatch& match = heard.match();
    bool gone = false;  // the first ball that the user hits
    match.stage.batting.ball_struck.connect(match, [&](const Batting::Struck& struck) {
        // The mode is looked at first, so a ball struck in another mode doesn't use up the one
        // exchange; from the second hit in running mode on, balls fly as they were struck.
        if (match.mode != UserMode::running || std::exchange(gone, true)) return;
        match.active_ball->launch(struck.point, {0, 32, -46});
    });
    const auto all = [&](Kind kind) {
        std::vector<HeardMatch::Moment> found;
        for (const auto& moment : heard.moments) {
            if (moment.kind == kind) found.push_back(moment);
        }
        return found;
    };
    // Stops once a run and six hits were heard, and after 20 rounds at the latest, so a match
    // without them ends in a failed check and not in an endless loop.
    for (int i = 0; i < 20 && (all(Kind::run).empty() || all(Kind::hit).size() < 6); ++i) heard.play(30);
    heard.play(10);

    double over = 0;
    // Adds up the mean; without a hit it stays 0 and the next check fails.
    for (const auto& hit : all(Kind::hit)) over += heard.crack(hit) / double(all(Kind::hit).size());
    EXPECT_GT(over, 7);
    EXPECT_LT(over, 12);
    // These two end the test on failure, because the first element of both lists is read right
    // after.
    ASSERT_EQ(all(Kind::home_run).size(), 1u);
    ASSERT_FALSE(all(Kind::run).empty());
    const HeardMatch::Moment fence = all(Kind::home_run)[0], home = all(Kind::run)[0];
    EXPECT_GT(home.at - fence.at, 6) << "cheered when it was gone, not when he was home";
    for (const auto& moment : {fence, home}) {
        EXPECT_GT(heard.answer(moment), 8);
        EXPECT_LT(heard.drop(moment), 7) << "and breathes out";
    }
}

TEST(MatchSound, StepsAndCrowdAreThereInMatchAndDrill) {
    Visitor visitor;
    visitor.enter_lobby();
    visitor.skip_course();
    const Stadium& stadium = *visitor.stadium;
    for (const Destination& to : {Destination(destination::Match{"SS"}),
                                  Destination(destination::FieldDrill{})}) {
        visitor.stadium->routes.go(to);
        visitor.step(60);
        const int steps = stadium.presence->step_number;
        // Only the press is sent and no release, so the key stays down while the steps are
        // counted.
        engine::InputEvent key = engine::InputEvent::key_press(engine::Key::a, true);
        visitor.tree.send(key);
        for (int i = 0; i < 900 && stadium.presence->step_number < steps + 3; ++i) visitor.step();
        // Holds exactly only while the step number grows by one at a time.
        EXPECT_EQ(stadium.presence->step_number, steps + 3);
        EXPECT_TRUE(stadium.stadium_audio->bed->playing());
    }
}
