// Time is left out for a fielder who only waits, and for nobody else.
#include "scripts/match/match_pace.h"

#include <gtest/gtest.h>

#include "scripts/match/bench.h"
#include "scripts/match/caster.h"
#include "scripts/match/computer_batter.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/scripted_player.h"
#include "scripts/match/time_cut.h"
#include "scripts/practice/batting.h"
#include "support/bare_match.h"
#include "support/patience.h"
#include "support/visitor.h"

using namespace engine;

namespace {

constexpr double STEP = 1 / 60.0;

// Something may come to him.
bool asks_for_him(const DemoMatch& match) {
    // The answer follows the phase. Before a pitch it is false until the last second ahead of the
    // release, and it stays false if the computer's batter lets the ball go. With the ball live it
    // is true while nobody holds it (possession below zero), while a throw is on its way, or while
    // there is danger. In other phases it is false.
    const FieldPlay& defence = match.field->play;
    if (match.phase == MatchPhase::pitch)
        return match.stage.batting.clock > PitchPose::RELEASE - 1 && !match.computer_batter->lets_go();
    return match.phase == MatchPhase::live && (defence.possession < 0 || defence.throwing || match.facts.danger());
}

}  // namespace

TEST(MatchPace, LeavesOutOnlyWhileNothingCanComeToAFielder) {
    // The run with auto_skip off plays the same seed and shows what the same fielding takes with
    // nothing left out.
    for (const bool skips : {true, false}) {
        BareMatch bare;
        DemoMatch& match = bare.match();
        match.seed = 3;
        match.start_match("SS");
        match.bench->auto_skip = skips;
        ScriptedPlayer user(match, 3, {});
        double fielding = 0, felt = 0;
        while (match.phase != MatchPhase::finished && match.rules.inning < 3) {
            // Both are read before the step, because the step may change mode and phase. The time
            // it takes belongs to the state in which it began.
            const bool fields = match.mode == UserMode::fielding, asked = asks_for_him(match);
            const double before = match.age;
            user.step(STEP);
            match.physics_step(STEP);
            if (!fields) continue;
            fielding += match.age - before;
            felt += STEP;
            // One physics step may add more than STEP to the match's age, and that surplus is the
            // time left out. While something may come to him the two must agree; the one percent
            // is for rounding.
            EXPECT_TRUE(!asked || match.age - before < 1.01 * STEP) << match.age;
        }
        EXPECT_GT(felt, 30);
        // With skipping on, he sits through less than three quarters of the time he fields. With
        // it off, the two sums agree within five percent.
        if (skips) EXPECT_LT(felt, 0.75 * fielding);
        else EXPECT_NEAR(felt, fielding, 0.05 * fielding);
    }
}

TEST(MatchPace, WhoMovesSeesTheMatchInItsOwnTime) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("SS");
    const auto flies = [&] { return match.pace->speed() > 2; };
    for (Patience wait; wait(!flies());) match.physics_step(STEP);
    ASSERT_EQ(match.mode, UserMode::fielding);
    match.controls->set_move({1, 0});
    // Twelve steps are 0.2 s, and by then a touch of the stick must have brought the speed back to
    // exactly 1.
    for (int i = 0; i < 12; ++i) match.physics_step(STEP);
    EXPECT_EQ(match.pace->speed(), 1);
}

TEST(MatchPace, ShowsNobodyWhoHurries) {
    Visitor visitor;
    visitor.enter_lobby();
    visitor.skip_course();
    DemoMatch& match = *visitor.stadium->demo_match;
    match.seed = 5;
    visitor.stadium->routes.go(destination::Match{"SS"});
    ScriptedPlayer user(match, 5, {});
    int cuts = 0;
    for (int frame = 0; frame < 3000 && match.rules.half == 0; ++frame) {
        if (!match.presenting()) user.step(Visitor::DT);
        const double before = match.age;
        visitor.step();
        // Half a step of slack above normal time, so that rounding is not taken for hurrying. In
        // such a step the cut has to cover the picture completely.
        const bool hurries = match.mode == UserMode::fielding && match.age - before > 1.5 * Visitor::DT;
        cuts += hurries;
        EXPECT_TRUE(!hurries || (match.cut->visible() && match.cut->opacity() == 1)) << match.age;
    }
    EXPECT_GT(cuts, 10);
}

TEST(MatchPace, LetsTheCasterSayWhoseTurnItIs) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 2;
    match.start_match("CF");
    ScriptedPlayer user(match, 2, {});
    const Caster& caster = *match.caster;
    int said = 0;
    double left = 0;  // s, of a line that says so
    while (match.phase != MatchPhase::finished) {
        user.step(STEP);
        match.physics_step(STEP);
        const bool says = caster.last_key.starts_with("inning_") && !caster.text.empty();
        // A line once begun has to stand until less than 0.1 s of it is left; only then may the
        // text go or another key take its place.
        EXPECT_TRUE(says || left < 0.1) << match.age;
        // Counted only where no such line was running, so one that stands for many steps counts
        // once.
        said += says && left <= 0;
        match.caster->frame_step(STEP);
        left = says ? caster.time_left : 0;
    }
    EXPECT_GE(said, 3);
}
