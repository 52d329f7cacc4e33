/*
 * Sets the height of a phone's keyboard on the shared device, runs one frame and checks that the
 * code's field stays above the keyboard and drops back afterwards, resetting the device at the
 * end.
 */
#include "scripts/coop/coop_panel.h"

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"

using namespace engine;

TEST(CoopPanel, ShowsTheCodeAboveAPhonesKeyboardWhileItIsTyped) {
    Tree tree;
    tree.window_size = {1688, 780};
    tree.view_size = {1948, 900};
    device().fineness = 2;
    CoopPanel& panel = tree.root().make<CanvasLayer>("Layer", 18).add(std::make_unique<CoopPanel>());
    const auto below = [&](double keyboard) {            // the typed code, in the window's points
        device().keyboard_height = keyboard;
        tree.frame(1.0 / 60);
        // In points the window is 390 high, 780 halved by the fineness, so a keyboard of 230
        // leaves 160.
        return panel.entry->global_rect().end().y * 390 / 900;
    };
    const float middle = below(0);
    EXPECT_LT(below(230), 390 - 230);
    EXPECT_EQ(below(0), middle);
    device() = {};
}
