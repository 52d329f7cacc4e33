/*
 * Checks the course of a match, mostly in two ways. Whole matches are run from a seed and compared
 * by fingerprint, and single plays are staged by hand: Play brings a match to its first pitch, the
 * test then sets counts, launches the ball or emits the batting signals itself, and the match is
 * advanced in fixed steps until the play is over. What is compared then is the state of the rules
 * and the message shown. Order matters in the staged plays: a man has to be put on base before the
 * pitch that the test takes over.
 */
#include "scripts/match/demo_match.h"

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/rulings.h"
#include "scripts/practice/batting.h"
#include "support/bare_match.h"
#include "support/patience.h"

using engine::DVec3;

namespace {

constexpr double STEP = 1.0 / 60;

// A match in its first half-inning, with a pitch on its way to the first batter.
struct Play {
    Play() {
        match.seed = 1;
        match.start_match("");
        for (Patience wait; wait(match.phase != MatchPhase::pitch);) match.advance(STEP);
    }
    // Whoever is there runs on base: the play itself is made by hand.
    void put_on(int base) {
        match.rules.start_live_ball();
        const int id = match.rules.active_batter;
        // He touches the bases in turn, so put_on(3) gives 1, 2 and 3, and end_play then closes
        // the plate so that the next batter comes up with him on base.
        for (int next = 1; next <= base; ++next) match.rules.touch_base(id, next, match.age);
        match.rules.end_play();
        match.plate_cycle->new_plate();
        for (Patience wait; wait(match.phase != MatchPhase::pitch);) match.advance(STEP);
    }
    void hit(const DVec3& velocity, const DVec3& from = {0, 0.9, -0.3}) {
        match.active_ball->launch(from, velocity);
        batting.phase = Batting::Phase::batted;
        batting.moves_ball = false;
        // The third value is the launch angle in degrees: {0, 27, -44} has length 51.6, and
        // asin(27 / 51.6) gives about 31.5.
        batting.ball_struck.emit({from, velocity, glm::degrees(std::asin(velocity.y / glm::length(velocity)))});
    }
    void play_on(MatchPhase until = MatchPhase::between) {
        // Gives up after 3600 steps, a minute of play. The ASSERT leaves only this helper, and the
        // test that called it goes on.
        for (int i = 0; i < 60 * 60 && match.phase != until; ++i) match.advance(STEP);
        ASSERT_EQ(match.phase, until);
    }
    // The order of these three matters: match refers into bare and batting into match, and members
    // are initialised as they are declared.
    BareMatch bare;
    DemoMatch& match = bare.match();
    Batting& batting = match.stage.batting;
};

}  // namespace

TEST(DemoMatch, PlaysTheSameMatchAgainWhateverCameBefore) {
    BareMatch bare;
    const match_run::Report first = bare.play({.seed = 3});
    // The message, and front() with it, is evaluated only when the expectation fails, so it is not
    // called on an empty list.
    EXPECT_TRUE(first.faults.empty()) << first.faults.front();
    EXPECT_NE(bare.play({.seed = 4}).fingerprint, first.fingerprint);
    EXPECT_EQ(bare.play({.seed = 3}).fingerprint, first.fingerprint);
}

TEST(DemoMatch, LeavesNothingInTheUsersBodyForTheNextMatch) {
    const match_run::Order order{.role = "SS", .seed = 2, .longest = 240, .told = {}};
    const auto alone = [&] {
        BareMatch fresh;
        return fresh.play(order).fingerprint;
    };
    BareMatch bare;
    bare.play({.role = "SS", .seed = 1, .told = {}});
    EXPECT_EQ(bare.play(order).fingerprint, alone());
}

TEST(DemoMatch, JudgesBattedBallsWhereTheyGo) {
    struct Case {
        const char* what;
        DVec3 velocity, from;
        const char* label;
        int batter_base;  // where he ends; -1: he still bats
    };
    const DVec3 plate(0, 0.9, -0.3);
    // The foul lines run at 45 degrees, so a ball is outside when it goes farther sideways than
    // outward: 9.5 against 8, and 24 against 21. The double starts 114 m out and is driven down at
    // the ground, so that it bounces close to the wall.
    for (const Case& hit : std::initializer_list<Case>{
             {"over centre", {0, 27, -44}, plate, "1득점", 4},
             {"over the stands at right", {40, 27, -28}, plate, "파울", -1},
             {"back to the net", {2, 12, 14}, plate, "파울", -1},
             {"rolls dead before first, outside", {9.5, 0, -8}, plate, "파울", -1},
             {"bounces over the wall", {0, -30, -20}, {0, 1, -114}, "볼 데드! 2베이스 진루", 2},
             {"foul past the bag, then back", {-24, 2, -21}, plate, "파울", -1}}) {
        SCOPED_TRACE(hit.what);
        Play play;
        const int batter = play.match.plate.batter;
        play.hit(hit.velocity, hit.from);
        play.play_on();
        EXPECT_EQ(play.match.message, hit.label);
        if (hit.batter_base < 0) {
            EXPECT_EQ(play.match.rules.active_batter, batter);
        } else if (hit.batter_base == 4) {
            EXPECT_EQ(play.match.rules.score[0], 1);
        } else {
            EXPECT_EQ(play.match.rules.bases[size_t(hit.batter_base - 1)], batter);
        }
    }
}

TEST(DemoMatch, LetsTheBatterRunOnAThirdStrikeThatWasDropped) {
    Play play;
    play.match.rules.strikes = 2;
    for (Patience wait; wait(play.batting.phase != Batting::Phase::incoming);) play.match.advance(STEP);
    // Loose behind the plate and moving away, as +z is behind the batter.
    play.match.active_ball->launch({0.4, 0.3, 1.8}, {1, 1, 6});
    play.batting.phase = Batting::Phase::result;
    play.batting.pitch_resolved.emit({Batting::Result::Kind::swinging_strike, false});
    play.play_on(MatchPhase::live);
    EXPECT_FALSE(play.match.batted());
    play.play_on();
    // The race to first may end either way; the count of outs has to agree with it, and the plate
    // is complete in both cases.
    const bool reached = play.match.rules.bases[0] >= 0;
    EXPECT_EQ(play.match.rules.outs, reached ? 0 : 1);
    EXPECT_EQ(play.match.rules.completed_plates, 1);
}

// Off the mitt it lies at his feet, or goes to the net; two out or not, nobody runs for the first kind.
TEST(DemoMatch, SendsAManOnWhenAPitchGetsFarEnoughAway) {
    for (const bool far : {false, true}) {
        for (const int outs : {0, 2}) {
            SCOPED_TRACE(testing::Message() << (far ? "far, " : "near, ") << outs << " out");
            Play play;
            play.match.rules.outs = outs;
            play.put_on(1);
            play.batting.pitch_launched.connect([&](const PitchRelease&) {
                play.batting.pitch.catchers_luck = far ? 0.0079 : 0;
            });
            const int man = play.match.rules.bases[0];
            for (Patience wait; wait(play.match.phase == MatchPhase::pitch);) {
                // Renewed before each step, because the computer batter may decide on a swing in
                // between, and a ball that is hit does not reach the mitt.
                play.batting.pitch.swing_at = INFINITY;
                play.match.advance(STEP);
            }
            ASSERT_EQ(play.match.phase, MatchPhase::live);
            play.play_on();
            EXPECT_EQ(play.match.rules.bases[far ? 1 : 0], man);
            EXPECT_EQ(play.match.rules.outs, outs);
            EXPECT_EQ(play.match.field->play.possession, 1) << "the catcher has fetched it";
        }
    }
}

TEST(DemoMatch, WalksABatterWhomThePitchHit) {
    Play play;
    play.put_on(1);
    const int batter = play.match.plate.batter;
    play.batting.phase = Batting::Phase::result;
    play.batting.body_pitch_contact.emit({{}, {-0.6f, 1, -0.3f}});
    // Known at once, with no step advanced: the verdict is given while the signal is being
    // handled.
    EXPECT_EQ(play.match.last_call.verdict, Verdict::hit_by_pitch);
    play.play_on();
    EXPECT_EQ(play.match.rules.bases[0], batter);
    // The man on first is forced on to second by the batter.
    EXPECT_GE(play.match.rules.bases[1], 0);
}

// Quick tempo: nobody waits for the umpire but at a new half-inning and after a dead ball.
TEST(DemoMatch, SetsThePaceOfEachPlate) {
    Play play;
    const PlateFacts& plate = play.match.plate;
    const auto next = [&](Verdict call) {
        // No time passes between the call and the new plate, so plate, a reference, already shows
        // the terms for the next pitch.
        play.match.rulings->call(call);
        play.match.ending->end_play(PlayResult::over);
        play.match.plate_cycle->new_plate();
    };
    play.match.rules.pitch(PitchCall::ball, true, play.match.age);
    next(Verdict::ball);
    EXPECT_DOUBLE_EQ(plate.ready_delay, 0.5);
    EXPECT_TRUE(plate.play_ball_called);
    next(Verdict::foul);
    EXPECT_FALSE(plate.play_ball_called);
    play.match.rules.start_live_ball();
    play.match.rules.retire(play.match.rules.active_batter, OutReason::batter_before_first, 1, play.match.age);
    next(Verdict::out);
    // Unlike the foul, an out on a live ball needs no new call from the umpire, only a longer
    // pause, 0.7 against 0.5.
    EXPECT_DOUBLE_EQ(plate.ready_delay, 0.7);
    EXPECT_TRUE(plate.play_ball_called);
}

TEST(DemoMatch, SaysThatTheThirdOutTookARunAway) {
    Play play;
    play.put_on(3);
    MatchRules& rules = play.match.rules;
    rules.outs = 2;
    play.hit({0, 2, -20});
    rules.touch_base(rules.bases[2], 4, play.match.age);
    // The runner comes home before this out, and still the run does not count: the batter never
    // reached first, and his was the third out.
    rules.retire(rules.active_batter, OutReason::batter_before_first, 1, play.match.age + 1);
    play.match.ending->end_play(PlayResult::over);
    EXPECT_EQ(play.match.message, "득점 무효! 쓰리아웃 · 1회 초 종료  공수 교대");
    EXPECT_EQ(rules.score[0], 0);
    EXPECT_EQ(rules.half, 1);
}

// A glance elsewhere is nothing at a desk; a phone shows something else by then.
TEST(DemoMatch, WaitsForAPlayerWhoLooksAway) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    const auto look = [&](bool here, double seconds) {
        engine::device().focused = here;
        for (double t = 0; t < seconds; t += STEP) match.tree()->frame(STEP);
    };
    for (const auto build : {engine::Device::Build::desktop, engine::Device::Build::android}) {
        engine::device().build = build;
        const bool at_desk = engine::device().is_desktop();
        match.start_match("SS");
        look(true, 3);
        EXPECT_FALSE(match.frozen);
        // Three glances of 1.2 s make 3.6 s, well over the 1.7 s that freeze the match in one go,
        // so time away must not add up from glance to glance.
        for (int glance = 0; glance < 3 && at_desk; ++glance) {
            look(false, 1.2);
            EXPECT_FALSE(match.frozen);
            look(true, STEP);
        }
        look(false, at_desk ? 1.7 : STEP);
        EXPECT_TRUE(match.frozen);
        look(false, 3);
        look(true, 3);
        EXPECT_TRUE(match.frozen) << "he says himself when he is ready";
    }
}
