// A new player's course as it is taken: each drill done wrongly once, tried again and passed, by all that he can press.
#include "scripts/runtime/drill_course.h"

#include "scripts/match/demo_match.h"
#include "support/course_player.h"
#include "support/patience.h"
#include "support/practice_park.h"

using namespace engine;

namespace {

struct Course : PracticePark {
    static OnboardingDrills& course() { return *stadium->drill_course; }
    static void ask_for_a_match() {
        stadium->routes.from_lobby(destination::Match{"SS"});
        step(2);
    }
    // One try that does not count.
    static bool failed() {
        // How a spoilt try shows depends on the drill. In each case the try must be over, not just
        // going badly, because pass begins the next one as soon as this is true.
        switch (course().stage) {
        case 0:
            // The drill is also in prepare before its first ball; the count tells the two apart.
            return stadium->field_practice->run.balls > 0 &&
                   stadium->field_practice->phase == FieldPractice::Phase::prepare;
        case 1: return stadium->batting->stroke.swung && stadium->batting->can_choose();
        case 2: {
            const FpRunner& runner = *stadium->find_first<FpRunner>("CourseRunner");
            return runner.last_touched_base == 2 && !runner.sliding;
            }
            default: return stadium->catching->phase != Catching::Phase::incoming && _judged();
        }
    }
    // Gives up after 5400 steps without a word, so the caller has to check what it waited for.
    static void play(CoursePlayer& player, const std::function<bool()>& until) {
        for (int i = 0; i < 90 * 60 && !until(); ++i) {
            player.act();
            step();
        }
    }
    // Takes the drill that is open now through a bad try and a good one. The bad try must not pass
    // it. Where the button for another try can be used it is pressed, else the drill goes on by
    // itself. The player is a copy, so his clumsiness does not reach the next drill.
    static void pass(CoursePlayer player) {
        SCOPED_TRACE(course().stage);
        player.clumsy = true;
        play(player, failed);
        EXPECT_TRUE(failed());
        EXPECT_FALSE(course().passed);
        if (course().again->usable()) player.run_again();
        player.clumsy = false;
        play(player, [] { return course().passed; });
        ASSERT_TRUE(course().passed);
        step(30);
        player.go_on();
        step(2);
    }

private:
    static bool _judged() { return dynamic_cast<CatchingPractice&>(*stadium->practice()).over(); }
};

}  // namespace

TEST_F(Course, FingersMouseAndKeysPassEveryDrill) {
    for (const bool keys : {false, true}) {
        SCOPED_TRACE(keys ? "mouse and keys" : "fingers");
        stadium->demo_profile->tutorials_seen = {"drill_bat"};  // he does again what follows one that is missing
        course().bypassed = false;
        ask_for_a_match();
        // The drills must come in this order. pass can fail within its own function only, so the
        // loop looks for that before it goes on to the next.
        for (int stage = 0; stage < 4; ++stage) {
            ASSERT_EQ(course().stage, stage);
            pass(CoursePlayer(*stadium, keys));
            if (HasFatalFailure()) return;
            // After the second drill the course is broken off once, by way of the lobby or of a
            // new start. The next turn then expects stage 2, so both passed drills must have been
            // remembered.
            if (stage != 1) continue;
            if (keys) stadium->routes.home();  // he looks at the lobby
            else open();                       // or goes to bed
            EXPECT_FALSE(course().active());
            ask_for_a_match();                 // and finds what he has done
        }
        EXPECT_FALSE(course().active());
        EXPECT_TRUE(stadium->demo_match->active);
        EXPECT_TRUE(stadium->demo_profile->onboarding_completed);
    }
}

TEST_F(Course, TheFirstEscapeOnlyFreesTheMouse) {
    stadium->demo_profile->tutorials_seen.clear();
    course().bypassed = false;
    ask_for_a_match();
    const FieldDrillHud& screen = *stadium->field_practice->find_first<FieldDrillHud>();
    // Sends one event and gives the game two steps to act on it before the next.
    const auto press = [](InputEvent event) { stadium->tree()->send(event), step(2); };
    // The click catches the mouse for looking around. Escape then has to give it back and no more:
    // the course goes on, and the freed pointer can reach the button for later.
    press(InputEvent::mouse(MouseButton::left, {800, 500}, true));
    press(InputEvent::mouse(MouseButton::left, {800, 500}, false));
    ASSERT_TRUE(screen.captured()) << "the drill tells him to click";
    press(InputEvent::key_press(Key::escape));
    press(InputEvent::key_press(Key::escape, false));
    EXPECT_FALSE(screen.captured());
    ASSERT_TRUE(course().active());
    const Vec2 later = course().later->global_rect().centre();
    press(InputEvent::mouse(MouseButton::left, later, true));
    press(InputEvent::mouse(MouseButton::left, later, false));
    EXPECT_TRUE(stadium->demo_match->active) << "and leads on to his match";
    stadium->routes.home();
}

// He neither walks nor looks: that comes once he has caught something.
TEST_F(Course, TheFirstBallsComeToWhoOnlyHoldsTheButton) {
    constexpr int BALLS = 9;
    stadium->demo_profile->tutorials_seen.clear();
    course().bypassed = false;
    ask_for_a_match();
    ASSERT_EQ(course().stage, 0);
    FieldPractice& practice = *stadium->field_practice;
    for (int ball = 0; ball < BALLS; ++ball) {
        practice.press();
        // Three ways of holding the button, by turns: balls 0, 3 and 6 with it held from the
        // start, balls 1, 4 and 7 let go and pressed again before the hit, balls 2, 5 and 8
        // pressed only when the ball is on its way.
        if (ball % 3 != 0) {                   // else he holds it since he asked for the ball
            practice.release();
            const bool early = ball % 3 == 1;  // before the ball is hit
            for (Patience wait; !early && wait(practice.phase != FieldPractice::Phase::receive);) step();
            practice.press();
        }
        // First until the ball is on its way, then until that is over. Without the first wait the
        // second would end at once for the balls that are held early.
        for (Patience wait; wait(practice.phase != FieldPractice::Phase::receive);) step();
        for (Patience wait; wait(practice.phase == FieldPractice::Phase::receive);) step();
        practice.release();
        practice.skip_ball();
        step(2);
    }
    // One of the nine may be missed.
    EXPECT_GE(practice.run.caught, BALLS - 1);
    stadium->routes.home();
}
