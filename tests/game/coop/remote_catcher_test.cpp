// Two people in one match, one of them far away: the user pitches, what he gets back is as late as on a real line.
#include "scripts/coop/remote_catcher.h"

#include <gtest/gtest.h>

#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/hud/match_view.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/far_friend.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;
using Phase = Catching::Phase;

// The user's team fields, and nobody swings: every pitch is the friend's.
struct Battery {
    // The user pitches and the far friend catches, with delay and habits chosen by each test. The
    // seed goes to both match and friend, so a case can be repeated.
    explicit Battery(const FarFriend::Habits& habits, int64_t seed = 3) : partner(match, seed, habits) {
        match.seed = seed;
        match.start_match("P");
    }
    ~Battery() { match.leave(); }

    void step(bool pitcher_plays = true) {
        // The count is wiped whenever a new pitch is being readied, so no walk or strikeout gets
        // in between and a test can ask for 60 pitches in a row.
        if (match.phase == MatchPhase::ready && match.phase_age == 0) match.rules.balls = match.rules.strikes = 0;
        if (pitcher_plays) pitcher.step(STEP);
        // Set before each advance, because a new pitch may bring a new time for the swing.
        match.stage.batting.pitch.swing_at = INFINITY;
        match.advance(STEP);
    }
    // Returns at once if the match is already in that phase; to get the next pitch, a test must
    // first have left the current one.
    void until(MatchPhase phase) {
        for (Patience wait; wait(match.phase != phase);) step();
    }
    // Somebody has been on that base since before this plate.
    int put_on(int base) {
        // Puts the runner there by the rules and not by setting a field: a play in which he
        // touches each base in turn, 1, 2 and 3 for third. The new plate then starts from that
        // situation, and the id returned is his key for steals.
        const int id = match.rules.start_live_ball();
        for (int next = 1; next <= base; ++next) match.rules.touch_base(id, next, match.age);
        match.rules.end_play();
        match.plate_cycle->new_plate();
        return id;
    }

    // The order counts: match refers into bare, and the friend and the scripted pitcher are built
    // on match.
    BareMatch bare;
    DemoMatch& match = bare.match();
    FarFriend partner;
    ScriptedPlayer pitcher{match, 3, {}};
};

struct Pitches {
    int strikes = 0, caught = 0, dirt = 0, blocked = 0;
};
// Throws so many pitches and sorts them by the verdict. Whatever is no strike counts as dirt,
// which suits a catcher who calls for it.
Pitches pitch(Battery& battery, int count) {
    Pitches all;
    const Catching& rig = battery.match.stage.catching;
    for (int i = 0; i < count; ++i) {
        battery.until(MatchPhase::pitch);
        // The rig's counters run on through the whole match, so a catch or block belongs to this
        // pitch only if they have grown since here.
        const int caught = rig.caught, blocked = rig.blocked_count;
        while (battery.match.phase == MatchPhase::pitch) battery.step();
        const bool strike = battery.match.last_call.verdict == Verdict::strike;
        all.strikes += strike;
        all.caught += strike && rig.caught > caught;
        all.dirt += !strike;
        all.blocked += !strike && rig.blocked_count > blocked;
    }
    return all;
}

}  // namespace

TEST(RemoteCatcher, CatchesWhatComesNearHisMittThoughHeSeesItLate) {
    Battery battery({.delay = 0.2});
    const Pitches all = pitch(battery, 60);
    // Enough strikes for the share to mean something: with 25 of them, 24 must be caught.
    EXPECT_GE(all.strikes, 25);
    EXPECT_GE(all.caught, 0.95 * all.strikes);
}

TEST(RemoteCatcher, BlocksInTheDirtWhenHeWaitsForIt) {
    Battery battery({.delay = 0.3, .calls_dirt = true});
    const Pitches all = pitch(battery, 40);
    EXPECT_GE(all.dirt, 30);
    EXPECT_GE(all.blocked, 0.95 * all.dirt);
}

TEST(RemoteCatcher, ThrowsAtOnceWhenHeHasSeenTheThiefGo) {
    for (int64_t seed = 1; seed <= 8; ++seed) {
        // Odd seeds hold the throw key for 0.45 s, even ones for 0.1 s, and the throw must be good
        // either way.
        Battery battery({.delay = 0.2, .holds = seed % 2 ? 0.45 : 0.1}, seed);
        DemoMatch& match = battery.match;
        const int thief = battery.put_on(1);
        battery.until(MatchPhase::pitch);
        // The steal is ordered once the pitch phase has begun, so the friend sees the runner go
        // only after his delay.
        match.pitch.steal_goals[thief] = 2;
        battery.until(MatchPhase::live);
        ASSERT_TRUE(match.field->holds(slots::CATCHER));
        const double caught_at = match.age;
        for (Patience wait(120); wait(!match.field->play.throwing);) battery.step();
        // The second covers the way there, his reaction and the way back, at 0.2 s of delay.
        EXPECT_LE(match.age - caught_at, 1.0) << seed;
        EXPECT_EQ(match.field->play.throw_base, 2);
        EXPECT_LE(match.field->play.throw_duration, 1.6) << "a short press is no weak throw";
    }
}

TEST(RemoteCatcher, ThrowsWhenPressAndEndComeTogetherAfterTheCatch) {
    for (int64_t seed = 1; seed <= 8; ++seed) {
        // The press lasts 0.05 s on a line of 0.3 s, so its beginning and end may be heard
        // together. The late reaction puts both after the catch.
        Battery battery({.delay = 0.3, .reaction = 0.7, .holds = 0.05}, seed);
        DemoMatch& match = battery.match;
        const int thief = battery.put_on(1);
        battery.until(MatchPhase::pitch);
        match.pitch.steal_goals[thief] = 2;
        battery.until(MatchPhase::live);
        // Also ends if the play is over without a throw, which the next check then reports.
        const double caught_at = match.age;
        while (match.phase == MatchPhase::live && !match.field->play.throwing) battery.step();
        EXPECT_TRUE(match.field->play.throwing) << seed;
        EXPECT_LE(match.age - caught_at, 2.0) << seed;
    }
}

TEST(RemoteCatcher, TagsARunnerWhoComesToHim) {
    for (int64_t seed = 1; seed <= 5; ++seed) {
        Battery battery({.delay = 0.2}, seed);
        DemoMatch& match = battery.match;
        const int runner = battery.put_on(3);
        battery.until(MatchPhase::pitch);
        match.pitch.steal_goals[runner] = HOME;
        battery.until(MatchPhase::live);
        // He has to come, long after the ball.
        const int outs = match.rules.outs;
        while (match.phase == MatchPhase::live && match.phase_age < 5 && match.rules.outs == outs) {
            // Renewed each step, so that the runner keeps on for home instead of turning back. The
            // pitcher stays out of it.
            match.rules.runners.at(runner).force_target = HOME;
            battery.step(false);
        }
        EXPECT_EQ(match.rules.outs, outs + 1) << seed;
    }
}

TEST(RemoteCatcher, PutsOutWhoIsThrownOutAtHome) {
    int outs = 0;
    for (int64_t seed = 1; seed <= 20; ++seed) {
        Battery battery({.delay = 0.2}, seed);
        DemoMatch& match = battery.match;
        battery.put_on(3);
        match.baserunning->goes_on_contact = true;
        // Waits until the ball is really in the air, since it is about to be replaced by a batted
        // one.
        for (Patience wait; wait(match.phase != MatchPhase::pitch || !match.active_ball->live);) battery.step();
        // To the man at second, who throws the batter out first.
        const DVec3 from(0, 0.6, 0), way(13, -2, -31);
        // A hit made by hand, as the batter never swings here: the ball gets its new path, batting
        // is told that it was struck and no longer moves it, and the signal starts the play as a
        // real hit would.
        match.stage.batting.ball->launch(from, way);
        match.stage.batting.phase = Batting::Phase::batted;
        match.stage.batting.moves_ball = false;
        match.stage.batting.ball_struck.emit({from, way, 127});
        for (Patience wait; wait(match.phase == MatchPhase::live);) battery.step();
        // Two outs mean the batter at first and then the runner at home. The play varies with the
        // seed, so 10 of 20 will do.
        outs += match.rules.outs == 2;
    }
    EXPECT_GE(outs, 10);
}

TEST(RemoteCatcher, HasTheOthersFetchWhatNeitherOfTheTwoGoesFor) {
    Battery battery({.fetches = false});
    DemoMatch& match = battery.match;
    battery.put_on(1);
    battery.until(MatchPhase::pitch);
    for (Patience wait; wait(!match.active_ball->live);) battery.step();
    const DVec3 from = match.active_ball->state.p, wide(-1.2, 1.6, 0);
    // The pitch is turned in flight from where it is, towards a point 1.2 m to the side, so that
    // it gets past the catcher.
    match.active_ball->state = pitch_physics::state(from, pitch_physics::aim_velocity(from, wide, 36, 0), 0);
    battery.until(MatchPhase::live);
    // Nobody has the ball when play begins. The friend does not fetch and the pitcher is not
    // played, so the play can only end if the other fielders go for it.
    EXPECT_LT(match.field->play.possession, 0);
    while (match.phase == MatchPhase::live && match.phase_age < 30) battery.step(false);
    EXPECT_EQ(match.phase, MatchPhase::between);
    EXPECT_LT(match.phase_age, 20);
}

TEST(RemoteCatcher, LeadsThePitcher) {
    Battery battery({.delay = 0.1});
    DemoMatch& match = battery.match;
    const Pitching& rig = match.stage.pitching;
    EXPECT_FALSE(match_view(match).can_pitch);
    for (Patience wait; wait(!match.pitchcom->signs.confirmed);) battery.step(false);
    for (Patience wait; wait(!match_view(match).can_pitch);) battery.step(false);  // he squats down first
    const PitchSign& sign = match.pitchcom->signs.called;
    // The pitcher tries each pitch he has and another target, and still the catcher's sign stands.
    for (const int kind : rig.available_kinds) match.controls->select_pitch(kind);
    match.controls->pitch_aim({0.6, 1.5});
    EXPECT_EQ(rig.kind, sign.kind);
    EXPECT_EQ(rig.aim, sign.target);
    // A call for the pitch before, and one that nobody here can throw.
    battery.partner.catcher().take(CatcherCall{.confirmed = true, .sign = {1 - sign.kind, {}}, .plate = -5});
    // The sign before this is for another plate, and this one is for the right plate but names no
    // pitch. Neither may replace the sign that holds.
    battery.partner.catcher().take(CatcherCall{.confirmed = true, .sign = {-1, {}}, .plate = match.rules.play_serial});
    battery.step(false);
    EXPECT_EQ(rig.kind, sign.kind);
    // He thinks again.
    battery.partner.catcher().take(CatcherCall{.plate = match.rules.play_serial});
    // An unconfirmed call for the present plate withdraws the sign at once, without a step in
    // between.
    EXPECT_FALSE(match_view(match).can_pitch);
}

TEST(RemoteCatcher, ThrowsTheBallBackToThePitcher) {
    Battery battery({.delay = 0.1});
    DemoMatch& match = battery.match;
    const PracticeCatcher& body = *match.stage.catching.body;
    const int caught = match.stage.catching.caught;
    for (Patience wait; wait(match.stage.catching.caught == caught);) battery.step();
    // Zero stands for not yet thrown, and the first step that shows the ball returning fills it
    // in.
    Vec3 left_from(0.0f);
    while (match.phase != MatchPhase::ready) {
        // Read before the step, because the ball leaves the hand during it and the hand has moved
        // on afterwards.
        const Vec3 hand = body.hand_world();
        battery.step();
        if (match.stage.pitching.delivery.ball == Pitching::BallAt::returning && left_from == Vec3(0.0f))
            left_from = hand;
    }
    EXPECT_NE(left_from, Vec3(0.0f));
    EXPECT_EQ(match.stage.pitching.delivery.ball, Pitching::BallAt::hand);
}

TEST(RemoteCatcher, IsHeldWithTheMatch) {
    Battery battery({.delay = 0.1});
    DemoMatch& match = battery.match;
    battery.until(MatchPhase::pitch);
    const double age = match.age;
    match.hold(true);
    EXPECT_EQ(match.phase, MatchPhase::ready);  // nobody has pitched
    // The friend's press arrives while the match is held. It has to be noted as heard although the
    // match's clock stands still for all 30 steps.
    battery.partner.catcher().take(CatcherHands{.events = {{7, MatchPartner::Event::throw_begin}}});
    for (int i = 0; i < 30; ++i) battery.step();
    EXPECT_EQ(match.age, age);
    EXPECT_EQ(battery.partner.catcher().last_event(), 7);
    match.hold(false);
    // Once released, the pitch that was broken off is made anew and the match gets through it.
    battery.until(MatchPhase::between);
    EXPECT_GT(match.age, age);
}
