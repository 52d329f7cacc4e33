// The page where the player dresses his man, tapped as he taps it: nothing is worn before it is saved, and what is
// saved is there after a restart.
#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/ui.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/previews.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/season_progress.h"
#include "support/temporary_folder.h"

using namespace engine;

struct Outfit : testing::TestWithParam<bool> {
    TemporaryFolder folder;
    Tree tree;
    DemoProfile profile;
    ControlPreferences preferences;
    SeasonProgress season;
    CareerProgress career;
    DemoMenu* menu = nullptr;

    Outfit() {
        files::set_resource_root(SOURCE_DIR);
        command_line() = {};
        if (GetParam()) command_line().game = {"--creator-single-thread"};
        Ui::of(tree);
        View& window = tree.root().make<View>("Window");
        window.units = tree.view_size = tree.window_size = {1600, 900};
        profile.load_profile();
        profile.set_identity("한결", "바람골", "KR", "");
        profile.diamonds = DemoProfile::DIAMOND_LIMIT;
        for (const ShopItem& item : shop_catalog::items()) {
            if (item.category == "character") profile.shop_buy(item.id);
        }
        profile.select_character("power_slugger");
        auto& quality = window.add(std::make_unique<PerformanceProfile>(preferences));
        menu = &window.make<CanvasLayer>("Lobby").add(std::make_unique<DemoMenu>(LobbyLinks{
            .profile = profile, .preferences = preferences, .quality = quality, .season = season, .career = career}));
        menu->show_home();
        menu->open_page("appearance");
        wait();
    }
    ~Outfit() override { command_line() = {}; }

    void step(int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            tree.frame(1.0 / 60);
            tree.drawn();
        }
    }
    void wait() {
        step(2);
        for (int i = 0; i < 4000 && menu->previews->outfit().busy(); ++i, usleep(1000)) step();
        ASSERT_FALSE(menu->previews->outfit().busy());
    }
    Button* button(std::string_view text) {
        for (Button* const found : menu->all<Button>()) {
            if (found->text() == text) return found;
        }
        return nullptr;
    }
    void tap(std::string_view text) {
        ASSERT_TRUE(button(text)) << text;
        const Vec2 place = button(text)->global_rect().centre();
        for (const bool down : {true, false}) {
            InputEvent touch = InputEvent::touch(0, place, down);
            tree.send(touch);
            step();
        }
    }
    const Mesh* shirt() {
        return menu->previews->outfit().table->find_first<MeshInstance>("Uniform_Shirt")->mesh.get();
    }
};

TEST_P(Outfit, IsWornOnceItIsSavedAndKept) {
    const Mesh* const jersey = shirt();
    tap("유니폼 상의");
    tap("야구 모자");
    EXPECT_TRUE(button("착용 저장")->disabled()) << "not before it can be seen";
    tap("착용 저장");
    wait();
    EXPECT_NE(shirt(), jersey);
    EXPECT_TRUE(profile.custom_appearance.equipment.jersey);

    tap("취소");
    EXPECT_EQ(menu->state.page, "home");
    EXPECT_EQ(profile.custom_appearance.equipment, WardrobeOptions{});
    menu->open_page("appearance");
    wait();
    EXPECT_EQ(shirt(), jersey) << "the earlier look";

    tap("스파이크");
    tap("야구 모자");
    wait();
    tap("착용 저장");
    EXPECT_EQ(menu->state.page, "home");
    DemoProfile restarted;
    restarted.load_profile();
    EXPECT_FALSE(restarted.custom_appearance.equipment.shoes);
    EXPECT_TRUE(restarted.custom_appearance.equipment.cap);
    EXPECT_EQ(restarted.custom_appearance.base, "power_slugger");

    menu->open_page("appearance");
    wait();
    tap("장비 초기화");
    EXPECT_EQ(menu->state.outfit.equipment, WardrobeOptions{});
    EXPECT_EQ(menu->state.outfit.base, "power_slugger");
}

// The common bases have clothes of one piece.
TEST_P(Outfit, RestsWhereClothesDoNotComeApart) {
    menu->show_home();
    profile.select_character("catcher");
    menu->open_page("appearance");
    wait();
    tap("유니폼 상의");
    EXPECT_TRUE(menu->state.outfit.equipment.jersey);
    EXPECT_FALSE(button("착용 저장")->disabled());
}

INSTANTIATE_TEST_SUITE_P(BesideOrWithinTheFrames, Outfit, testing::Bool());
