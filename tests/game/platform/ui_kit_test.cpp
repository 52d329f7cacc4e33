/*
 * Skins buttons by kind and checks the corners, colours, outline and frame that result, then the
 * font fallbacks and the choice of panel colour. A skin has to replace the one before it
 * completely, so several tests apply it repeatedly to one button. Tests that skin a button or ask
 * for the font set the resource root first, since assets are loaded relative to it.
 */
#include "scripts/platform/ui_kit.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "scripts/platform/game_ui.h"
#include "support/checkout.h"

using engine::Button;
using engine::ControlState;

TEST(Ui_kit, Corners_fit_the_kind) {
    engine::files::set_resource_root(checkout::folder());
    struct Case {
        const char* kind;
        double radius;
        float normal, disabled;
    };
    // A radius of 0 leaves the choice to the kind. A given one loses its fraction, so 45.7 becomes
    // 45, but "primary" keeps 16 and uses the 40 only when disabled. An unknown kind gets the same
    // corners as "pill".
    for (const Case& c : {Case{"action", 0, 999, 999},
                          {"round", 0, 999, 999},
                          {"round", 45.7, 45, 45},
                          {"hero", 0, 999, 999},
                          {"primary", 0, 16, 999},
                          {"primary", 40, 16, 40},
                          {"ghost", 0, 12, 999},
                          {"pill", 0, 14, 999},
                          {"pill", 8, 8, 8},
                          {"anything", 0, 14, 999}}) {
        Button button;
        ui_kit::skin(button, c.kind, c.radius);
        EXPECT_EQ(button.box().radius, c.normal) << c.kind;
        EXPECT_EQ(button.box(ControlState::disabled).radius, c.disabled) << c.kind;
        EXPECT_EQ(button.box(ControlState::hover_pressed), button.box(ControlState::pressed)) << c.kind;
    }
}

TEST(Ui_kit, New_skin_leaves_nothing_of_the_old_one) {
    engine::files::set_resource_root(checkout::folder());
    for (const char* kind : {"action", "hero", "round", "primary", "ghost", "pill"}) {
        Button fresh, changed;
        ui_kit::skin(fresh, kind);
        // Two other skins go on first, so anything that the last one fails to set shows up as a
        // difference from the fresh button.
        ui_kit::skin(changed, "hero");
        ui_kit::skin(changed, "pill");
        ui_kit::skin(changed, kind);
        for (int i = 0; i < int(ControlState::count); ++i) {
            EXPECT_EQ(fresh.text_color(ControlState(i)), changed.text_color(ControlState(i))) << kind << i;
        }
        EXPECT_EQ(fresh.outline_size(), changed.outline_size()) << kind;
    }
}

TEST(Ui_kit, Heavy_face_stands_behind_the_display_face_once) {
    engine::files::set_resource_root(checkout::folder());
    // The first call is there only so that the next is a repeat: a fallback added on each call
    // would be counted twice.
    ui_kit::black();
    const auto chain = ui_kit::black()->fallbacks();
    EXPECT_EQ(std::ranges::count(chain, engine::Font::load("assets/ui_black.otf")), 1);
    EXPECT_GT(ui_kit::black()->width("달보린", 20), 40);
}

TEST(Game_ui, Button_has_one_frame_however_often_it_is_skinned) {
    engine::files::set_resource_root(checkout::folder());
    Button button;
    game_ui::skin(button, "tab");
    game_ui::skin(button, "tab", true);
    ASSERT_EQ(button.children().size(), 1u);
    EXPECT_EQ(button.children().front()->name, "GameFrame");
}

TEST(Game_ui, Light_colours_never_become_a_panel) {
    // White is replaced by the standard surface, while a dark colour such as NAVY comes back
    // unchanged.
    EXPECT_EQ(game_ui::surface({1, 1, 1}), game_ui::SURFACE);
    EXPECT_EQ(game_ui::surface(ui_kit::NAVY), ui_kit::NAVY);
}
