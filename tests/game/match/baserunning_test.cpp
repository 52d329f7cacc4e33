/*
 * Hits balls with known velocities into staged situations and looks at where the runners end up.
 * play() serves the tests that judge the outcome: it fills the bases, hits, measures the bodies on
 * each step through a callback, and gathers the touches and the remaining men into a Told. Tests
 * that look into the middle of a play, or throw a ball themselves, build a LivePlay directly. The
 * order counts in both: men are put on from the farthest base back, then the ball is hit, and only
 * then does the clock run. The last test runs a whole match instead.
 */
#include "scripts/match/baserunning.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <utility>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/demo_match.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/checkout.h"
#include "support/live_play.h"
#include "support/patience.h"

using namespace engine;

namespace {

// A staged play. men_on goes from the farthest base back, and a negative z sends the ball towards
// the outfield.
struct Hit {
    const char* name;
    std::vector<int> men_on;
    int outs;
    DVec3 velocity;
};
const Hit HITS[] = {
    {"single with the bases full", {3, 2, 1}, 0, {5, 9, -33}},
    {"into the gap", {2, 1}, 1, {-10, 14, -39}},
    {"grounder to short", {1}, 0, {-9, -2, -27}},
    {"high over the infield", {1}, 0, {3, 32, -9}},
    {"deep fly, a man on third", {3}, 1, {4, 24, -30}},
    {"into right, two out", {2}, 2, {17, 8, -32}},
};

struct Touch {
    int runner, base;
    // Seconds since the hit, so that plays can be compared with each other.
    double time;
};

// What a play leaves behind to be judged. nearest starts at infinity, so a play where nobody
// follows anybody passes its lower bound.
struct Told {
    std::vector<Touch> touches;
    double nearest = INFINITY;  // m between two men who run the same way
    double fastest = 0;         // m in a step of 1/60 s
    std::vector<RunnerRecord> left;
};

Told play(const Hit& hit, double dt) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    LivePlay play(tree.root(), hit.outs);
    for (const int base : hit.men_on) play.put_on(base);
    play.hit(hit.velocity);
    const double start = play.scene.age;
    std::map<int, Vec3> before;
    Told told;
    play.each_step = [&] {
        for (auto& [id, runner] : play.runners.ai_runners) {
            const Vec3 at = runner.body->world_position();
            // The way is brought to the length of a 1/60 s step: at 1/30 it is halved, at 1/120
            // doubled. A man's first step has nothing to compare with and is left out.
            if (before.contains(id)) told.fastest = std::max(told.fastest, glm::distance(at, before[id]) / (60 * dt));
            before[id] = at;
            for (auto& [other, ahead] : play.runners.ai_runners) {
                const Vec3 apart = ahead.body->world_position() - at;
                // Men who came on earlier have the lower id and are ahead. The product of the
                // velocities tells who runs along with whom: two men at 6 m/s on the same line
                // give 36, on two legs at a right angle 0, and two slow men fall below 4 as well.
                const bool follows = other < id && glm::dot(runner.body->velocity(), ahead.body->velocity()) > 4;
                if (follows) told.nearest = std::min(told.nearest, double(glm::length(apart)));
            }
        }
    };
    play.play(dt);
    for (const RuledFact& fact : play.ruled) {
        if (fact.fact.kind == FieldFact::Kind::touch)
            told.touches.push_back({fact.runner, fact.fact.base, fact.fact.time - start});
    }
    // Sorted by man and base, not by time, so that two touches close together cannot change places
    // between two frame rates.
    std::ranges::sort(told.touches, {}, [](const Touch& touch) { return std::pair(touch.runner, touch.base); });
    for (const auto& [id, man] : play.scene.rules.runners) {
        if (man.running()) told.left.push_back(man);
    }
    return told;
}

}  // namespace

TEST(Baserunning, BringsEverybodySomewhereAndNoTwoToOneBag) {
    for (const Hit& hit : HITS) {
        SCOPED_TRACE(hit.name);
        const Told told = play(hit, 1.0 / 60);
        EXPECT_GT(told.nearest, 0.67);
        // 0.15 m in 1/60 s is 9 m/s: a man who is set to his place instead of running there would
        // go over it.
        EXPECT_LT(told.fastest, 0.15);
        std::set<int> bases;
        for (const RunnerRecord& man : told.left) {
            EXPECT_TRUE(man.on_base) << man.id;
            // insert() fails for a base that is already in the set, that is, for a second man on
            // one bag.
            EXPECT_TRUE(bases.insert(man.base).second) << man.base;
        }
    }
}

TEST(Baserunning, TouchesTheSameBasesAtAnyRate) {
    for (const Hit& hit : HITS) {
        SCOPED_TRACE(hit.name);
        const Told usual = play(hit, 1.0 / 60);
        for (const double dt : {1.0 / 30, 1.0 / 120}) {
            const Told other = play(hit, dt);
            // Ends the test before the loop could reach past the shorter list.
            ASSERT_EQ(other.touches.size(), usual.touches.size()) << dt;
            for (size_t i = 0; i < usual.touches.size(); ++i) {
                EXPECT_EQ(other.touches[i].runner, usual.touches[i].runner) << dt;
                EXPECT_EQ(other.touches[i].base, usual.touches[i].base) << dt;
                // 0.05 s is three steps at the usual rate.
                EXPECT_NEAR(other.touches[i].time, usual.touches[i].time, 0.05) << dt;
            }
        }
    }
}

// A fly over the infield will be caught: nobody risks anything, unless the half ends with it anyway.
TEST(Baserunning, WaitsForAFlyButNotWithTwoOut) {
    files::set_resource_root(checkout::folder());
    for (const int outs : {0, 1, 2}) {
        Tree tree;
        LivePlay play(tree.root(), outs);
        const int man = play.put_on(2);
        play.hit({3, 32, -9});
        // Three seconds leave the ball in the air, which the next line makes sure of; only so does
        // the distance show what he did before the play was decided.
        for (double t = 0; t < 3; t += 1.0 / 60) play.step(1.0 / 60);
        ASSERT_FALSE(play.scene.play.ground_touched || play.scene.play.fly_caught);
        const double gone = glm::distance(play.runners.ai_runners.at(man).body->world_position(), Vec3(BAGS[2]));
        if (outs < 2) EXPECT_LT(gone, 5) << outs;
        else EXPECT_GT(gone, 12);
    }
}

// The ball comes after him: he may not run through, as who comes from home does.
TEST(Baserunning, SlidesBackToFirstUnderAFly) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    LivePlay play(tree.root());
    const int man = play.put_on(1);
    double went = 0, past = 0;
    bool back = false, thrown = false;
    play.each_step = [&] {
        const double off = glm::distance(play.runners.ai_runners.at(man).body->world_position(), Vec3(BAGS[1]));
        // back stays true once the fly is caught and he has touched first again. From then on his
        // distance counts into past, before that into went, so each holds the largest of its own
        // part.
        back |= play.scene.play.fly_caught && !play.scene.rules.runner(man)->retouch_required;
        (back ? past : went) = std::max(back ? past : went, off);
        const int holder = play.field.play.possession;
        // The ball is thrown once, by the first man who holds it after the catch. exchange() has
        // to come last: asked earlier, it would mark the throw as made before there was one.
        if (!play.scene.play.fly_caught || holder < 0 || std::exchange(thrown, true)) return;
        play.field.throws.launch_throw({play.field.pocket(holder), slots::FIRST, 1, 27, {}, {}});
    };
    play.hit({18.3, 13.4, -34.3});  // into right field
    play.play();
    EXPECT_TRUE(back && thrown);
    EXPECT_GT(went, 5);
    EXPECT_LT(past, 1.3);  // his hips: he lies with a foot on it
}

// From the right fielder the throw to third is long, from the left fielder it is short.
TEST(Baserunning, TakesThirdAfterADeepFlyToRight) {
    const struct {
        Hit hit;
        int base;
    } cases[] = {
        {{"deep to right", {2}, 1, {14, 29, -22}}, 3},
        {{"as deep to left", {2}, 1, {-14, 29, -22}}, 2},
        {{"shallow to right", {2}, 1, {9, 25, -17}}, 2},
    };
    for (const auto& [hit, base] : cases) {
        SCOPED_TRACE(hit.name);
        const Told told = play(hit, 1.0 / 60);
        // The batter is out on the catch, so the man from second is the only one left.
        ASSERT_EQ(told.left.size(), 1u) << "caught";
        EXPECT_EQ(told.left[0].base, base);
    }
}

// A fly to the wall that nobody can catch: the man ahead has second, and the batter waits on his way there
// until he goes on.
TEST(Baserunning, TurnsAtFirstBehindAManWhoGoesOn) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    LivePlay play(tree.root());
    play.put_on(2);
    play.put_on(1);
    const int batter = play.hit({5.3, 27.5, -30.1});
    double farthest = 0, back = 0;
    play.each_step = [&] {
        // Only the wait counts: after he has first and before the ball comes down.
        if (play.scene.rules.runner(batter)->base != 1 || play.scene.play.ground_touched) return;
        const double off = glm::distance(play.runners.ai_runners.at(batter).body->world_position(), Vec3(BAGS[1]));
        farthest = std::max(farthest, off);
        // The largest way back from his farthest point: 4 m out and then at 3.7 gives 0.3, which
        // is still allowed.
        back = std::max(back, farthest - off);
    };
    play.play();
    EXPECT_GT(farthest, 2);
    EXPECT_LT(back, 0.5);
    EXPECT_EQ(play.scene.rules.runner(batter)->base, 2) << "the ball is far away, and the way free";
}

// A man on first, nobody out. What drops before a man who came in for it could have been caught: no force for all that.
TEST(Baserunning, TakesFromFirstWhatASingleIsWorth) {
    const struct {
        Hit hit;
        int base;
    } cases[] = {
        {{"to right", {1}, 0, {19.1, 1.1, -24.4}}, 3},
        {{"to left", {1}, 0, {-19.1, 1.1, -24.4}}, 2},
        {{"before the centre fielder", {1}, 0, {2.4, 11.2, -34.3}}, 2},
    };
    for (const auto& [hit, base] : cases) {
        SCOPED_TRACE(hit.name);
        const Told told = play(hit, 1.0 / 60);
        ASSERT_EQ(told.left.size(), 2u);
        // The larger base belongs to the man who was on first, as the batter is behind him.
        EXPECT_EQ(std::max(told.left[0].base, told.left[1].base), base);
    }
}

// His triple is over: the ball only comes back to the pitcher.
TEST(Baserunning, StaysOnThirdWhileTheBallIsLobbedBack) {
    constexpr double DT = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("");
    const auto stands_there = [&] {
        // Third may be empty, and then there is no record to ask.
        const RunnerRecord* man = match.rules.runner(match.rules.bases[2]);
        return match.phase == MatchPhase::live && man && man->on_base;
    };
    for (Patience wait; wait(!stands_there());) {  // nobody gets the ball
        // The ball is put back some 80 m out on each live step, which gives a batter the time to
        // run as far as third.
        if (match.phase == MatchPhase::live) match.active_ball->launch({-40, 0.05, -70}, {0, -2, -0.5});
        match.advance(DT);
    }
    const int man = match.rules.bases[2];
    // From here the shortstop has the ball, and the play can come to its end while the man stands
    // on third.
    match.field->receive(slots::SHORT, false);
    bool tossed = false;
    for (Patience wait; wait(match.phase == MatchPhase::live);) {
        match.advance(DT);
        tossed |= match.ball_return->tosses();
    }
    EXPECT_TRUE(tossed);
    EXPECT_EQ(match.rules.bases[2], man);
}
