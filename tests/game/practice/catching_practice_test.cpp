// Catching practice, played by somebody who holds the mitt where the pitch will come.
#include "scripts/practice/catching_practice.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/play_memory.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/fungo.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/profile/demo_profile.h"
#include "support/checkout.h"
#include "support/patience.h"
#include "support/temporary_folder.h"

using namespace engine;
using Drill = CatchingPractice::Drill;
using Phase = Catching::Phase;

// The whole practice as a game would hold it, with plate, catcher, walker and pitching in one
// view. The tests act through the practice and the catcher's inputs, then move time on with
// step().
struct CatchingDrills : testing::Test {
    double dt = 1.0 / 60;
    TemporaryFolder folder;
    Tree tree;
    DemoProfile profile;
    ControlPreferences preferences;
    PlayMemory memory;
    Batting* plate;
    CatchingPractice* practice;
    Catching* rig;

    CatchingDrills() {
        files::set_resource_root(checkout::folder());
        Ui::of(tree);
        View& view = tree.root().make<View>("View");
        // The view, the tree and the window get the same size, so a point in the picture means the
        // same to each.
        view.units = tree.view_size = tree.window_size = {1600, 900};
        auto& quality = view.add(std::make_unique<PerformanceProfile>(preferences));
        plate = &view.make<Batting>("Batting");
        rig = &view.add(std::make_unique<Catching>());
        auto& walker = view.make<Player>("Walker");
        auto& pitching = view.add(std::make_unique<Pitching>());
        practice = &view.add(std::make_unique<CatchingPractice>(
            PracticeStage{walker, *plate, pitching, *rig, profile, preferences, quality, memory}));
        practice->enter();
        // One step after entering, so that a test begins with a practice that has been through
        // physics and a frame.
        step();
    }
    // Physics first and then the frame, over the same time; what the frame shows has already
    // moved.
    void step() {
        tree.physics_tick(dt);
        tree.frame(dt);
    }
    void choose(Drill drill) {
        // The drills can only be gone through in turn, so it cycles until the wanted one comes up,
        // and does nothing if it is already there.
        for (Patience wait; wait(practice->drill != drill);) practice->cycle_drill();
    }
    // The mitt goes where the pitch will pass it.
    void hold_mitt() {
        // Before the release there is no flight to foresee.
        if (rig->phase != Phase::incoming) return;
        // The flight is followed to the depth of the mitt, not of the plate. The aim is sideways
        // from his body but in height from the ground: a crossing at x 0.5 with him at 0.2 needs
        // an aim of 0.3.
        const DVec3 at = pitch_physics::crossing_state(plate->ball->state, rig->body->pocket_world().z).point;
        rig->aim = {float(at.x) - rig->body->world_position().x, float(at.y)};
    }
    void pitch() {
        ASSERT_TRUE(practice->next_pitch());
        // Ends as soon as the ball is caught, blocked or past him. The mitt is led anew before
        // each step, since he may have moved.
        for (Patience wait; wait(rig->phase == Phase::windup || rig->phase == Phase::incoming);) {
            hold_mitt();
            step();
        }
    }
    void run(double seconds) {
        for (double t = 0; t < seconds; t += dt) step();
    }
};

TEST_F(CatchingDrills, HeCatchesWhereTheMittWaits) {
    for (int i = 0; i < 10; ++i) pitch();
    EXPECT_GE(rig->caught, 9);
    EXPECT_EQ(practice->result, PlayResult::caught);
    EXPECT_TRUE(practice->ready()) << "with the ball in his mitt he asks for the next";
}

TEST_F(CatchingDrills, EveryPitchIsCalled) {
    View& view = *tree.root().find_first<View>("View");
    Player& walker = *view.find_first<Player>("Walker");
    auto& fungo = view.make<Fungo>("Fungo");
    fungo.setup(walker);
    auto& officials = view.add(std::make_unique<UmpireDirector>());
    // Asked for again whenever the umpires want the state of play, so they see the practice as it
    // is then, not as it was at setup.
    officials.setup(walker, fungo, [&] {
        return UmpireDirector::Game{.ready = true, .practice = practice->seen_by_umpires()};
    });
    for (int i = 0; i < 8; ++i) {
        if (i == 7) choose(Drill::block);
        pitch();
        // The call must be younger than 0.4 s when looked at 0.3 s after the pitch: one left from
        // the pitch before would be too old. The last of the eight is in the dirt, where no catch
        // brings the call about.
        run(0.3);
        EXPECT_LT(officials.plate->call_age, 0.4) << "pitch " << i;
    }
}

TEST_F(CatchingDrills, HeBlocksInTheDirtAndPicksUp) {
    choose(Drill::block);
    int picked_up = 0;
    for (int i = 0; i < 12; ++i) {
        // Held down before the pitch and let go after it, so he is on his knees for the ball and
        // free to get up for it.
        rig->block_pressed = true;
        pitch();
        EXPECT_EQ(rig->phase, Phase::loose);
        rig->block_pressed = false;
        // At most 10 s for the way to the ball, unless the play ends sooner.
        for (int wait = 0; wait < 600 && rig->phase != Phase::held && !practice->over(); ++wait) {
            const Vec3 way = plate->ball->world_position() - rig->body->world_position();
            // Full speed from a meter away and slower nearer by: a way of (3, 4) becomes (0.6,
            // 0.8), one of half a meter stays as it is. recover() is tried on each step, as he
            // can't tell beforehand when the ball is in reach.
            practice->move_input = limit_length(Vec2(way.x, way.z), 1);
            rig->recover();
            step();
        }
        practice->move_input = Vec2(0.0f);
        EXPECT_TRUE(rig->phase == Phase::held || practice->over()) << i;
        picked_up += rig->phase == Phase::held;
    }
    EXPECT_GE(picked_up, 9);
    // Each of the twelve is either blocked or missed, none both or neither.
    EXPECT_EQ(rig->blocked_count, 12 - rig->missed);
    EXPECT_LE(rig->missed, 3) << "only the widest pass beside his knees";
}

TEST_F(CatchingDrills, HeWalksInTheCrouchWhileThePitchComes) {
    const Vec3 home = rig->body->world_position();
    practice->move_input = {1, 0};
    run(0.8);
    // 0.8 s at 1.25 m/s make one meter. Three seconds more would take him far beyond 2.2 m, where
    // he has to stop.
    EXPECT_NEAR(rig->body->world_position().x, home.x + 0.8 * 1.25, 0.1);
    EXPECT_EQ(rig->up, 0) << "he does not get up for it";
    run(3);
    EXPECT_NEAR(rig->body->world_position().x, 2.2, 0.01);
    ASSERT_TRUE(practice->next_pitch());
    // A new pitch puts him back in his place, exactly; from there he may walk again during the
    // windup.
    EXPECT_EQ(rig->body->world_position(), home);
    practice->move_input = {-1, 0};
    run(1);
    EXPECT_EQ(rig->phase, Phase::windup);
    EXPECT_NEAR(rig->body->world_position().x, home.x - 1.25, 0.1);
}

TEST_F(CatchingDrills, AGoodThrowGetsTheRunner) {
    // Sound goes to memory, so the test needs no loudspeaker. It has to live to the end of the
    // test, because the pop of the glove is listened for below.
    const auto ear = AudioDevice::open(AudioDevice::Output::memory);
    choose(Drill::steal);
    const auto& pop = *practice->find_first<StealDrill>()->find_first<SoundPlayer3D>("GlovePop");
    const struct {
        double waits, holds;  // s until he throws; of the button
        bool out;
        // Good holds are about half a second. The texts tell him that he let go too early or too
        // late, and in the last case, where the hold is good but he waited 2 s, that the runner
        // was there first.
        const char* told;
    } throws[] = {{0, 0.55, true, ""},
                  {0.15, 0.5, true, ""},
                  {0, 0.13, false, "너무 일찍 놓았어요  노란 구간에서 떼세요"},
                  {0, 0.3, false, "너무 일찍 놓았어요  노란 구간에서 떼세요"},
                  {0, 1.4, false, "너무 늦게 놓았어요  노란 구간에서 떼세요"},
                  {2, 0.55, false, "주자가 베이스에 먼저 도착했어요"}};
    for (const auto& thrown : throws) {
        // Each throw twice in a row, so that what one leaves behind would show in the next.
        for (int i = 0; i < 2; ++i) {
            pitch();
            ASSERT_EQ(rig->phase, Phase::held);
            EXPECT_FALSE(practice->next_pitch());
            run(thrown.waits);
            practice->begin_throw();
            bool popped = false;
            for (Patience wait; wait(!practice->over());) {
                if (rig->snap.clock >= thrown.holds) rig->release_throw();
                step();
                // Remembered once heard, since the sound may be over before the play is. An out
                // must have been heard; for the others it doesn't matter.
                popped = popped || pop.playing();
            }
            EXPECT_TRUE(popped || !thrown.out);
            EXPECT_EQ(practice->result == PlayResult::thrown_out, thrown.out) << thrown.waits << " " << thrown.holds;
            EXPECT_STREQ(rig->hint, thrown.told);
            run(0.5);
        }
    }
}

TEST_F(CatchingDrills, WhoComesBackAfterLowBallsSeesHisMitt) {
    for (const bool again : {false, true}) {
        EXPECT_TRUE(rig->camera->in_view(rig->body->pocket_world())) << again;
        rig->aim = {0.6f, 0.15f};
        // Low and to the side the mitt leaves the picture, which is made sure of first, or coming
        // back would prove nothing. The second round starts from a practice already left and
        // entered once.
        run(1);
        ASSERT_FALSE(rig->camera->in_view(rig->body->pocket_world()));
        practice->leave();
        practice->enter();
        run(0.1);
    }
    EXPECT_TRUE(rig->camera->in_view(rig->body->pocket_world()));
}
