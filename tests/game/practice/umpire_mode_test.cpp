// The umpire's game as it is played: rounds of ten calls by finger, mouse and keys, right by the rules' strike zone.
#include "scripts/practice/umpire_mode.h"

#include <algorithm>

#include "scripts/ball/pitch_physics.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/practice/training_pause.h"
#include "scripts/practice/umpire_hud.h"
#include "support/practice_park.h"

using namespace engine;
using State = UmpireMode::State;

namespace {

// Each test opens the umpire's practice in a park that is already built. The seed is fixed, so the
// same pitches come in every run, and what a test counts over many pitches does not change by
// chance.
struct UmpirePark : PracticePark {
    void SetUp() override {
        ASSERT_TRUE(stadium->runtime_ready);
        game = enter<UmpireMode>(Kind::umpire);
        game->random.reseed(3);
        screen = game->find_first<UmpireHud>();
    }
    // Steps the game until holds is true, for at most 900 steps. The condition is asked once more
    // after the loop, so it must change nothing. A failed ASSERT leaves only this helper: a test
    // that loops over it has to look at HasFatalFailure itself.
    template <class Holds> void until(Holds&& holds) {
        for (int left = 900; left > 0 && !holds(); --left) step();
        ASSERT_TRUE(holds()) << "hangs in state " << int(game->state) << " after " << game->state_time << " s";
    }
    void until(State state) {
        until([&] { return game->state == state; });
    }
    // Waits for the moment of the call and then calls rightly or wrongly on purpose. The
    // comparison turns the wish into a call: for a pitch outside the zone strike is false, so
    // right = true calls false, a ball, and right = false calls true, a wrong strike.
    void call(bool right) {
        until([&] { return game->can_call(); });
        game->call_pitch(game->rig.pitch.strike == right);
        EXPECT_EQ(game->state, State::reveal);
        EXPECT_EQ(game->last_right, right);
    }
    // The right calls all come first and the wrong ones after them, so the round's longest streak
    // is as long as its number of right calls. Tests may therefore compare best with correct.
    void play_round(int correct) {
        if (game->state == State::summary) game->again();
        for (int i = 0; i < UmpireMode::ROUND; ++i) {
            call(i < correct);
            until([&] { return game->state != State::reveal; });
        }
        ASSERT_EQ(game->state, State::summary);
    }
    UmpireMode* game = nullptr;
    UmpireHud* screen = nullptr;
};

}  // namespace

TEST_F(UmpirePark, ARoundEndsWithItsGrade) {
    int best = 0;
    // The order matters for best: after 7, the 5 and the 4 must leave it at 7, the 9 raises it,
    // and the 0 must not take it away. Only the first pair names its type; the others in braces
    // take it from there.
    for (const auto& [correct, grade] : {std::pair(7, "주심 합격"), {5, "루심부터"}, {4, "다시 도전"}, {9, "명심판"}, {0, "다시 도전"}}) {
        play_round(correct);
        best = std::max(best, correct);
        EXPECT_EQ(game->round.pitches, 10);
        EXPECT_EQ(game->accuracy(), 10 * correct);
        EXPECT_STREQ(game->grade(), grade);
        EXPECT_EQ(game->best, best);
    }
}

// ROUNDS=300 for more of them.
TEST_F(UmpirePark, EveryPitchCanBeCalledAsTheRulesHaveIt) {
    using namespace pitch_physics;
    const char* many = std::getenv("ROUNDS");
    // Three rounds make 30 pitches, ROUNDS=300 makes 3000. Text that is no number gives 0 pitches,
    // and then the strict comparisons at the end fail.
    const int pitches = UmpireMode::ROUND * (many ? std::atoi(many) : 3);
    int strikes = 0, close = 0, touched = 0;
    for (int i = 0; i < pitches; ++i) {
        if (game->state == State::summary) game->again();
        until(State::call);
        const Batting::Pitch& pitch = game->rig.pitch;
        touched += pitch.contact;
        if (pitch.crossing) {
            // Both distances are negative inside the zone and positive outside it. With the
            // negative ones raised to 0, away is the distance from the zone's rectangle, which
            // rounds its corners: 0.03 aside and 0.04 above make 0.05. A ball is a strike if any
            // of it touches, hence the comparison with its radius.
            const double aside = std::abs(pitch.crossing->x) - ZONE_HALF_WIDTH;
            const double off = std::max(pitch.crossing->y - ZONE_HIGH, ZONE_LOW - pitch.crossing->y);
            const double away = glm::length(glm::max(DVec2(aside, off), DVec2(0.0)));
            EXPECT_EQ(pitch.strike, away <= ball_physics::RADIUS) << aside << " " << off;
            strikes += pitch.strike;
            // Here the sign is kept until the end, so a ball counts as close on either side of the
            // edge: aside -0.05 with off -0.2 gives 0.05, which is under 0.1.
            close += std::abs(std::max(aside, off)) < 0.1;
            game->call_pitch(true);
            EXPECT_EQ(game->last_right, pitch.strike);
        }
        until([&] { return game->state == State::pitch || game->state == State::summary; });
        // The ASSERT within until does not end this test. Without this line a game that hangs
        // would be stepped through up to 900 times for each pitch that is left.
        if (HasFatalFailure()) return;
    }
    EXPECT_EQ(touched, 0);
    // With 30 pitches these bounds ask for 8 to 21 strikes and at least 16 close ones: neither
    // call may be right nearly always, and most pitches must need a good look.
    EXPECT_GT(strikes, pitches / 4);
    EXPECT_LT(strikes, 3 * pitches / 4);
    EXPECT_GT(close, pitches / 2);
    if (many) std::printf("%d pitches: %d strikes, %d close, %d touched him\n", pitches, strikes, close, touched);
}

// The catcher's helmet, a ball of 15 cm round his head's middle, never comes between his eye and the ball.
TEST_F(UmpirePark, NoPitchIsHiddenBeforeThePlate) {
    const char* many = std::getenv("ROUNDS");
    const int pitches = UmpireMode::ROUND * (many ? std::atoi(many) : 3);
    const PracticeCatcher& catcher = *game->rig.catcher;
    int hidden = 0;
    for (int i = 0; i < pitches; ++i) {
        if (game->state == State::summary) game->again();
        float nearest = INFINITY;
        while (!game->can_call()) {
            step();
            if (game->rig.phase != Batting::Phase::incoming) continue;
            const Vec3 eye = game->rig.camera->world_position(), ball = game->rig.ball->world_position(),
                       head = catcher.skeleton->world_pose(catcher.bones.head) * Vec3(0, 0.08f, 0);
            // The share of the way from eye to ball at which the head lies nearest to the line of
            // sight. With the ball 10 ahead and the head 2 ahead and 0.3 aside it is 20 / 100 =
            // 0.2, and the distance is 0.3. The line is not cut off at the ball, so a head beyond
            // it would count as well.
            const float along = glm::dot(head - eye, ball - eye) / glm::dot(ball - eye, ball - eye);
            nearest = std::min(nearest, glm::distance(head, eye + along * (ball - eye)));
        }
        // The two radii together: a ball that is covered only at its rim counts as hidden already.
        hidden += nearest < 0.15f + ball_physics::RADIUS;
        if (many) {
            const DVec3 at = *game->rig.pitch.crossing;
            std::printf("%c %5.2f %5.2f  %.2f\n", game->rig.stroke.batter.right ? 'R' : 'L', at.x, at.y, nearest);
        }
        game->call_pitch(true);
        until([&] { return game->state == State::pitch || game->state == State::summary; });
    }
    EXPECT_EQ(hidden, 0);
}

TEST_F(UmpirePark, FingerMouseAndKeysPlayARound) {
    const auto press = [&](int hand, PlayButton& button, Key by) {
        for (const bool down : {true, false}) {
            if (hand == 0) touch(0, button, down);
            else if (hand == 1) click(button, down);
            else key(by, down);
        }
    };
    for (int hand = 0; hand < 3; ++hand) {
        for (int i = 0; i < UmpireMode::ROUND; ++i) {
            // Pressed too early on purpose: the call must be dropped, not kept for when the ball
            // arrives.
            press(hand, *screen->strike, Key::right);
            EXPECT_EQ(game->round.pitches, i) << "the ball is not there yet";
            until([&] { return game->can_call(); });
            step();
            const bool strike = game->rig.pitch.strike;
            press(hand, strike ? *screen->strike : *screen->ball, strike ? Key::right : Key::left);
            EXPECT_TRUE(game->state == State::reveal && game->last_right);
            // A second call on the same pitch, while the first is being shown, must not count.
            press(hand, *screen->ball, Key::left);
            EXPECT_EQ(game->round.pitches, i + 1) << "one call a pitch";
            until([&] { return game->state != State::reveal; });
            step();
        }
        EXPECT_EQ(game->state, State::summary);
        EXPECT_EQ(game->round.correct, UmpireMode::ROUND);
        press(hand, *screen->again, Key::enter);
        EXPECT_EQ(game->state, State::pitch);
        step();
    }
    // Thirty right calls in a row were made here. A streak that ran on from round to round would
    // give 30 instead of 10.
    EXPECT_EQ(game->best, UmpireMode::ROUND) << "each round begins its own streak";
}

TEST_F(UmpirePark, ACancelledFingerCallsNothingAndTheFirstOfTwoCounts) {
    until([&] { return game->can_call(); });
    step();
    touch(0, *screen->strike, true);
    // The last argument cancels the touch, as when the system takes the finger away. That he can
    // still call shows that neither pressing nor cancelling makes a call.
    touch(0, *screen->strike, false, true);
    EXPECT_TRUE(game->can_call());
    touch(0, *screen->strike, true);
    touch(1, *screen->ball, true);
    touch(1, *screen->ball, false);
    // The second finger was lifted first, and its ball is what counts. Lifting the other one from
    // the strike button afterwards changes nothing, and only one pitch is counted.
    EXPECT_EQ(game->called, false);
    touch(0, *screen->strike, false);
    EXPECT_EQ(game->called, false);
    EXPECT_EQ(game->round.pitches, 1);
}

TEST_F(UmpirePark, TimeRunsOutButNotWhileHeCannotSee) {
    // A right call first, so that there is a streak which the missed pitch can break.
    call(true);
    until(State::pitch);
    until(State::call);
    // The clock is compared exactly: in 300 steps it may not move at all, and a call made
    // meanwhile must have no effect.
    const auto stands = [&] {
        const double before = game->state_time;
        game->call_pitch(true);
        step(300);
        return game->state == State::call && game->state_time == before;
    };
    stadium->routes.back();
    EXPECT_TRUE(stands());
    stadium->routes.training_pause->resume->fire();
    // There is no window that could lose the focus, so the device's flag and the tree's signal are
    // both set by hand, and both again when it returns.
    device().focused = false;
    tree->focus_lost.emit();
    EXPECT_TRUE(stands());
    device().focused = true;
    tree->focus_gained.emit();
    until(State::reveal);
    // Letting the time run out is a wrong call: the pitch is counted, the streak is gone.
    EXPECT_FALSE(game->last_right);
    EXPECT_FALSE(game->called);
    EXPECT_EQ(game->round.pitches, 2);
    EXPECT_EQ(game->round.streak, 0);
}

TEST_F(UmpirePark, NothingIsLeftOfItAfterwards) {
    for (int i = 0; i < 4; ++i) {
        call(true);
        until(State::pitch);
    }
    // Kept here because game belongs to the practice that is about to end. The new one is fetched
    // from the stadium further down, and must know this best while its round begins at 0.
    const int best = game->best;
    touch(0, *screen->exit, true);
    touch(0, *screen->exit, false);
    EXPECT_EQ(stadium->practice(), nullptr);
    EXPECT_FALSE(stadium->batting->active);
    EXPECT_TRUE(stadium->batting->stroke.batter.right);
    EXPECT_EQ(stadium->batting->view, Batting::View::own_eye);
    step();
    const auto buttons = stadium->demo_menu->all<Button>();  // of the training page, where he came from
    const auto way_in = std::ranges::find(buttons, "심판 연습", &Button::text);
    ASSERT_NE(way_in, buttons.end());
    (*way_in)->fire();
    game = dynamic_cast<UmpireMode*>(stadium->practice());
    ASSERT_TRUE(game);
    EXPECT_EQ(game->round.pitches, 0);
    EXPECT_EQ(game->best, best);
}
