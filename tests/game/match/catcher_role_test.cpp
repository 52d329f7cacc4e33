// The user behind the plate of a whole match.
#include "scripts/match/catcher_role.h"

#include <gtest/gtest.h>

#include "scripts/ball/pitch_physics.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;

}  // namespace

TEST(CatcherRole, PlaysOnAfterAThirdStrikeThatHeDropped) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 5;
    match.start_match("C");
    Catching& rig = match.stage.catching;
    ScriptedPlayer player(match, 5, {});
    for (int i = 0; i < 1200 && match.phase != MatchPhase::pitch; ++i) {  // he gives the sign
        player.step(STEP);
        match.advance(STEP);
    }
    ASSERT_EQ(match.phase, MatchPhase::pitch);
    match.rules.strikes = 2;
    // Down the middle, and he holds the mitt elsewhere.
    match.controls->mitt_stick({1, -1});
    Batting& batting = match.stage.batting;
    for (Patience wait; wait(!match.active_ball->live);) match.advance(STEP);
    const DVec3 from = match.active_ball->state.p;
    match.active_ball->state =
        pitch_physics::state(from, pitch_physics::aim_velocity(from, {-0.1, 0.8, 0}, 36, 0), 0);
    for (int i = 0; i < 240 && match.phase == MatchPhase::pitch; ++i) {
        batting.pitch.swing_at = INFINITY;
        match.advance(STEP);
    }
    ASSERT_EQ(match.phase, MatchPhase::live);
    EXPECT_EQ(rig.phase, Catching::Phase::loose);
    EXPECT_TRUE(match.catcher->ball_to_fetch());
    EXPECT_EQ(match.rules.outs, 0);
    bool had_it = false;
    for (int i = 0; i < 60 * 25 && match.phase == MatchPhase::live; ++i) {
        player.step(STEP);
        match.advance(STEP);
        had_it = had_it || match.field->holds(slots::CATCHER);
        EXPECT_FALSE(had_it && match.catcher->ball_to_fetch());
    }
    EXPECT_TRUE(had_it);
    EXPECT_EQ(match.phase, MatchPhase::between);
}

// Else nobody would ever say what that ball was.
TEST(CatcherRole, HasAPopUpOnTheFlyAlsoWhereHeBendsForIt) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 5;
    match.start_match("C");
    ScriptedPlayer player(match, 5, {});
    for (Patience wait; wait(match.phase != MatchPhase::pitch || !match.active_ball->live);) {
        player.step(STEP);
        match.advance(STEP);
    }
    Batting& batting = match.stage.batting;
    const DVec3 from(0.2, 0.3, 0.5), up(0, 2.6, 0.1);
    batting.ball->launch(from, up);
    batting.phase = Batting::Phase::batted;
    batting.moves_ball = false;
    batting.ball_struck.emit({from, up, 88});
    while (match.phase == MatchPhase::live && match.phase_age < 15) {
        if (!match.field->play.touched) match.controls->recover();
        match.advance(STEP);
    }
    EXPECT_EQ(match.rules.outs, 1);
    EXPECT_EQ(match.phase, MatchPhase::between);
}
