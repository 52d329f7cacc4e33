// Batting practice as it is played: pitch after pitch, every one comes to an end, and what was hit is judged.
#include "scripts/practice/batting_practice.h"

#include <map>

#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/batting_practice_hud.h"
#include "support/patience.h"
#include "support/practice_park.h"

using namespace engine;
using Phase = Batting::Phase;

namespace {

// Enters batting practice on a stadium that is ready, and lets a test play one whole pitch with a
// single call. The practice pointer is null until SetUp has run.
struct BattingPark : PracticePark {
    void SetUp() override {
        ASSERT_TRUE(stadium->runtime_ready);
        practice = enter<BattingPractice>(Kind::batting);
    }
    // s before the ball is there at which he swings; none: he lets it pass.
    void pitch(std::optional<double> early) {
        ASSERT_TRUE(practice->next_pitch());
        // At 60 steps a second, 1200 steps give a play 20 seconds to end, so that one that hangs
        // fails instead of blocking the run.
        for (int left = 1200; left > 0 && !practice->rig.can_choose(); --left) {
            const Batting& rig = practice->rig;
            // The test of early comes first, since it is dereferenced at the end. The condition
            // can hold for several steps, so swing may be called again while the ball is still
            // coming.
            if (early && rig.phase == Phase::incoming && rig.clock > rig.pitch.arrival_clock - *early)
                practice->rig.swing();
            step();
        }
        // This leaves only the helper: the test that called it goes on, though it is marked as
        // failed.
        ASSERT_TRUE(practice->rig.can_choose()) << "the play never ends: " << words_for(practice->result);
    }
    BattingPractice* practice = nullptr;
};

}  // namespace

TEST_F(BattingPark, EveryPitchIsJudgedAndNothingHangs) {
    using enum PlayResult;
    std::map<PlayResult, int> results;
    // A fixed seed gives the same swing times in every run.
    Random random(7);
    practice->practice_center = false;
    // PITCHES sets another number of pitches and prints the tally. Text that is no number counts
    // as 0, and then the checks for hits and outs fail.
    const char* many = std::getenv("PITCHES");
    for (int i = 0; i < (many ? std::atoi(many) : 40); ++i) {
        practice->kind_select = i % 3 ? BattingPractice::MIXED_KIND : 0;
        practice->game_pace = i % 2;
        // Every eighth ball is let pass, five out of 40. The other swings come about 0.13 s early,
        // with a spread of 0.03 s.
        if (i % 8 == 7) pitch({});
        else pitch(0.13 + random.normal(0, 0.03));
        ++results[practice->result];
    }
    for (const auto& [result, count] : results) RecordProperty(words_for(result), count);
    EXPECT_GT(results[hit], 2);
    EXPECT_GT(results[out], 2);
    EXPECT_GT(results[foul], 0);
    EXPECT_GT(results[strike] + results[ball], 0);
    // These four describe a ball still in play, so none may remain once the pitch is over.
    EXPECT_EQ(results[batted] + results[grounder] + results[fly] + results[liner], 0) << "left open";
    // Home runs and doubles have results of their own but count as hits too.
    EXPECT_EQ(practice->hits, results[hit] + results[home_run] + results[two_bases]);
    EXPECT_EQ(practice->outs, results[out]);
    if (many)
        for (const auto& [result, count] : results) std::printf("%s %d\n", words_for(result), count);
}

TEST_F(BattingPark, WhoMeetsBallAfterBallGetsThemAsInAMatch) {
    // Reads the pitch thrown last, so a change of pace shows only after another pitch.
    const auto speed = [&] { return glm::length(practice->rig.pitch.release.velocity); };
    pitch(0.13);
    const double slow = speed();
    for (int i = 0; i < 3; ++i) pitch(0.13);
    // Four were met before this one. Without a new beginning the next ball met would be the fifth
    // and would change the pace too soon.
    pitch({});  // one that he lets go: he begins anew
    for (int i = 0; i < 5; ++i) {
        // Looked at before each throw: four met in a row are not enough, and only after the fifth
        // does the pace change.
        EXPECT_FALSE(practice->game_pace) << i;
        pitch(0.13);
    }
    EXPECT_TRUE(practice->game_pace);
    pitch(0.13);
    EXPECT_GT(speed(), slow + 1);
    // Once the pace has been set by hand, even six balls met in a row must not change it.
    practice->cycle_pace();
    for (int i = 0; i < 6; ++i) pitch(0.13);
    EXPECT_FALSE(practice->game_pace) << "he has chosen";
}

TEST_F(BattingPark, WallAndFenceDecideAsInAMatch) {
    const struct {
        DVec3 from, velocity;
        PlayResult result;
    } hits[] = {{{0, 1, 0}, {44, 5, 6}, PlayResult::foul},                  // off the side wall
                {{0, 30, -98}, {0, -20, -14}, PlayResult::two_bases},       // from the ground over the fence
                {{0, 9, -113}, {0, 2, -20}, PlayResult::home_run}};
    for (const auto& hit : hits) {
        // Pitches and swings until a ball is truly batted; a pitch that ends otherwise is followed
        // by the next.
        for (Patience wait; wait(practice->result != PlayResult::batted);) {
            if (practice->rig.can_choose()) practice->next_pitch();
            else if (practice->rig.clock > practice->rig.pitch.arrival_clock - 0.13) practice->rig.swing();
            step();
        }
        // The play is under way, so the ball can be sent off anew from a chosen place, and the
        // judging that follows is the game's own.
        practice->rig.ball->launch(hit.from, hit.velocity);
        for (Patience wait; wait(!practice->rig.can_choose());) step();
        EXPECT_STREQ(words_for(practice->result), words_for(hit.result));
    }
}

// By a beginner the ball is past already. His press neither vanishes nor brings the next ball before he has seen that.
TEST_F(BattingPark, WhoPressesTooLateIsTold) {
    constexpr int A_SECOND = 60;
    // Down and up within one step, as a short tap; the step lets the practice take it in.
    const auto press = [&] {
        key(Key::space, true);
        key(Key::space, false);
        step();
    };
    pitch({});
    // The pitch is over and the next could be chosen, so the same key might now bring a new ball.
    // An unchanged total shows that the first press did not.
    const int total = practice->total;
    EXPECT_FALSE(practice->rig.told_late());
    press();
    EXPECT_TRUE(practice->rig.told_late());
    EXPECT_EQ(practice->total, total);
    // After a second the press no longer counts as a late swing, and it brings the next pitch.
    step(A_SECOND);
    press();
    EXPECT_EQ(practice->total, total + 1);
    EXPECT_FALSE(practice->rig.told_late());
}

TEST_F(BattingPark, FingerMouseAndKeysPlayAPitch) {
    auto& screen = *practice->find_first<BattingPracticeHud>();
    auto& bat = *practice->find_first<BattingHud>();
    // For each hand, first how it calls for the next pitch, then how it swings.
    const std::pair<std::function<void(bool)>, std::function<void(bool)>> hands[] = {
        {[&](bool down) { touch(0, *screen.next, down); }, [&](bool down) { touch(0, *bat.swing, down); }},
        {[&](bool down) { click(*screen.next, down); }, [&](bool down) { click(*bat.swing, down); }},
        {[&](bool down) { key(Key::enter, down); }, [&](bool down) { key(Key::space, down); }}};
    for (const auto& [next, swing] : hands) {
        const int total = practice->total;
        next(true);
        next(false);
        // Counted at once, with no step in between.
        EXPECT_EQ(practice->total, total + 1);
        // The swing has to wait until the ball is on its way.
        for (Patience wait; wait(practice->rig.phase != Phase::incoming);) step();
        swing(true);
        swing(false);
        EXPECT_TRUE(practice->rig.stroke.swung);
        for (int left = 1200; left > 0 && !practice->rig.can_choose(); --left) step();
        step(2);
    }
    key(Key::escape);
    EXPECT_FALSE(stadium->practice());
}

// Down through the picture and out of it: neither gone at once nor before the ball that he follows.
TEST_F(BattingPark, HeSeesHisBatSwingThrough) {
    const Batting& rig = practice->rig;
    practice->next_pitch();
    for (Patience wait; wait(rig.phase != Phase::batted);) {
        if (rig.phase == Phase::incoming && rig.clock > rig.pitch.arrival_clock - 0.13) practice->rig.swing();
        // A pitch that ends without contact would leave nothing to follow, so the test stops here.
        ASSERT_FALSE(rig.phase == Phase::result);
        step();
    }
    const auto sees_bat = [&] {
        // Five points from knob to tip, carried from the bat's own frame into the world; one in
        // view is enough.
        for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0}) {
            const Vec3 on_it = lerp(BatterActor::KNOB, BatterActor::TIP, share);
            if (rig.camera->in_view(rig.body->bat->world_transform() * on_it)) return true;
        }
        return false;
    };
    int seen = 0;
    // 18 steps are 0.3 s after contact, and the bat must show in at least four of them. The 12
    // steps that follow make it half a second, and by then it must be gone.
    for (int i = 0; i < 18; ++i, step()) seen += sees_bat();
    EXPECT_GE(seen, 4);
    step(12);
    EXPECT_FALSE(sees_bat());
}

TEST_F(BattingPark, NobodyTakesTheRunnerForAFielder) {
    const auto cloth = [](const ComputerBody& man) {
        return man.model->find_first<MeshInstance>("Uniform_Pants")->active_material(0);
    };
    // Compares the material objects, not their colours: the runner and the first baseman must not
    // share one for their trousers.
    EXPECT_NE(cloth(*practice->find_first<BatterRunner>()), cloth(*practice->find_first<FirstBaseman>()));
}
