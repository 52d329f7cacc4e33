/*
 * Drives a match in small time steps and checks what whole matches and single plays come to. Whole
 * matches are left to a scripted player, who either reaches the end or is interrupted at random
 * moments, after which the checkpoint must bring back the last noted Standing. Single plays are
 * set up by hand: start_match, put_on for the runners, steps until the pitch phase, then hit in
 * place of the pitch, and steps for as long as the phase is live. Their result is gathered from
 * the recorded signal of the rules. Those connections must be cut after the play, because the
 * match outlives the local variables that they write to.
 */
#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/player.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/match_checkpoint.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

TEST(WholeMatches, EndByThemselvesWithoutAFault) {
    BareMatch bare;
    for (const int64_t seed : {1, 2, 3}) {
        const match_run::Report report = bare.play({.seed = seed});
        for (const std::string& fault : report.faults) ADD_FAILURE() << fault;
        EXPECT_EQ(report.tally.matches, 1);
        // Only the sums are compared, so it does not matter which of the two tallies belongs to
        // the user's team.
        EXPECT_EQ(report.summary.our_score + report.summary.opponent_score,
                  report.tally.runs[0] + report.tally.runs[1]);
        EXPECT_GE(report.tally.halves, 5);
    }
}

// All that must be the same once the match goes on.
struct Standing {
    MatchState rules;
    std::array<Record, 2> pitchers;
    // Hits, home runs, runs, catches, putouts and plate appearances, in the order in which of()
    // fills them. A tuple compares them all at once.
    std::tuple<int, int, int, int, int, int> user;
    std::vector<std::string> highlights;
    bool out = false;  // he walks back to the dugout

    // Takes copies, so a Standing keeps its values while the match plays on and can be held
    // against a later one.
    static Standing of(const DemoMatch& match) {
        const UserTotals& user = match.user;
        const std::array<PitcherState, 2>& pitchers = match.pitcher_book->states;
        return {
            .rules = match.rules,
            .pitchers = {pitchers[0].snapshot(), pitchers[1].snapshot()},
            .user = {user.hits, user.home_runs, user.runs, user.catches, user.putouts, user.plate_appearances},
            .highlights = user.highlights,
            .out = match.runner->returning_to_dugout,
        };
    }
};

// Whenever the game is killed, it goes on with the plate that was under way.
TEST(WholeMatches, GoOnFromAnyMoment) {
    constexpr int KILLS = 40;
    BareMatch bare;
    DemoMatch& match = bare.match();
    Random random(7);
    match.seed = 11;
    match.start_match("SS");
    ScriptedPlayer player(match, 11, {});
    Standing last = Standing::of(match);
    // Only interruptions in the middle of a match count towards the 40; a finished match is
    // replaced by a new one and the loop goes round again.
    for (int kills = 0; kills < KILLS;) {
        const double until = match.age + random.range(0, 25);
        while (match.age < until && match.phase != MatchPhase::finished) {
            const MatchPhase before = match.phase;
            player.step(1.0 / 60);
            match.advance(1.0 / 60);
            const bool saved = match.phase == MatchPhase::ready ||
                               (match.phase == MatchPhase::between && match.runner->returning_to_dugout);
            // Noted only on the step that enters the phase. Whatever changes later in the plate
            // must not get into it, since resuming goes back to that entry.
            if (saved && match.phase != before) last = Standing::of(match);
        }
        if (match.phase == MatchPhase::finished) {
            EXPECT_TRUE(MatchCheckpoint::read()->rules.finished) << "nobody has entered it in the records";
            match.start_match("SS");
            last = Standing::of(match);
            continue;
        }
        ++kills;
        match.leave();
        ASSERT_TRUE(match.resume_checkpoint()) << "kill " << kills;
        // Compared with the last noted state and not with the one at the moment of leaving: what
        // happened in the plate since then is dropped, and the plate starts over.
        const Standing now = Standing::of(match);
        EXPECT_TRUE(now.rules == last.rules) << "kill " << kills;
        EXPECT_EQ(now.pitchers, last.pitchers);
        EXPECT_EQ(now.user, last.user);
        EXPECT_EQ(now.highlights, last.highlights);
        EXPECT_EQ(now.out, last.out);
    }
}

// The ball leaves the bat at home in place of a pitch, with so many m/s.
void hit(DemoMatch& match, const DVec3& velocity) {
    const DVec3 from(0, 0.9, -0.3);
    Batting& batting = match.stage.batting;
    batting.ball->launch(from, velocity);
    batting.phase = Batting::Phase::batted;
    batting.moves_ball = false;
    // The signal comes last, so that whoever listens already finds the ball on its new way. The
    // third value is the launch angle in degrees: {-4, 10, -29} has a length of about 30.9, and
    // asin(10 / 30.9) gives about 19. The velocity must not be zero, as its length is the divisor.
    batting.ball_struck.emit({from, velocity, glm::degrees(std::asin(velocity.y / glm::length(velocity)))});
}

// Lets a runner touch every base up to his own within one live ball, as for third base 1, 2 and 3.
// The play is then ended and a new plate begun, so he stands there before the next pitch.
void put_on(DemoMatch& match, int base) {
    const int id = match.rules.start_live_ball();
    for (int next = 1; next <= base; ++next) match.rules.touch_base(id, next, match.age);
    match.rules.end_play();
    match.plate_cycle->new_plate();
}

// What a hit comes to with some men on: outs, and who stands where in the end.
std::string call_of(BareMatch& bare, int64_t seed, double rate) {
    constexpr double STEP = 1.0 / 60;
    DemoMatch& match = bare.match();
    Random random(seed);
    match.seed = seed;
    match.start_match("");
    // The runner furthest ahead is put on first, so nobody has to pass an occupied base on his
    // way. Each base is filled when the draw falls below 0.6 is not the case, that is from 0.6
    // upwards.
    for (const int base : {3, 2, 1}) {
        if (random.uniform() >= 0.6) put_on(match, base);
    }
    match.rules.outs = int(random.integer(0, 2));
    // Always in steps of 1/60, whatever the rate, so that the plays of one seed start from the
    // same situation and differ only once the ball is hit.
    for (Patience wait; wait(match.phase != MatchPhase::pitch);) match.advance(STEP);

    // The angles are in radians: up runs from about -29 to 57 degrees, and aside stays within 43
    // degrees, just inside the foul lines. The vector below has length 1, so speed is the exact
    // speed of the ball.
    const double speed = random.range(22, 43), up = random.range(-0.5, 1), aside = random.range(-0.75, 0.75);
    const DVec3 way(std::cos(up) * std::sin(aside), std::sin(up), -std::cos(up) * std::cos(aside));
    std::string call;
    const Connection log = match.rules.recorded.connect([&](const RulesEvent& event) {
        if (event.event == Ruling::out) call += format("out %d, ", event.runner);
        if (event.event == Ruling::run) call += format("run %d, ", event.runner);
    });
    hit(match, way * speed);
    for (Patience wait; wait(match.phase == MatchPhase::live);) match.advance(1 / rate);
    match.rules.recorded.disconnect(log);
    for (const int holder : match.rules.bases) call += format("%d ", holder);
    return call;
}

// Nobody is at second base when the ball is tossed in, and then somebody is.
TEST(WholeMatches, ABallThatIsTossedInComesToThePitcher) {
    constexpr double STEP = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("2B");
    for (Patience wait; wait(match.phase != MatchPhase::pitch);) match.advance(STEP);
    hit(match, {14.5, 12, -34});
    // From here on the play is decided and the ball is only on its way back, which is when a
    // newcomer at second base could confuse it.
    for (Patience wait; wait(!match.ball_return->tosses());) match.advance(STEP);
    const int holder = match.field->play.possession, throws = match.field->play.throw_count;
    double leap = 0;
    bool there = false;
    Vec3 before = match.active_ball->world_position();
    for (Patience wait; wait(match.phase == MatchPhase::live);) {
        const bool flies = glm::distance(before, match.field->pocket(holder)) > 5;
        // Happens once, as soon as the ball is more than 5 m from the hand that had it, so that it
        // is surely in the air when somebody turns up at the base.
        if (flies && !std::exchange(there, true)) match.stage.walker.set_world_position(Vec3(BAGS[2]));
        match.advance(STEP);
        const Vec3 now = match.active_ball->world_position();
        // The exchange hands out the old position and stores the new one, so this is the longest
        // way covered in one step. The limit of 1.5 m at 60 steps a second is 90 m/s, which a ball
        // set down elsewhere would exceed.
        leap = std::max(leap, double(glm::distance(now, std::exchange(before, now))));
    }
    EXPECT_TRUE(there);
    EXPECT_LT(leap, 1.5);
    EXPECT_EQ(match.field->play.throw_count, throws);
}

// They are on their way when the bat meets the ball.
TEST(WholeMatches, RunnersGetOnByCleanSingles) {
    constexpr double STEP = 1.0 / 60;
    const struct {
        const char* what;
        int from, to;
        DVec3 velocity;
    } cases[] = {
        {"a liner before the centre fielder", 1, 2, {-4, 10, -29}},
        {"a grounder past the pitcher", 1, 2, {-4.5, 4, -33}},
        {"a liner before the right fielder", 2, 3, {14, 8, -25}},
    };
    BareMatch bare;
    DemoMatch& match = bare.match();
    for (const auto& c : cases) {
        match.seed = 4;
        match.start_match("");
        put_on(match, c.from);
        // Bases are counted from 1 but stored from 0, so the man on first is at index 0.
        const int man = match.rules.bases[size_t(c.from) - 1];
        int reached = 0;
        const Connection log = match.rules.recorded.connect([&](const RulesEvent& event) {
            // Leaving a base is no progress and is passed over; of the other events the highest
            // base counts, even if he is recorded again at a lower one.
            if (event.runner == man && event.event != Ruling::base_left) reached = std::max(reached, event.base);
            EXPECT_FALSE(event.runner == man && event.event == Ruling::out) << c.what;
        });
        const Baseball& ball = *match.active_ball;
        // The pitch comes in from negative z. Waiting until it is within 1.5 m of home gives the
        // runners their start, which a hit at the beginning of the pitch phase would take from
        // them.
        for (Patience wait; wait(match.phase != MatchPhase::pitch || !ball.live || ball.state.p.z < -1.5);)
            match.advance(STEP);
        hit(match, c.velocity);
        for (Patience wait; wait(match.phase == MatchPhase::live);) match.advance(STEP);
        match.rules.recorded.disconnect(log);
        EXPECT_GE(reached, c.to) << c.what;
    }
}

TEST(WholeMatches, WalkOffTheFieldOrComeTogetherAfterTheLastOut) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    for (const bool won : {false, true}) {
        match.start_match("");
        match.rules.outs = 3;
        // A last inning with a score of 0 to 1 makes the third out end the match; otherwise it
        // only ends the half.
        if (won) match.rules.inning = match.rules.regulation_innings;
        if (won) match.rules.score = {0, 1};
        const Vec3 goal = won ? Vec3(RUBBER) : match.runners->dugouts[MatchScene::TEAM];
        std::array<float, slots::COUNT> far;
        const auto away = [&](int slot) { return glm::distance(match.field->position(slot), goal); };
        for (int slot = 0; slot < slots::COUNT; ++slot) far[size_t(slot)] = away(slot);
        match.ending->end_play(PlayResult::side_retired);
        EXPECT_EQ(match.phase, won ? MatchPhase::finished : MatchPhase::between);
        for (int step = 0; step < 55; ++step) match.advance(1.0 / 60);
        for (int slot = 0; slot < slots::COUNT; ++slot) {
            EXPECT_TRUE(match.field->actors[size_t(slot)]->visible) << slot;
            // After 55 steps, or about 0.9 s, each must be more than a metre nearer or within 2 m:
            // from 20 m he must be under 19, from 2.5 m under 2.
            EXPECT_LT(away(slot), std::max(2.0f, far[size_t(slot)] - 1)) << slot;
        }
    }
}

TEST(WholeMatches, APlayComesToTheSameAtAnyRate) {
    constexpr int PLAYS = 100;
    BareMatch bare;
    int different = 0;
    for (int64_t seed = 0; seed < PLAYS; ++seed) {
        const std::string calls[] = {call_of(bare, seed, 30), call_of(bare, seed, 60), call_of(bare, seed, 120)};
        if (calls[0] == calls[1] && calls[1] == calls[2]) continue;
        ++different;
        std::printf("play %d: %s | %s | %s\n", int(seed), calls[0].c_str(), calls[1].c_str(), calls[2].c_str());
    }
    // One play in a hundred may come out differently at 30, 60 and 120 steps a second; those that
    // do are printed above.
    EXPECT_LE(different, PLAYS / 100);
}

}  // namespace
