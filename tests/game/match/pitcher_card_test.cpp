// The starting pitcher's card before a real match, in the whole park.
#include "scripts/match/pitcher_card.h"

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/match/demo_match.h"
#include "scripts/practice/batting.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

// Builds the whole stadium for each test and steps it by hand, without a real window.
struct Presentation : testing::Test {
    TemporaryFolder folder;
    Tree tree;
    Stadium* stadium = nullptr;

    void SetUp() override {
        files::set_resource_root(checkout::folder());
        device().headless = true;
        // Options are shared by the whole program, so they are cleared before the one needed here
        // is set.
        command_line() = {};
        command_line().game = {"--skip-warmup"};
        Ui::of(tree);
        stadium = &tree.root().make<View>("Window").make<Stadium>("Stadium");
        // Loading goes on over the frames, so up to 600 are given before the test fails.
        for (int i = 0; i < 600 && !stadium->runtime_ready; ++i) step(1);
        ASSERT_TRUE(stadium->runtime_ready);
        stadium->routes.go(destination::FreeRoam{});
    }
    // A frame as the program runs it: physics first, then the frame, then what follows the
    // drawing.
    void step(int count) {
        for (int i = 0; i < count; ++i) {
            tree.physics_tick(1.0 / 60);
            tree.frame(1.0 / 60);
            tree.drawn();
        }
    }
    DemoMatch& match() { return *stadium->demo_match; }
    PitcherCard& card() { return *stadium->pitcher_card; }
};

}  // namespace

TEST_F(Presentation, TheMatchWaitsForItsEndAndGoesOnHoweverItEnds) {
    // Five ways for the card to end. Left alone it must be over within 340 steps, about 5.7 s.
    const std::vector<std::pair<const char*, std::function<void()>>> ends = {
        {"by itself", [&] { step(340); }},
        {"a key", [&] {
             InputEvent key = InputEvent::key_press(Key::space);
             tree.send(key);
         }},
        {"the way back", [&] {
             stadium->routes.back();
             EXPECT_TRUE(match().frozen) << "it pauses, as ever";
             match().toggle_pause();
         }},
        {"cancelled", [&] { card().cancel(); }},
        {"the pitcher is gone", [&] {
             match().stage.batting.pitcher->visible = false;
             card().skip();
         }},
    };
    for (const auto& [name, end] : ends) {
        match().start_match("SS");
        ASSERT_TRUE(card().active()) << name;
        // The card looks through a camera of its own. It is remembered here because afterwards the
        // view has to be given to another one.
        Camera* const eye = View::of(*stadium)->camera();
        step(60);
        // A second has passed, yet the match's age has not moved while the card is up.
        EXPECT_EQ(match().age, 0) << name;
        end();
        EXPECT_FALSE(card().active()) << name;
        EXPECT_NE(View::of(*stadium)->camera(), eye) << name;
        step(300);
        // Of the following five seconds at least 4.5 must reach the match, so it starts right
        // after the card and is not left paused.
        EXPECT_GT(match().age, 4.5) << name;
        EXPECT_FALSE(match().frozen) << name;
    }
    match().start_match("P");
    step(10);
    // Leaving in the middle has to take the card away as well.
    match().leave();
    EXPECT_FALSE(card().active());
    match().start_match("");  // nobody plays: nobody is presented
    EXPECT_FALSE(card().active());
}
