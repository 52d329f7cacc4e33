// Pitching practice as it is played: through its screen, in the whole park, and on the way in and out of it.
#include "scripts/practice/pitching_practice.h"

#include "scripts/characters/player.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/match/demo_match.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitch_hud.h"
#include "scripts/practice/training_pause.h"
#include "support/patience.h"
#include "support/practice_park.h"

using namespace engine;
using Phase = Pitching::Phase;

namespace {

// Plays pitching practice through its own buttons in a whole park and checks what remains after it
// is interrupted or left. SetUp enters the practice, finds its screen and gives the rig's random
// numbers a fixed seed. The tests press by finger, mouse or key, or call the practice directly,
// and until() and until_ready() carry the park forward by the rig's clock and state. A test that
// leaves the practice and enters again has to take a new pointer to it.
struct PitchingPark : PracticePark {
    void SetUp() override {
        ASSERT_TRUE(stadium->runtime_ready);
        practice = enter<PitchingPractice>(Kind::pitching);
        screen = practice->find_first<PitchHud>();
        practice->rig.rng.reseed(3);
    }
    // Stops at the given pitch clock, or sooner if the rig is ready again, so a pitch that was
    // broken off doesn't keep it waiting.
    void until(double clock) {
        for (Patience wait; wait(practice->rig.clock < clock && practice->rig.phase != Phase::ready);) step();
    }
    // Gives him at most 500 steps. A failed ASSERT here leaves this helper but not the test that
    // called it.
    void until_ready() {
        for (int left = 500; left > 0 && !practice->ready(); --left) step();
        ASSERT_TRUE(practice->ready()) << "he never gets the ball back";
    }
    PitchingPractice* practice = nullptr;
    PitchHud* screen = nullptr;
};

}  // namespace

// One press begins, the next one lets go; held down from the start, letting go does.
TEST_F(PitchingPark, FingerMouseAndKeyThrowAStrike) {
    const std::pair<const char*, std::function<void(bool)>> hands[] = {
        {"finger", [&](bool down) { touch(0, *screen->pitch, down); }},
        {"mouse", [&](bool down) { click(*screen->pitch, down); }},
        {"key", [&](bool down) { key(Key::space, down); }}};
    for (const auto& [name, press] : hands) {
        // Tapped: down and up begin the pitch, the next press at 1.5 lets go, and the last up just
        // frees the button. Held: the button stays down from the start, and its first up at 1.5
        // lets go.
        for (const bool held : {false, true}) {
            press(true);
            if (!held) press(false);
            ASSERT_EQ(practice->rig.phase, Phase::windup) << name;
            until(1.5);
            if (!held) press(true);
            press(false);
            EXPECT_EQ(practice->rig.release_timing(), Timing::perfect) << name << held;
            until(3);
            ASSERT_TRUE(practice->last_result) << name;
            EXPECT_TRUE(practice->last_result->strike && practice->last_result->caught) << name;
            until_ready();
        }
    }
    // Three hands in two ways make six pitches, and each had to be a strike.
    EXPECT_GE(practice->strikes, 6);
}

// Near the zone a drag leads the mark, elsewhere it turns the view; both at once, each with its finger.
TEST_F(PitchingPark, OneFingerAimsWhileAnotherLooks) {
    Pitching& rig = practice->rig;
    const DVec2 aim = rig.aim;
    const double yaw = rig.look_yaw;
    const Rect area = screen->aim->area();
    // A point a fifth of the way across and three fifths down the screen, away from the aiming
    // area.
    const Vec2 zone = screen->aim->to_view(area.centre()), aside = screen->to_view(screen->size() * Vec2(0.2f, 0.6f));
    // Both fingers are down before either moves, so each drag must be matched to its own finger
    // and not to the latest touch.
    send(InputEvent::touch(0, zone, true));
    send(InputEvent::touch(1, aside, true));
    send(InputEvent::drag(0, zone + Vec2(30, 0), {30, 0}));
    EXPECT_GT(std::abs(rig.aim.x - aim.x), 0.05);
    EXPECT_EQ(rig.look_yaw, yaw);
    send(InputEvent::drag(1, aside + Vec2(50, 0), {50, 0}));
    // Fifty to the right turn the view by -0.13, which is 0.0026 for each unit dragged.
    EXPECT_NEAR(rig.look_yaw, yaw - 0.13, 1e-6);
    for (const int finger : {0, 1}) send(InputEvent::touch(finger, aside, false));
    rig.set_aim(aim);
}

TEST_F(PitchingPark, NothingHalfDoneOutlivesAnInterruption) {
    // Three ways to break off a windup: a cancelled touch, the way back, which opens the pause,
    // and the loss of the window's focus.
    const std::pair<const char*, std::function<void()>> interruptions[] = {
        {"the finger is taken away", [&] { touch(0, *screen->pitch, false, true); }},
        {"pause", [&] { stadium->routes.back(); }},
        {"another window", [&] {
             device().focused = false;
             tree->focus_lost.emit();
         }}};
    const int total = practice->total;
    for (const auto& [name, interrupt] : interruptions) {
        touch(0, *screen->pitch, true);
        // Well into the windup but long before the release, so the interruption meets a pitch that
        // is begun and not thrown.
        until(0.8);
        touch(1, *screen->pitch, true);  // a second finger on it does nothing
        touch(1, *screen->pitch, false);
        // Letting go this early would leave a hint, so zero shows that the second finger wasn't
        // taken for the first.
        EXPECT_EQ(practice->rig.input_hint, 0);
        interrupt();
        EXPECT_EQ(practice->rig.phase, Phase::ready) << name;
        // Runs on for a while, since a pitch that was merely delayed would be counted here.
        step(200);
        EXPECT_EQ(practice->total, total) << name;
        device().focused = true;
        tree->focus_gained.emit();
        // Some interruptions leave the pause open, and then it takes a press on resume to go on.
        if (stadium->routes.training_pause && stadium->routes.training_pause->is_open()) {
            EXPECT_TRUE(practice->frozen()) << "coming back ends no pause";
            touch(0, *stadium->routes.training_pause->resume, true);
            touch(0, *stadium->routes.training_pause->resume, false);
        }
        EXPECT_FALSE(practice->frozen()) << name;
        // Lifts the finger that began the windup, so that the next round starts with a fresh
        // touch.
        touch(0, *screen->pitch, false);
        step();
    }
}

TEST_F(PitchingPark, ThePauseStopsTheBallAndLeadsOut) {
    practice->begin();
    until(1.8);
    const Vec3 ball = stadium->batting->ball->world_position();
    stadium->routes.back();
    // The second way back must not close the pause again; it is still open below.
    stadium->routes.back();
    TrainingPause& pause = *stadium->routes.training_pause;
    step(30);
    touch(0, *pause.resume, true);
    touch(1, *pause.finish, true);  // only the first finger counts
    touch(1, *pause.finish, false);
    // The finger slides off resume before it is lifted, so that is no press and the pause stays.
    send(InputEvent::drag(0, {5, 5}, {-200, -200}));
    send(InputEvent::touch(0, {5, 5}, false));
    ASSERT_TRUE(pause.is_open());
    EXPECT_EQ(stadium->batting->ball->world_position(), ball);
    touch(0, *pause.finish, true);
    touch(0, *pause.finish, false);
    EXPECT_FALSE(pause.is_open() || stadium->practice());
    EXPECT_EQ(stadium->demo_menu->state.page, "practice");
}

TEST_F(PitchingPark, RestGivesStrengthAndNoPitch) {
    // Low enough to leave room for the gain: 600 steps of rest add 25, about 0.04 a step.
    practice->rig.stamina = 20;
    practice->toggle_rest();
    EXPECT_FALSE(practice->begin());
    step(600);
    EXPECT_NEAR(practice->rig.stamina, 45, 0.1);
    practice->toggle_rest();
    // At the resting rate these 60 steps would give 2.5 more; standing ready gives about 0.1.
    step(60);
    EXPECT_NEAR(practice->rig.stamina, 45.1, 0.1);
}

// Well thrown, badly thrown, never let go: ten pitches come to an end, the best total stands, and he may go on.
TEST_F(PitchingPark, TheChallengeIsPlayedToItsEnd) {
    // Round 0 lets go at the right moment, round 1 a quarter of a second sooner, and round 2 not
    // at all, where the pitch must still leave the hand and count.
    int totals[3] = {};
    for (int round = 0; round < 3; ++round) {
        practice->toggle_challenge();
        for (int pitch = 0; pitch < 10; ++pitch) {
            // The challenge chooses the kind itself, from its table and in order.
            ASSERT_EQ(practice->rig.kind, PitchChallenge::TARGETS[size_t(pitch)].kind);
            ASSERT_TRUE(practice->begin());
            until(round == 0 ? 1.5 : 1.25);
            if (round < 2) practice->rig.release_button();
            until_ready();
        }
        ASSERT_TRUE(practice->drill.finished);
        EXPECT_FALSE(practice->begin());
        totals[round] = practice->drill.total_score();
    }
    EXPECT_GT(totals[0], totals[1]);
    EXPECT_GT(totals[0], 700);
    // A new challenge reads the stored best. It equals the first total, so the two later rounds
    // haven't replaced it.
    EXPECT_EQ(PitchChallenge().best, totals[0]);
    // After a finished challenge this leads back to free pitching. Had it begun a rest, the next
    // line would fail.
    practice->toggle_rest();
    EXPECT_TRUE(practice->begin());
}

// What a match comes to is the same, whatever was practised before it.
TEST_F(PitchingPark, NothingIsLeftForWhoPlaysNext) {
    // Starts a match with a fixed seed, runs 240 steps and gathers what practice could have
    // changed: the rig's settings, the catcher's place and the field of view.
    const auto match = [&] {
        stadium->demo_match->seed = 11;
        stadium->routes.go(destination::Match{"P"});
        step(240);
        const Pitching& rig = *stadium->pitching;
        return std::tuple(rig.full, rig.kind, rig.aim.x, rig.aim.y, rig.stamina, rig.fielders_eye,
                          stadium->batting->catcher->world_position().z, stadium->walker->camera()->fov);
    };
    // Leaves the practice first, so that the first match is measured before the choices below are
    // made.
    stadium->routes.home();
    const auto before = match();
    practice = enter<PitchingPractice>(Kind::pitching);
    practice->rig.select_effort(true);
    practice->rig.select_kind(2);
    practice->rig.set_aim({0.5, 0.3});
    // Leaves in the middle of a pitch and with the view switched, the state with the most to put
    // back.
    practice->begin();
    until(2);
    practice->toggle_view();
    stadium->routes.go(destination::FreeRoam{.coached = true});
    // Waits up to 400 steps for the coach's ball, to show that fielding works after a pitch was
    // dropped halfway.
    for (int left = 400; left > 0 && !stadium->fungo->ball_live(); --left) step();
    EXPECT_TRUE(stadium->fungo->ball_live());
    EXPECT_EQ(stadium->walker->avatar()->marks.get<std::string>("equipment_glove"), "Fielder_Glove");
    EXPECT_TRUE(stadium->walker->camera()->current());
    // Compared exactly: the same seed and the same start must give the same numbers.
    EXPECT_EQ(match(), before);
    practice = enter<PitchingPractice>(Kind::pitching);
    EXPECT_TRUE(practice->rig.full) << "his own choices are there again";
    EXPECT_EQ(practice->rig.kind, 2);
    // The choices outlive the practice, so they are set back here by hand.
    practice->rig.select_effort(false);
    practice->rig.select_kind(0);
    practice->rig.set_aim({0, 0.86});
}

TEST_F(PitchingPark, FreeRoamGoesOnWhereItWasLeft) {
    stadium->routes.go(destination::FreeRoam{.coached = true});
    Player& walker = *stadium->walker;
    // Puts him at a place and lets him look at a point, both unlike a pitcher's, so that a missing
    // return would show.
    walker.set_view({-12, 0.08f, -40}, {3, 2, -10});
    step(30);
    const Vec3 place = walker.world_position(), ahead = walker.camera()->world_transform().basis[2];
    stadium->routes.practise(Kind::pitching);
    step(30);
    EXPECT_EQ(stadium->practice()->find_first<PitchHud>()->exit->text(), "수비로");
    key(Key::escape);
    EXPECT_FALSE(stadium->practice());
    EXPECT_TRUE(stadium->hud->visible() && stadium->fungo->running);
    EXPECT_LT(glm::distance(walker.world_position(), place), 0.02f);
    // A dot product above 0.999 allows the view to be off by about two and a half degrees.
    EXPECT_GT(glm::dot(walker.camera()->world_transform().basis[2], ahead), 0.999f);
    // Looks once more after two steps, in case the walker's own steps turn the camera away again.
    step(2);
    EXPECT_GT(glm::dot(walker.camera()->world_transform().basis[2], ahead), 0.999f);
}
