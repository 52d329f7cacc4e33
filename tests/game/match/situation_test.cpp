// The set pieces: each comes to an end, can be won and lost, and leaves nothing behind.
#include <gtest/gtest.h>

#include "scripts/characters/fp_runner.h"
#include "scripts/hud/match_view.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_situation.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;

// The summary arrives by signal and marks the end of a piece for the loops here. It must be reset
// before the next piece, or step() and run_home() would not move the match at all.
struct SetPieces : testing::Test {
    BareMatch bare;
    DemoMatch& match = bare.match();
    std::optional<MatchSummary> summary;
    SetPieces() {
        match.match_finished.connect([this](const MatchSummary& told) { summary = told; });
    }
    void step(double seconds) {
        // Gives up after so many seconds of match time, or as soon as the piece has ended.
        for (double t = 0; t < seconds && !summary; t += STEP) match.advance(STEP);
    }
    // Straight home, head first from so far out; a hand as the stick says.
    void run_home(double slides_from, const Vec2& hand) {
        // A failed assertion leaves only this helper, not the test that called it.
        ASSERT_TRUE(match.start_situation("home_escape"));
        ASSERT_TRUE(match_view(match).way);
        EXPECT_EQ(match_view(match).way->base, 4) << "he is shown the way home";
        FpRunner& man = *match.runners->runner;
        while (!summary && match.age < 12) {
            // Home is the origin, so the way there is his own position negated: from (3, 0, 4) it
            // is (-0.6, 0, -0.8). It is turned back by his yaw because the stick is read relative
            // to where he looks. Right on the origin the result is zero rather than a division by
            // zero.
            const Vec3 at = man.world_position(),
                       way = turn_y(-man.look_yaw) * normalized_or(Vec3(-at.x, 0, -at.z), Vec3(0.0f));
            match.controls->set_move({way.x, way.z});
            if (std::hypot(at.x, at.z) < slides_from) match.controls->slide_press();
            if (match.controls->can_home_control()) {
                match.controls->begin_home_control();
                // The drag covers only what is still missing, so it becomes zero once the hand is
                // there. From the middle to (-1, 1) it is (-110, -140), the minus turning up on
                // the stick into up on the screen.
                match.controls->drag_home_control(Vec2(110, -140) * (hand - match.controls->home_control));
            }
            match.advance(STEP);
        }
        ASSERT_TRUE(summary);
    }
};

// Each piece is run twice from the same seed, once played and once with nobody acting, and success
// must be the exact opposite of idling.
TEST_F(SetPieces, Are_won_by_one_who_plays_and_lost_by_one_who_watches) {
    for (const MatchSituation::Setup& setup : MatchSituation::all()) {
        for (const bool idle : {false, true}) {
            const auto played = match_run::practise(match, setup.id, 3, idle, STEP,
                                                    [](const std::string& what) { ADD_FAILURE() << what; });
            ASSERT_TRUE(played) << setup.id;
            EXPECT_EQ(played->practice, setup.id);
            EXPECT_EQ(played->success, !idle) << setup.id << ": " << played->highlights.back();
        }
    }
    EXPECT_FALSE(match.start_situation("home_run"));
}

TEST_F(SetPieces, A_quick_throw_home_beats_the_runner_and_a_slow_one_does_not) {
    for (const double reaction : {0.15, 2.0}) {
        int won = 0;
        for (int seed = 1; seed <= 6; ++seed) {
            // The signal fills this again at the end of the seed's run; a summary left from the
            // seed before would end the loop below at once.
            summary.reset();
            match.seed = seed;
            ASSERT_TRUE(match.start_situation("home_play"));
            ScriptedPlayer::Skill skill = ScriptedPlayer::skill_for("home_play");
            skill.reaction = reaction;
            ScriptedPlayer player(match, seed, skill);
            for (Patience wait; wait(!summary);) {
                player.step(STEP);
                match.advance(STEP);
            }
            won += summary->success;
        }
        // Four of six are enough for the quick hand, as single seeds may go wrong, but the slow
        // one may not win a single time.
        if (reaction < 1) EXPECT_GE(won, 4);
        else EXPECT_EQ(won, 0);
    }
}

TEST_F(SetPieces, Nobody_is_out_by_a_ball_that_is_kept) {
    ASSERT_TRUE(match.start_situation("home_play"));
    ScriptedPlayer player(match, 1, {});
    while (!summary && match.age < 60) {
        // The scripted player acts only while the user is without the ball. He gets it that way,
        // but never throws it.
        if (!match.field->holds(match.user_position)) player.step(STEP);
        match.advance(STEP);
    }
    ASSERT_TRUE(summary);
    EXPECT_FALSE(summary->success);
}

TEST_F(SetPieces, The_clutch_begins_with_two_out_and_the_bases_full) {
    ASSERT_TRUE(match.start_situation("clutch_fly"));
    EXPECT_EQ(match.rules.inning, 9);
    EXPECT_EQ(match.rules.outs, 2);
    EXPECT_EQ(match.rules.score, (std::array<int, 2>{0, 1}));
    // A negative entry is an empty base.
    EXPECT_TRUE(std::ranges::none_of(match.rules.bases, [](int runner) { return runner < 0; }));
    // Nobody touches the controls, so the piece has to end by itself within 40 s, and as a loss.
    step(40);
    ASSERT_TRUE(summary);
    EXPECT_FALSE(summary->success);
}

TEST_F(SetPieces, An_early_slide_beats_the_tag_and_a_late_one_does_not) {
    // The only difference between the two runs is where the slide begins, 5 or 3 from home; the
    // hand does the same.
    run_home(5, {-1, 1});
    EXPECT_EQ(summary->home_outcome, "safe");
    EXPECT_GT(summary->contact_margin_ms, 0);
    summary.reset();
    run_home(3, {-1, 1});
    EXPECT_EQ(summary->home_outcome, "out");
    summary.reset();
    ASSERT_TRUE(match.start_situation("home_escape"));
    // Without any input he never sets out for home in time, which is told apart from being tagged.
    step(12);
    ASSERT_TRUE(summary);
    EXPECT_EQ(summary->home_outcome, "miss");
}

TEST_F(SetPieces, Leave_the_next_match_as_if_they_had_never_been) {
    const match_run::Order order{.role = "", .seed = 5, .longest = 240, .told = {}};
    const auto first_minutes = [&] {
        BareMatch fresh;
        return fresh.play(order).fingerprint;
    };
    // Taken from a match of its own that has seen no set piece, as the measure for the used one at
    // the end.
    const uint32_t alone = first_minutes();
    // Each piece is broken off later than the one before, after 0.4 s, 0.85 s, 1.3 s and so on, so
    // that different stages are left behind.
    double left_after = 0.4;
    for (const MatchSituation::Setup& setup : MatchSituation::all()) {
        ASSERT_TRUE(match.start_situation(setup.id));
        step(left_after);
        left_after += 0.45;
        if (setup.runner_on != 1) match.leave();  // else the next one begins in its middle
        summary.reset();
    }
    EXPECT_EQ(bare.play(order).fingerprint, alone);
}

}  // namespace
