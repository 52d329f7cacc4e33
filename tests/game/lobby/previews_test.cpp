// What the lobby shows in 3D: drawn when something moves, and never else.
#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "scripts/lobby/previews.h"
#include "scripts/profile/demo_profile.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// A lobby page without a renderer: the windows go under paper, and pictures() takes the place of
// whoever would draw the studios.
struct Page {
    Tree tree;
    View& window = tree.root().make<View>("Window");
    Control& paper = window.make<Control>("Page");
    DemoProfile profile;
    Previews& previews = window.make<Previews>("Previews", profile);

    Page() {
        files::set_resource_root(checkout::folder());
        Ui::of(tree);
    }
    StudioWindow& show(Studio& studio) {
        auto& shown = paper.add(std::make_unique<StudioWindow>(studio));
        shown.set_rect({0, 0, 400, 500});
        return shown;
    }
    // In a second.
    int pictures(Studio& studio) {
        int count = 0;
        for (int i = 0; i < 60; ++i) {
            tree.frame(1 / 60.0);
            // Takes the request as a renderer would and clears it, so that one request counts
            // once; a studio that asks anew on each frame would reach 60.
            if (std::exchange(studio.update, View::Update::never) != View::Update::never) ++count;
        }
        return count;
    }
};

}  // namespace

TEST(Previews, CostNothingWhileTheyStandStill) {
    Page page;
    Studio& bat = page.previews.item("bat_brown");
    StudioWindow& window = page.show(bat);
    // The first picture is due because the bat has just been shown.
    EXPECT_EQ(page.pictures(bat), 1);
    EXPECT_EQ(page.pictures(bat), 0);
    PointerEvent drag{.kind = PointerEvent::Kind::move, .relative = {10, 0}, .held = true};
    window.on_pointer(drag);
    EXPECT_EQ(page.pictures(bat), 1);

    Studio& sample = page.previews.sample("char_normal");
    page.show(sample);
    EXPECT_EQ(page.pictures(sample), 1);
    EXPECT_EQ(page.pictures(sample), 0);

    Studio& player = page.previews.player("normal");
    StudioWindow& his = page.show(player);
    // The first second holds the picture for being shown, so it is not counted. After it a moving
    // player is drawn on about every second frame, 30 of 60.
    page.pictures(player);
    EXPECT_NEAR(page.pictures(player), 30, 1);
    his.set_visible(false);
    EXPECT_EQ(page.pictures(player), 0);
}

TEST(Previews, FollowWhatThePlayerWearsAndGoWithTheirPage) {
    Page page;
    Studio& bare = page.previews.player("normal");
    bare.turn(1);
    EXPECT_EQ(&page.previews.player("normal"), &bare);
    character_appearance::raise_revision();
    // Read now, because the next call of player() replaces the studio and bare is gone with it.
    const Vec3 turned = bare.table->rotation();
    const Handle<Studio> old(bare);
    Studio& dressed = page.previews.player("normal");
    EXPECT_FALSE(old);
    EXPECT_EQ(dressed.table->rotation(), turned);
    const Handle<Studio> kept(dressed), portrait(page.previews.portrait("normal"));
    // One written page spares the studios that were asked for since the one before; the second
    // finds that nobody has asked for the player again and lets him go. The portrait outlives
    // both.
    page.previews.page_written();
    EXPECT_TRUE(kept);
    page.previews.page_written();
    EXPECT_FALSE(kept);
    EXPECT_TRUE(portrait);
}

TEST(PitchFormPreview, LoopsWithItsRoutine) {
    files::set_resource_root(checkout::folder());
    PitchFormPreview pitcher;
    pitcher.advance(6.4);
    pitcher.advance(0.2);
    // 6.4 + 0.2 = 6.6 s is 0.1 s into the second round, so a round takes 6.5 s.
    EXPECT_NEAR(pitcher.clock(), 0.1, 1e-9);
    pitcher.form.routine = 1;
    pitcher.restart();
    // Three whole rounds of 7.7 s in one step must fall away at once, which leaves 7.6.
    pitcher.advance(7.6 + 3 * 7.7);
    EXPECT_NEAR(pitcher.clock(), 7.6, 1e-9);
}
