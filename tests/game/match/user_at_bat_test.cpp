// The user while his team bats: every hit counts once, his eye never leaps, and time that flies by changes nothing.
#include <gtest/gtest.h>

#include <set>

#include "scripts/ball/bags.h"
#include "scripts/ball/ball_rules.h"
#include "scripts/match/bench.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/profile/demo_profile.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1 / 60.0;

// The members are built in this order because the player needs the match. The seed is set before
// start_match so that it holds for the match about to begin.
struct Played {
    BareMatch bare;
    DemoMatch& match = bare.match();
    ScriptedPlayer player;
    explicit Played(int64_t seed) : player(match, seed, {}) {
        match.seed = seed;
        match.start_match("SS");
    }
    // Input first, then the match, so that it is acted upon in the same step.
    void step() {
        player.step(STEP);
        match.advance(STEP);
    }
    // Returns at once if he is in that mode already, and false if the match ended first, so
    // callers must check the result.
    bool until(UserMode mode) {
        for (Patience wait; wait(match.mode != mode && match.phase != MatchPhase::finished);) step();
        return match.mode == mode;
    }
};

}  // namespace

TEST(UserAtBat, RunsOnThroughTheSameEyesAndWalksIntoTheDugout) {
    Played play(10);  // he gets on, and is put out there
    // With skipping on, time on the bench would fly by instead of running step for step.
    play.match.bench->auto_skip = false;
    for (const UserMode next : {UserMode::batting, UserMode::running, UserMode::dugout, UserMode::bench}) {
        Transform before;  // a foul may call him back to the plate first
        for (Patience wait; wait(play.match.mode != next && play.match.phase != MatchPhase::finished);) {
            // The camera is asked for anew before each step because it belongs to the present
            // role. When the loop ends, this is the last view before the change.
            before = play.match.role()->camera()->world_transform();
            play.step();
        }
        ASSERT_EQ(play.match.mode, next);
        if (next == UserMode::batting) continue;  // from the field: another place
        const Transform now = play.match.role()->camera()->world_transform();
        // The eye may move 0.2 m at most in the step that changes the role, and turn by about 11
        // degrees, which is what a cosine of 0.98 allows.
        EXPECT_LT(glm::distance(now.origin, before.origin), 0.2f) << int(next);
        EXPECT_GT(glm::dot(now.basis[2], before.basis[2]), 0.98f) << int(next);
    }
    for (int i = 0; i < 100; ++i) play.step();  // he turns round and sits down
    const Transform eye = play.match.role()->camera()->world_transform();
    // A camera looks along its negative z axis, so this asks that he faces the given point within
    // about 8 degrees.
    EXPECT_GT(glm::dot(-eye.basis[2], glm::normalize(Vec3(0, 1.2f, -18.4f) - eye.origin)), 0.99f);
}

TEST(UserAtBat, HoldsTheBatAsHeLastDid) {
    Played play(5);
    Batting& rig = play.match.stage.batting;
    ASSERT_TRUE(play.until(UserMode::batting));
    // This call is the user's own choice, while the next line writes the field past it. Only the
    // choice may come back at his next plate appearance.
    EXPECT_TRUE(rig.set_grip_mode("short"));
    rig.grip_mode = "long";  // as another man held it
    const int first = play.match.user.plate_appearances;
    // Being at bat is not enough, since he still is; the count of his plate appearances must have
    // moved on too.
    for (Patience wait; wait(play.match.mode != UserMode::batting || play.match.user.plate_appearances == first);) {
        play.step();
    }
    EXPECT_EQ(rig.grip_mode, "short");
}

// Plays the same seed twice up to the bench and compares how the match stands when he has to leave
// it, once in plain time and once skipped.
TEST(UserAtBat, SkippedTimeIsTheSameGame) {
    std::array<std::vector<int>, 2> scores;
    for (const bool skips : {false, true}) {
        Played play(4);
        play.match.bench->auto_skip = false;
        ASSERT_TRUE(play.until(UserMode::dugout));
        ASSERT_TRUE(play.until(UserMode::bench));
        for (int i = 0; i < 100; ++i) play.step();  // he sits down first
        play.match.bench->auto_skip = skips;
        // Nothing steers him from here on, so both runs get the same input however many ticks they
        // take.
        play.match.controls->set_move(Vec2(0.0f));
        const double from = play.match.age;
        int ticks = 0;
        // Goes through physics_step, since one tick of it may carry the match on by many steps.
        for (; play.match.mode == UserMode::bench && play.match.phase != MatchPhase::finished; ++ticks)
            play.match.physics_step(STEP);
        // Match time gone by for each second of ticks: 600 ticks are 10 s, so an age grown by 10 s
        // gives 1.
        const double rate = (play.match.age - from) / (ticks * STEP);
        EXPECT_NEAR(rate, skips ? Bench::FAST_STEPS : 1, 0.5);
        EXPECT_FALSE(play.match.bench->skipping);
        scores[skips] = {play.match.rules.score[0], play.match.rules.score[1], play.match.rules.completed_plates};
    }
    EXPECT_EQ(scores[0], scores[1]);
}

// Counts his runs twice, as the rules announce them and as the summaries report them, and wants
// both sums equal.
TEST(UserAtBat, SeesEveryRunOfHisOwnAndHasItCounted) {
    int runs = 0;
    int64_t counted = 0;
    for (int64_t seed = 1; seed <= 20 && runs < 2; ++seed) {
        Played play(seed);
        DemoMatch& match = play.match;
        match.rules.recorded.connect(match, [&](const RulesEvent& event) {
            // Other events and runners who are not his leave the counter alone.
            const RunnerRecord* const man = event.event == Ruling::run ? match.rules.runner(event.runner) : nullptr;
            if (!man || !match.own_runner(*man)) return;
            ++runs;
            EXPECT_FALSE(match.bench->skipping) << "seed " << seed << " at " << match.age;
        });
        match.match_finished.connect(match, [&](const MatchSummary& summary) { counted += summary.runs; });
        // Each match is played out even after the second run, because its summary comes only with
        // the end.
        while (match.phase != MatchPhase::finished) {
            play.player.step(STEP);
            match.physics_step(STEP);
        }
    }
    EXPECT_GT(runs, 0);
    EXPECT_EQ(counted, runs);
}

TEST(UserAtBat, NothingStaysHeldOverAPause) {
    Played play(8);
    ASSERT_TRUE(play.until(UserMode::running));
    play.match.controls->set_move({0, -1});
    // Stick and slide are both held as the pause begins, and nobody lets go of them afterwards.
    play.match.controls->slide_press();
    play.match.advance(STEP);
    play.match.toggle_pause();
    const Vec3 at = play.match.runner->carrier().position;
    play.match.advance(STEP);
    // Exactly the same place: a step under the pause must not move him at all.
    EXPECT_EQ(play.match.runner->carrier().position, at);
    play.match.toggle_pause();
    play.match.advance(STEP);
    // The first step after the pause must already find the stick centred and the slide released.
    EXPECT_EQ(play.match.runners->runner->move_input, Vec2(0.0f));
    EXPECT_FALSE(play.match.runners->runner->slide_hold);
}

// He lets go of the stick a few steps past the bag, where nobody tags him.
TEST(UserAtBat, IsCalledBackToTheBagBesideWhichHeStands) {
    // Each seed replaces the match, so the helpers below go through play afresh instead of keeping
    // references to one that is gone.
    std::optional<Played> play;
    const auto man = [&] { return play->match.rules.runner(play->match.runners->human_runner_id); };
    // He stands on a base in a live play, fewer than two are out, and a fielder who is more than
    // 15 m away has the ball, so no tag is near.
    const auto safe = [&] {
        const DemoMatch& now = play->match;
        const int holder = now.field->play.possession;
        return now.mode == UserMode::running && now.phase == MatchPhase::live && man() && man()->on_base &&
               now.rules.outs < 2 && holder >= 0 &&
               glm::distance(now.field->position(holder), now.runner->carrier().position) > 15;
    };
    // The match is tested for existence before safe(), which reads through it.
    for (int64_t seed = 1; seed <= 12 && !(play && safe()); ++seed) {
        play.emplace(seed);
        for (Patience wait; wait(!safe() && play->match.phase != MatchPhase::finished);) play->step();
    }
    ASSERT_TRUE(safe());
    DemoMatch& match = play->match;
    const int base = man()->base;
    match.controls->set_move(Vec2(0.0f));
    FpRunner& body = *match.runners->runner;
    const Vec3 bag(BAGS[size_t(base)]), middle(0, 0, float(-BAG_OFFSET));
    // Two metres past the bag, on the line from the middle of the infield outwards.
    body.set_world_position(bag + glm::normalize(bag - middle) * 2.0f);  // on the other side stands a glove
    body.velocity = Vec3(0.0f);
    body.first_base_overrun_protected = false;  // he has turned towards the next one
    const double since = match.age;
    for (Patience wait; wait(match.phase == MatchPhase::live);) match.advance(STEP);
    // The play must wait for him a while, more than 3 s, but not for ever, less than 15 s.
    EXPECT_LT(match.age - since, 15);
    EXPECT_GT(match.age - since, 3) << "he had no time to go back by himself";
    for (Patience wait; wait(match.phase == MatchPhase::between);) match.advance(STEP);
    // He was neither put out nor sent elsewhere: the same base is still his when the next phase
    // begins.
    ASSERT_TRUE(man() && man()->running());
    EXPECT_EQ(man()->base, base);
    for (Patience wait; wait(!match.runner->on_his_bag());) match.advance(STEP);
    EXPECT_TRUE(match.runner->on_his_bag());
}

// From where he has strayed no straight way leads back, as in a dugout's corner: the next pitch comes all the same.
TEST(UserAtBat, IsBackOnHisBagFromBehindAWall) {
    Played play(7);  // he gets on, and stays there
    DemoMatch& match = play.match;
    const auto waits = [&] { return match.mode == UserMode::running && match.phase == MatchPhase::ready; };
    for (Patience wait; wait(!waits() && match.phase != MatchPhase::finished);) play.step();
    ASSERT_TRUE(waits());
    const Vec3 astray(-20, 0, 10);
    match.runners->runner->set_world_position(astray);
    // The two walls form a corner round him, one close on the side of lower z and one on the side
    // of higher x, each 40 m long. The straight way to the infield is barred.
    match.make<BoxShape>("Wall", Vec3(40, 4, 1)).set_position(astray - Vec3(0, 0, 1));
    match.make<BoxShape>("Wall", Vec3(1, 4, 40)).set_position(astray + Vec3(1, 0, 0));
    // Nobody steers him here; the match must leave the ready phase by its own means, and with him
    // on the bag.
    for (Patience wait(60 * 60); wait(match.phase == MatchPhase::ready);) match.advance(STEP);
    EXPECT_TRUE(match.runner->on_his_bag());
}

// Everybody waits for him, and he has put his phone aside, or strolls about without end.
TEST(UserAtBat, GoesOnByHimselfWhereHeIsAwaited) {
    // With 0 the stick rests, with 1 it is pushed fully while its direction keeps turning.
    for (const float push : {0.0f, 1.0f}) {
        bool was_sent = false, was_out = false;
        // Further seeds are played only until both situations have come up, the walk to an awarded
        // base and the way into the dugout.
        for (int64_t seed = 1; seed <= 8 && !(was_sent && was_out); ++seed) {
            Played play(seed);
            DemoMatch& match = play.match;
            match.bench->auto_skip = false;
            while (match.phase != MatchPhase::finished) {
                play.step();
                const bool sent = match.phase == MatchPhase::award && match.mode == UserMode::running;
                // Marks the situation that has just been met; the loop further down then waits for
                // the end of that one.
                if (!sent && match.mode != UserMode::dugout) continue;
                (sent ? was_sent : was_out) = true;
                const auto awaited = [&] {
                    return sent ? match.phase == MatchPhase::award : match.mode == UserMode::dugout;
                };
                for (Patience wait(90 * 60); wait(awaited());) {
                    // The direction goes once round in about 6.3 s, so he is in motion without
                    // ever heading for the place where he is awaited.
                    match.controls->set_move(push * Vec2(std::sin(match.age), std::cos(match.age)));
                    match.advance(STEP);
                }
            }
        }
        EXPECT_TRUE(was_sent && was_out);
    }
}

// Forced on, he stays on his bag and wants the play to end: two men on one bag would be left.
TEST(UserAtBat, CannotGiveUpABaseToWhichHeIsForced) {
    bool forced = false;
    for (int64_t seed = 2; seed <= 20 && !forced; ++seed) {
        Played play(seed);
        DemoMatch& match = play.match;
        const auto is_forced = [&] {
            const bool runs = match.mode == UserMode::running && match.phase == MatchPhase::live && match.batted();
            // A target above 1 leaves out the batter on his way to first; only a man forced on
            // from a base counts.
            return runs && match.rules.force_target(match.runners->human_runner_id) > 1;
        };
        while (match.phase != MatchPhase::finished && !is_forced()) play.step();
        forced = is_forced();
        match.controls->set_move(Vec2(0.0f));
        for (Patience wait(60 * 60); wait(match.phase == MatchPhase::live);) {
            // Asked for again before each step, as someone would who insists on staying.
            match.controls->hold_base();
            match.advance(STEP);
        }
        std::set<int> held;
        for (const auto& [id, man] : match.rules.runners) {
            if (!man.running() || man.base == 0) continue;
            // The insertion fails if another man still running holds the same base, so this finds
            // two men on one bag.
            EXPECT_TRUE(held.insert(man.base).second) << "seed " << seed;
        }
    }
    EXPECT_TRUE(forced);
}

// The stick held down at the wall takes him nowhere: no play waits for that.
TEST(UserAtBat, IsNotInMotionAgainstAWall) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("SS");
    match.bench->auto_skip = false;
    // Puts him straight into the running role, with no need to get on base first.
    match.take_role(UserMode::running);
    const std::pair<Vec3, Vec2> walls[] = {{{0, 0, 19}, {0, 1}}, {{33.4f, 0, -4.6f}, {0.78f, 0.63f}}};  // and aslant
    for (const auto& [from, way] : walls) {
        match.runner->walk_back_from(from, {0, 0, 0});
        match.controls->set_move({0, 0});
        // One step with the stick at rest parts the two walls, so that motion begins anew at each.
        match.advance(STEP);
        match.controls->set_move(way);
        match.advance(STEP);
        // Being pushed off counts as motion at first; only after two seconds against the wall must
        // it have ceased.
        EXPECT_TRUE(match.runner->in_motion());
        for (int i = 0; i < 120; ++i) match.advance(STEP);
        EXPECT_FALSE(match.runner->in_motion()) << from.x;
    }
}

// Past his base he runs about for ever: the play ends all the same.
TEST(UserAtBat, HoldsNoPlayUpByRunningAbout) {
    // With 0 he runs straight on, with 1 he circles in about 6.3 s and with 3 in about 2.1 s.
    for (const float turns : {0.0f, 1.0f, 3.0f}) {  // rad/s
        int plays = 0;
        for (int64_t seed = 4; seed <= 12 && plays == 0; ++seed) {
            Played play(seed);
            DemoMatch& match = play.match;
            while (match.phase != MatchPhase::finished) {
                play.step();
                const RunnerRecord* const man = match.rules.runner(match.runners->human_runner_id);
                const bool runs = match.mode == UserMode::running && match.phase == MatchPhase::live;
                // Waits until a base is his, since before that he still has a reason to run.
                if (!runs || !man || !man->on_base) continue;
                ++plays;
                for (Patience wait(60 * 60); wait(match.phase == MatchPhase::live);) {
                    // With no turning this stays at (0, -1), the stick pushed one way for good.
                    match.controls->set_move({std::sin(turns * match.age), -std::cos(turns * match.age)});
                    match.advance(STEP);
                }
            }
        }
        // The loops above would also pass if he never got on base, so at least one play must have
        // been tried.
        EXPECT_GT(plays, 0);
    }
}

class LearnerAtBat : public testing::TestWithParam<std::pair<int, int>> {};  // level, matches that he has finished
// Two kinds of learner: one at level 0 with nine matches behind him, one at level 2 with none.
INSTANTIATE_TEST_SUITE_P(Learners, LearnerAtBat, testing::Values(std::pair(0, 9), std::pair(2, 0)));

TEST_P(LearnerAtBat, GetsItDownTheMiddleUntilHeHasHit) {
    Played play(3);
    DemoMatch& match = play.match;
    match.difficulty = GetParam().first;
    match.stage.profile.games = GetParam().second;
    const Batting& rig = match.stage.batting;
    double widest = 0;  // m from the middle, of those that he gets once he has hit
    int seen = 0;
    // Judges each pitch as it is launched, before he could do anything about it. Those thrown
    // while he is not at bat are ignored.
    const auto launched = match.stage.batting.pitch_launched.connect([&](const PitchRelease& pitch) {
        if (match.mode != UserMode::batting) return;
        const double aside = glm::distance(pitch.target, ball_rules::ZONE_MIDDLE);
        if (match.user.hits > 0) {
            widest = std::max(widest, aside);
        } else {
            // Until he has a hit, the target lies within 15 cm of the middle of the zone.
            EXPECT_LT(aside, 0.15);
            EXPECT_EQ(rig.pitch.release.kind, 0) << "straight, as batting practice begins";
        }
        // Sets his hits to 1, 0, 1 and so on, so the pitches take turns: the first, third and
        // fifth meet a man without a hit, the second, fourth and sixth one who has hit.
        match.user.hits = ++seen % 2;
    });
    for (Patience wait; wait(seen < 6 && match.phase != MatchPhase::finished);) {
        // While he bats only the match moves on, so he never swings and the hits stay as the
        // handler has set them.
        if (match.mode == UserMode::batting) match.advance(STEP);  // he only looks at them
        else play.step();
    }
    // The handler refers to variables of this test that are gone before the match is, so it has to
    // be taken off first.
    match.stage.batting.pitch_launched.disconnect(launched);
    // One pitch farther out than 20 cm is enough to show that the kindness ends with the first
    // hit.
    EXPECT_GT(widest, 0.2);
}
