// The page where the player dresses his man, tapped as he taps it: nothing is worn before it is saved, and what is
// saved is there after a restart.
#include <unistd.h>

#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/previews.h"
#include "support/lobby_visit.h"

using namespace engine;

// Runs each test twice, with the single-thread switch on the command line and without it. The
// profile gets its diamonds first and then buys every character, since the tests select two of
// them.
struct Outfit : testing::TestWithParam<bool>, LobbyVisit {
    Outfit() {
        command_line() = {};
        if (GetParam()) command_line().game = {"--creator-single-thread"};
        profile.diamonds = DemoProfile::DIAMOND_LIMIT;
        for (const ShopItem& item : shop_catalog::items()) {
            if (item.category == "character") profile.shop_buy(item.id);
        }
        profile.select_character("power_slugger");
        menu->open_page("appearance");
        wait();
    }
    // The command line is shared by the whole process, so the switch must not outlive its test.
    ~Outfit() override { command_line() = {}; }

    void wait() {
        step(2);
        // After the two steps that let a tap take effect, up to 4000 more are made with a
        // millisecond between them, which leaves work beside the frames time to finish.
        for (int i = 0; i < 4000 && menu->previews->outfit().busy(); ++i, usleep(1000)) step();
        ASSERT_FALSE(menu->previews->outfit().busy());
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
    // A tap takes off what is worn: the profile still has its jersey because the save button was
    // disabled when it was tapped.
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
    // A second profile reads what was stored, so this cannot pass on what the first holds in
    // memory.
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
    // The page is left first so that it opens anew with the catcher.
    menu->show_home();
    profile.select_character("catcher");
    menu->open_page("appearance");
    wait();
    tap("유니폼 상의");
    // The tap changes nothing here, so the jersey stays on and nothing holds up saving.
    EXPECT_TRUE(menu->state.outfit.equipment.jersey);
    EXPECT_FALSE(button("착용 저장")->disabled());
}

INSTANTIATE_TEST_SUITE_P(BesideOrWithinTheFrames, Outfit, testing::Bool());
