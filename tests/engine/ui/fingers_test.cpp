/*
 * Five fingers touch one tree of controls by turns, and each Pad writes down as letters what
 * reaches it. Positions and motions go in as view units and must arrive in the units of a screen
 * that is moved by 100 and scaled by 1.25. The logs show that a finger stays with the control it
 * pressed until it is lifted or let go, even when that control is hidden.
 */
#include <gtest/gtest.h>
#include "engine/ui/controls.h"
#include "engine/ui/ui.h"
using namespace engine;
struct Pad : Control {
    std::string log;
    Vec2 moved{0.0f};
    Pad() { own_finger = true; }
    void on_pointer(PointerEvent& e) override {
        using K = PointerEvent::Kind;
        if (e.kind == K::press) log += "P";
        // Motion without a finger down is left out, so the log and the sum count drags only.
        if (e.kind == K::move && e.held) { log += "m"; moved += e.relative; }
        if (e.kind == K::release) log += "R";
        if (e.kind == K::cancel) log += "C";
    }
};
static void touch(Tree& t, int i, Vec2 p, bool down, bool cancel = false) {
    auto e = InputEvent::touch(i, p, down, cancel);
    t.send(e);
}
static void drag(Tree& t, int i, Vec2 p, Vec2 r) { auto e = InputEvent::drag(i, p, r); t.send(e); }
TEST(Fingers, ThreeAtOnceInAFittedScreen) {
    Tree tree;
    tree.view_size = {2000, 900};
    auto& layer = tree.root().make<CanvasLayer>("L", 7);
    auto& screen = layer.make<Control>("Screen");
    screen.pointer_use = PointerUse::ignore;
    screen.set_rect({100, 0, 1280, 720});           // as FittedScreen would: own units, 1.25 to the view
    screen.set_scale(Vec2(1.25f), {0, 0});
    auto& view = screen.make<Pad>("View"); view.set_rect({0, 0, 1280, 720});
    auto& stick = screen.make<Pad>("Stick"); stick.set_rect({0, 300, 500, 420});
    auto& button = screen.make<Pad>("Catch"); button.set_rect({1000, 500, 200, 200});
    auto& over = tree.root().make<CanvasLayer>("Card", 16).make<Button>("건너뛰기", "x");
    over.set_rect({900, 100, 100, 50});
    int pressed = 0; over.pressed.connect([&] { ++pressed; });
    // In the screen's units this is (200 - 100) / 1.25 = 80 and 800 / 1.25 = 640: inside the
    // stick, which lies over the view pad.
    touch(tree, 0, {200, 800}, true);
    touch(tree, 1, {1500, 300}, true);
    touch(tree, 2, {100 + 1100 * 1.25f, 600 * 1.25f}, true);
    touch(tree, 3, {100 + 1110 * 1.25f, 600 * 1.25f}, true);   // a second thumb on it: nothing
    drag(tree, 2, {100 + 1110 * 1.25f, 600 * 1.25f}, {12.5f, 0});
    drag(tree, 0, {225, 800}, {25, 0});
    touch(tree, 4, {950, 120}, true);                          // the card above: an ordinary button
    touch(tree, 4, {950, 120}, false);
    // Hidden while finger 2 holds it: the next drag must still arrive, adding 25 / 1.25 = 20 to
    // the 10 from before.
    button.set_visible(false);
    drag(tree, 2, {100 + 1130 * 1.25f, 600 * 1.25f}, {25, 0}); // still his
    touch(tree, 3, {0, 0}, false);
    touch(tree, 0, {225, 800}, false);
    EXPECT_EQ(stick.log, "PmR");
    EXPECT_FLOAT_EQ(stick.moved.x, 20);                        // 25 view units, in the screen's own
    EXPECT_EQ(button.log, "Pmm");
    EXPECT_FLOAT_EQ(button.moved.x, 30);
    EXPECT_EQ(pressed, 1);
    // Fingers 1 and 2 are still down, so both their pads get a cancel.
    Ui::of(tree).let_go(screen);
    EXPECT_EQ(button.log, "PmmC");
    EXPECT_EQ(view.log, "PC");
}
