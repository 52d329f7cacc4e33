// The whole park as the game runs it, without graphics, for tests that practise in it: made once a suite, with a
// finger, the mouse and keys.
#pragma once

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/practice/skill_practice.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

struct PracticePark : testing::Test {
    using Kind = destination::SkillPractice::Kind;

    static void SetUpTestSuite() {
        folder = std::make_unique<TemporaryFolder>();
        open();
    }
    // The old tree goes first, so that two parks never exist at once. Resource root, headless mode
    // and command line are set before the new tree is made, because they must hold while the park
    // is built.
    static void open() {  // the program starts; with a park already open it starts anew, on the same files
        tree.reset();
        engine::files::set_resource_root(checkout::folder());
        engine::device().headless = true;
        engine::command_line() = {};
        engine::command_line().game = {"--skip-warmup"};
        tree = std::make_unique<engine::Tree>();
        engine::Ui::of(*tree);
        stadium = &tree->root().make<engine::View>("Window").make<Stadium>("Stadium");
        // At most 600 steps, 10 s of the park's time; it stops as soon as the park is ready.
        for (int i = 0; i < 600 && !stadium->runtime_ready; ++i) step();
    }
    static void TearDownTestSuite() {
        // The tree goes before the folder, so that the park is gone when its files are removed;
        // the bare pointer into it is cleared with it.
        tree.reset();
        stadium = nullptr;
        folder.reset();
        engine::command_line() = {};
    }
    // Goes there by the park's own routes and gives it two steps to open. Null when the practice
    // that is open is not of the type asked for.
    template <class Practice> static Practice* enter(Kind kind) {
        stadium->routes.go(destination::SkillPractice{kind});
        step(2);
        return dynamic_cast<Practice*>(stadium->practice());
    }
    void TearDown() override {
        // The park outlives the single test, so the route and what it remembers are put back for
        // the next one.
        stadium->routes.home();
        stadium->memory = {};
    }

    static void step(int count = 1) {
        for (int i = 0; i < count; ++i) {
            // One step is a physics tick, a frame and the end of drawing, in this order, each with
            // the same 1/60 s.
            tree->physics_tick(1 / 60.0);
            tree->frame(1 / 60.0);
            tree->drawn();
        }
    }
    static void send(engine::InputEvent event) { tree->send(event); }
    static void touch(int finger, const engine::Control& on, bool down, bool cancelled = false) {
        // Aims at the middle of the control where it is now, so a control that has just moved is
        // still met.
        send(engine::InputEvent::touch(finger, on.global_rect().centre(), down, cancelled));
    }
    static void click(const engine::Control& on, bool down) {
        send(engine::InputEvent::mouse(engine::MouseButton::left, on.global_rect().centre(), down));
    }
    static void key(engine::Key which, bool down = true) { send(engine::InputEvent::key_press(which, down)); }

    static inline std::unique_ptr<TemporaryFolder> folder;
    static inline std::unique_ptr<engine::Tree> tree;
    static inline Stadium* stadium = nullptr;
};
