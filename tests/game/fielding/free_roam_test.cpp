// Free roam as a newcomer finds it: the whole ballpark is there, and all he does is press what the screen shows.
#include <gtest/gtest.h>

#include <array>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"
#include "support/patience.h"
#include "support/temporary_folder.h"

using namespace engine;

// Plays free roam through the touch, key and mouse events a device would send, and checks what the
// stadium makes of them. The suite shares one Tree and one Stadium on a clock moved by hand:
// step() advances clock, physics, frame and drawing together, so no test waits for real time.
// SetUp puts route, view and practice back before each test, but other settings carry over, so a
// test that changes one must restore it. Several tests start the practice, press once a ball is
// live and read the result from fungo->stats.
static constexpr double DT = 1.0 / 60;

struct FreeRoam : testing::Test {
    static inline std::unique_ptr<TemporaryFolder> folder;
    static inline std::unique_ptr<Tree> tree;
    static inline Stadium* stadium = nullptr;
    // Seconds on the test clock. It runs on through the whole suite and is never set back between
    // tests, so the shared stadium sees no time running backwards.
    static inline double now = 0;

    // Resource root, headless device and empty command line are set before the tree exists, so the
    // stadium is built with them in force. Loading goes on over frames and gets up to 600 steps,
    // 10 s of test time. If that is too little, the loop simply ends and the assertion in SetUp
    // fails each test.
    static void SetUpTestSuite() {
        folder = std::make_unique<TemporaryFolder>();
        files::set_resource_root(checkout::folder());
        device().headless = true;
        command_line() = {};
        tree = std::make_unique<Tree>();
        Ui::of(*tree);
        stadium = &tree->root().make<View>("Window").make<Stadium>("Stadium");
        for (int i = 0; i < 600 && !stadium->runtime_ready; ++i) step();
    }
    // The tree owns the stadium, so the bare pointer is cleared along with it. The system clock is
    // put back so that later suites do not run on a halted one.
    static void TearDownTestSuite() {
        tree.reset();
        stadium = nullptr;
        folder.reset();
        clocks::use_system_time();
    }
    // The clock moves first, so whatever reads it during the tick or the frame sees the new time.
    static void step() {
        now += DT;
        clocks::set_test_time(now, now);
        tree->physics_tick(DT);
        tree->frame(DT);
        tree->drawn();
    }
    void SetUp() override {
        ASSERT_TRUE(stadium->runtime_ready);
        stadium->routes.go(destination::FreeRoam{});
        show_in({1600, 900});
        stadium->goto_view(0);
        stadium->fungo->stop();
        stadium->fungo->stats = {};
        // The same seed starts the random sequence at the same point for each test, whatever ran
        // before it.
        stadium->fungo->rng.reseed(Fungo::SEED);
    }
    // The sizes are set together before the signal goes out, and the step afterwards lets the
    // layout settle before a test reads the place of a control.
    void show_in(const Vec2& view) {
        tree->view_size = tree->window_size = View::of(*stadium)->units = view;
        tree->view_resized.emit();
        step();
    }
    void send(InputEvent event) { tree->send(event); }
    // A second finger keeps the view on the ball, as the screen advises.
    void watch_ball() {
        const Vec2 place(1000, 300);
        const Player& walker = *stadium->walker;
        const Vec3 way = stadium->fungo->ball->world_position() - walker.camera()->world_position();
        const float up = std::atan2(way.y, glm::length(Vec2(way.x, way.z)));
        // Finger 9 is none of those that hold the catch button, so its press, drag and lift leave
        // that hold alone.
        send(InputEvent::touch(9, place, true));
        // One unit of drag turns the view 0.0026 rad. With a level view and the ball 0.26 rad up,
        // this is (0 - 0.26) / 0.0026 = -100 units, a drag up the screen.
        send(InputEvent::drag(9, place, {0, (float(walker.pitch()) - up) / 0.0026f}));
        send(InputEvent::touch(9, place, false));
    }
    // Presses when the ball is on its way, lets go when it is judged, until one is caught. Seconds that it took.
    template <class Press> double seconds_to_first_catch(Press&& press, bool watches = false) {
        Fungo& fungo = *stadium->fungo;
        const double start = now;
        bool held = false;
        fungo.start();
        // The limit of 120 s is far above the 30 s that the callers allow, so a player who never
        // catches gives a failed comparison and not an endless loop. The count of catches must be
        // zero on entry, or the loop ends at once.
        while (fungo.stats.caught == 0 && now - start < 120) {
            step();
            const bool wanted = fungo.ball_live() && fungo.live_time > 0.3;
            // Sends an event only when the wish changes, so each ball gets one press and one
            // release.
            if (wanted != held) press(held = wanted);
            if (watches && fungo.ball_live()) watch_ball();
        }
        // The loop ends on the catch with the button still down. It is released here so that the
        // next press counts as a new one.
        if (held) press(false);
        return now - start;
    }
};

TEST_F(FreeRoam, TheCatchesWereDrawnBehindTheLoadingScreen) {
    const CatchWarmup::Report& report = stadium->warmup_report;
    // The report was filled while the suite was loading, so this test only reads it. Poses are
    // sampled even where no frame is rendered.
    EXPECT_TRUE(report.finished);
    EXPECT_EQ(report.sampled_frames, 21);
    EXPECT_EQ(report.rendered_frames, 0) << "nothing is drawn without graphics";
    EXPECT_EQ(report.animations.size(), 3u);
    EXPECT_EQ(report.poses.at(CatchKind::jump).size(), CatchWarmup::POSE_SAMPLES.size());
}

TEST_F(FreeRoam, ANewcomerCatchesWithOneKey) {
    const double took = seconds_to_first_catch([&](bool down) { send(InputEvent::key_press(Key::e, down)); });
    EXPECT_LT(took, 30);
    // Exactly one, because the helper stops at the first catch.
    EXPECT_EQ(stadium->fungo->stats.caught, 1);
}

// He looks straight ahead and never down: the assist nods for him, and gives him his view back.
TEST_F(FreeRoam, ANewcomerCatchesGroundersWithoutLookingDown) {
    Fungo& fungo = *stadium->fungo;
    const int balls = 20;
    // Every ball is scripted, so chance does not decide how many grounders he gets.
    fungo.scripted.assign(balls, "grounder");
    bool held = false;
    fungo.start();
    for (const double start = now; fungo.stats.total < balls && now - start < 400; step()) {
        // Puts him back at his place during each swing, so that the chase after one ball does not
        // decide the next. Once the ball is live he is left where the assist takes him.
        if (fungo.phase == Fungo::Phase::swing && !fungo.ball_live()) stadium->goto_view(0);
        const bool wanted = fungo.ball_live() && fungo.live_time > 0.3;
        if (wanted != held) send(InputEvent::key_press(Key::e, held = wanted));
    }
    EXPECT_EQ(fungo.stats.total, balls);
    // 20 * 9 / 10 asks for 18 of the 20.
    EXPECT_GE(fungo.stats.caught, balls * 9 / 10);
    // 90 steps give the assist 1.5 s to bring the view back to level after the last ball.
    for (int i = 0; i < 90; ++i) step();
    EXPECT_NEAR(stadium->walker->pitch(), 0, 0.05);
}

// He presses and throws, and leaves all running to the assist: it may not carry him out of his place ball by ball.
TEST_F(FreeRoam, WhoLeavesRunningToTheAssistCatchesAsManyAtTheEndAsAtTheStart) {
    Fungo& fungo = *stadium->fungo;
    const Player& walker = *stadium->walker;
    const int balls = 60;
    std::array<int, 3> caught{};  // of each twenty
    bool held = false;
    // May be called at every step: it sends an event only when the key has to change.
    const auto hold = [&](bool down) {
        if (down != held) send(InputEvent::key_press(Key::e, held = down));
    };
    // Turns by a quarter of the angle that is left, so repeated calls close in on the aim without
    // overshooting. For 0.52 rad to the right that is 0.52 / 0.0026 / 4 = 50 units. Up is negated
    // because looking down is positive here.
    const auto look_to = [&](double right, double up) {
        stadium->walker->look({float(right / 0.0026 / 4), float(-up / 0.0026 / 4)});
    };
    fungo.start();
    for (const double start = now; fungo.stats.total < balls && now - start < 1200;) {
        const int total = fungo.stats.total, before = fungo.stats.caught;
        if (fungo.can_throw() || fungo.charging) {
            const Vec2 off = fungo.aim_offset();
            look_to(-off.x, -off.y);
            // Before the charge this toggles the key: one still held from the catch is let go
            // first, and the next step presses it anew to load the throw. While charging it stays
            // down until 0.4 s have passed and the aim is on target.
            hold(fungo.charging ? fungo.charge_time < 0.4 || !fungo.aim_on_target() : !held);
        } else if (fungo.ball_live()) {
            hold(fungo.live_time > 0.3);
        } else {
            hold(false);
            if (fungo.phase == Fungo::Phase::wait) {
                // Between balls he turns to face the world origin and levels his view, the short
                // way round thanks to wrap_angle. He never steers, so where he stands is the
                // assist's doing alone.
                const Vec3 way = -walker.world_position();
                look_to(-wrap_angle(yaw_of(way.x, way.z) - walker.yaw()), -walker.pitch());
            }
        }
        step();
        // The total was read before the step, so a catch is credited to the twenty its ball
        // belongs to: the 20th ball is judged while total is 19 and counts in caught[0]. The loop
        // condition keeps total below 60 and the index at 2 or less.
        caught[size_t(total / 20)] += fungo.stats.caught - before;
    }
    hold(false);
    EXPECT_EQ(fungo.stats.total, balls);
    EXPECT_GE(caught[0], 14);
    // A drift away from his place would cost catches late in the run, so the last twenty must meet
    // the same bar as the first.
    EXPECT_GE(caught[2], 14);
}

TEST_F(FreeRoam, ThePlayersOwnLookIsNeverTakenFromHim) {
    Fungo& fungo = *stadium->fungo;
    fungo.scripted = {"grounder"};
    fungo.start();
    for (Patience wait; wait(!fungo.ball_live());) step();
    send(InputEvent::key_press(Key::e, true));
    const double pitch = stadium->walker->pitch();
    for (Patience wait; wait(fungo.ball_live());) {
        // One unit sideways at each step counts as his own looking. The assist must then leave the
        // pitch alone entirely, hence the exact comparison.
        stadium->walker->look({1, 0});
        step();
        ASSERT_EQ(stadium->walker->pitch(), pitch);
    }
    send(InputEvent::key_press(Key::e, false));
}

TEST_F(FreeRoam, ALowCatchEndsInTheStanceWithoutStandingUpFirst) {
    Player& walker = *stadium->walker;
    // Two seconds let him settle, so that the eye height taken next is that of the waiting stance.
    for (int i = 0; i < 120; ++i) step();
    const float waiting = walker.raw_eye().y;
    walker.play_catch(CatchKind::low);
    float highest = 0;
    for (int i = 0; i < 120; ++i) {
        step();
        // The final height alone would not show a rise on the way, so the highest point is kept
        // too.
        highest = std::max(highest, walker.raw_eye().y);
    }
    EXPECT_FALSE(walker.catching());
    EXPECT_LT(highest, waiting + 0.2f);
    EXPECT_NEAR(walker.raw_eye().y, waiting, 0.03);
}

TEST_F(FreeRoam, ANewcomerCatchesWithTheMouse) {
    const Vec2 field(700, 300);
    send(InputEvent::mouse(MouseButton::left, field, true));  // captures the pointer
    send(InputEvent::mouse(MouseButton::left, field, false));
    ASSERT_TRUE(stadium->hud->captured());
    const double yaw = stadium->walker->yaw();
    send(InputEvent::motion(field, {50, 0}));
    // 50 units at 0.0026 rad each make 0.13 rad, and a turn to the right lowers the yaw.
    EXPECT_NEAR(stadium->walker->yaw(), yaw - 0.13, 0.001);
    stadium->control_preferences.values.sensitivity = 2;
    send(InputEvent::motion(field, {-50, 0}));
    stadium->control_preferences.values.sensitivity = 1;
    // At sensitivity 2 the 50 units back turn 0.26 rad, from yaw - 0.13 to yaw + 0.13. The
    // preference is reset before the check because the stadium is shared.
    EXPECT_NEAR(stadium->walker->yaw(), yaw + 0.13, 0.001);
    const double took =
        seconds_to_first_catch([&](bool down) { send(InputEvent::mouse(MouseButton::left, field, down)); });
    EXPECT_LT(took, 30);
    send(InputEvent::key_press(Key::escape));
    EXPECT_FALSE(stadium->hud->captured());
}

TEST_F(FreeRoam, TheRightButtonLooksWhileItIsHeldAndEndsNoCatch) {
    const Vec2 field(700, 300);
    const Player& walker = *stadium->walker;
    const double yaw = walker.yaw();
    const PlayButton& button = *stadium->hud->catch_buttons[0];
    send(InputEvent::key_press(Key::e, true));
    send(InputEvent::mouse(MouseButton::right, field, true));
    step();
    send(InputEvent::motion(field, {50, 0}));
    send(InputEvent::mouse(MouseButton::right, field, false));
    step();
    EXPECT_NEAR(walker.yaw(), yaw - 0.13, 0.001);
    // The key alone keeps the catch button held. Letting go of the right button must neither end
    // that hold nor leave the pointer captured.
    EXPECT_TRUE(button.held() && !stadium->hud->captured());
    send(InputEvent::key_press(Key::e, false));
    EXPECT_FALSE(button.held());
}

TEST_F(FreeRoam, ANewcomerCatchesWithAFingerOnEveryScreen) {
    for (const Vec2& view : {Vec2(1600, 900), {2000, 900}, {1600, 1200}}) {
        show_in(view);
        stadium->goto_view(0);
        stadium->fungo->stop();
        // Each view starts as a fresh session. With an old catch still counted,
        // seconds_to_first_catch would return at once and prove nothing.
        stadium->fungo->stats = {};
        const Hud& hud = *stadium->hud;
        const Rect screen(Vec2(0.0f), view), button = hud.catch_buttons[0]->global_rect();
        for (const Control* control :
             std::initializer_list<const Control*>{hud.places_button, hud.assist_button, hud.catch_buttons[0],
                                                   hud.catch_buttons[2], hud.help}) {
            const Rect place = control->global_rect();
            // One unit is taken off the far corner, so a control that ends flush with the edge of
            // the screen still counts as inside.
            EXPECT_TRUE(screen.contains(place.position) && screen.contains(place.end() - 1.0f))
                << control->name << " on a view " << view.x << " wide";
        }
        EXPECT_GT(hud.score->global_rect().position.y, hud.help->global_rect().end().y);
        const double took =
            seconds_to_first_catch([&](bool down) { send(InputEvent::touch(3, button.centre(), down)); });
        EXPECT_LT(took, 30) << view.x << " x " << view.y;
    }
}

// The whole play by finger: catch, hold to load the throw, turn to first while holding, let go.
TEST_F(FreeRoam, AThrowIsLoadedTurnedAndLetGoWithOneFinger) {
    Fungo& fungo = *stadium->fungo;
    fungo.scripted = {"grounder"};
    std::vector<std::string> relays;
    fungo.relayed.connect(*stadium, [&](const std::string& result, const std::string&) { relays.push_back(result); });
    const Vec2 button = stadium->hud->catch_buttons[0]->global_rect().centre();
    seconds_to_first_catch([&](bool down) { send(InputEvent::touch(1, button, down)); }, true);
    // A total of one means that the first ball was caught and none was missed before it.
    EXPECT_EQ(fungo.stats.total, 1) << "a watched grounder is caught at once";
    ASSERT_TRUE(fungo.can_throw());
    send(InputEvent::touch(1, button, true));
    EXPECT_TRUE(fungo.charging);
    for (int i = 0; i < 24; ++i) {
        const Vec2 off = fungo.aim_offset();
        // Each step takes a third off the remaining error: an offset of 0.26 rad to the right asks
        // for about 33 units to the left. After 24 steps next to nothing is left.
        send(InputEvent::drag(1, button, {-off.x / 0.0026f / 3, off.y / 0.0026f / 3}));
        step();
    }
    EXPECT_TRUE(fungo.aim_on_target());
    send(InputEvent::touch(1, button, false));
    for (int i = 0; i < 400 && relays.empty(); ++i) step();
    ASSERT_FALSE(relays.empty());
    // Either result will do, since the race with the runner is not what is tested. A wild throw
    // fails.
    EXPECT_TRUE(relays.front() == "out" || relays.front() == "safe") << relays.front();
}

TEST_F(FreeRoam, TwoTapsOnThePadAreADiveOnlyWhenQuickNearAndAlike) {
    // With the assist off, only the taps can start a dive. It is switched on again at the end for
    // the tests that follow.
    stadium->assist->enabled = false;
    const float height = 900;
    const Vec2 home(150, height - 155);
    struct Taps {
        Vec2 first, second;
        double hold, gap;  // s that the first lasts; s from its beginning to the second's
        bool dives;
    };
    // The first case dives, and the others vary its timing or its places. A gap of 0.35 s or a
    // first tap of 0.2 s is too slow. Taps about 23 units apart still pair, while those 38, 40 and
    // 50 apart do not, even in the same direction.
    const Taps cases[] = {{{-60, 0}, {-60, 0}, 0.1, 0.3, true},     {{-60, 0}, {-60, 0}, 0.1, 0.35, false},
                          {{-60, 0}, {-60, 0}, 0.2, 0.3, false},    {{-60, 0}, {-56, 22}, 0.1, 0.3, true},
                          {{-60, 0}, {-45, 35}, 0.1, 0.3, false},   {{-20, 0}, {-60, 0}, 0.1, 0.3, false},
                          {{-30, 0}, {-80, 0}, 0.1, 0.3, false}};
    for (const Taps& taps : cases) {
        stadium->goto_view(0);
        for (int i = 0; i < 30; ++i) step();
        const double start = now + 1;
        const auto touch = [&](const Vec2& at, bool down, double when) {
            // Sets the clock directly, without a step, so that holds and gaps are exact and not
            // rounded to sixtieths of a second.
            clocks::set_test_time(start + when, start + when);
            send(InputEvent::touch(5, home + at, down));
        };
        touch(taps.first, true, 0);
        touch(taps.first, false, taps.hold);
        touch(taps.second, true, taps.gap);
        EXPECT_EQ(stadium->walker->is_diving(), taps.dives)
            << taps.second.x << " " << taps.second.y << " " << taps.hold << " " << taps.gap;
        touch(taps.second, false, taps.gap + 0.5);
        // Moves the clock past the last touch, which comes at 0.85 s at the latest.
        now = start + 1;
    }
    stadium->assist->enabled = true;
}

TEST_F(FreeRoam, DivesGoWhereTheStickPoints) {
    using enum CatchKind;
    // A centred stick dives forward, and so does a diagonal one, with a turn added. Straight back
    // counts as a backhand.
    const std::tuple<Vec2, CatchKind> cases[] = {{{0, 0}, dive_forward},         {{0, -1}, dive_forward},
                                                 {{-0.7f, -0.7f}, dive_forward}, {{-1, 0}, dive_glove},
                                                 {{1, 0}, dive_backhand},        {{0, 1}, dive_backhand}};
    for (const auto& [stick, kind] : cases) EXPECT_EQ(Hud::dive_choice(stick).kind, kind);
    EXPECT_GT(Hud::dive_choice({-0.7f, -0.7f}).turn, 0.6);  // to the left
    EXPECT_NEAR(Hud::dive_choice({-1, 0}).turn, 0, 0.1);
}

TEST_F(FreeRoam, BackClosesTheReport) {
    Hud& hud = *stadium->hud;
    const Vec2 quality = hud.quality_button->global_rect().centre();
    const int level = stadium->performance_profile->level;
    send(InputEvent::touch(1, quality, true));
    // One second of holding opens the report while the finger is still down. The later release
    // must then not count as a tap, which is why the level is compared.
    for (int i = 0; i < 60; ++i) step();
    ASSERT_TRUE(tree->paused);
    send(InputEvent::touch(1, quality, false));
    EXPECT_EQ(stadium->performance_profile->level, level) << "a long press chooses nothing";
    tree->back_requested.emit();
    EXPECT_FALSE(tree->paused || hud.report->visible());
}

TEST_F(FreeRoam, ThePracticeWaitsBehindThePlaces) {
    Fungo& fungo = *stadium->fungo;
    fungo.start();
    // 15 s pass with no ball judged and the ball at exactly the same spot.
    const auto nothing_happens = [&] {
        const Vec3 ball = fungo.ball->world_position();
        for (int i = 0; i < 900; ++i) step();
        EXPECT_EQ(fungo.stats.total, 0);
        EXPECT_EQ(fungo.ball->world_position(), ball);
    };
    // The places are opened in mid-swing, when a ball is about to be hit, so the practice has
    // something to hold back.
    for (Patience wait; wait(fungo.phase != Fungo::Phase::swing);) step();
    stadium->hud->places_button->fire();
    nothing_happens();
    stadium->routes.back();  // closes the places
    EXPECT_FALSE(stadium->hud->places->visible());
    for (int i = 0; i < 600 && fungo.stats.total == 0; ++i) step();
    EXPECT_EQ(fungo.stats.total, 1);
}

TEST_F(FreeRoam, ViewsStopAndResumeThePractice) {
    stadium->fungo->start();
    stadium->goto_view(1);
    EXPECT_FALSE(stadium->fungo->running);
    // View 3 comes in between to show that the practice still resumes at view 2 after more than
    // one change.
    stadium->goto_view(3);
    stadium->goto_view(2);
    EXPECT_TRUE(stadium->fungo->running);
    send(InputEvent::key_press(Key::digit_1));
    EXPECT_NEAR(stadium->walker->world_position().x, -18, 0.01);
}
