// The lobby alone, in a window of 1600 x 900, with a newly registered player who taps what he reads.
#pragma once

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/season_progress.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

// Sets up a tree with the lobby's menu and the profile, preferences and progress it is linked to,
// then lets a test use it by its visible texts. The constructor registers the player before the
// home screen is shown. After that tap() finds a button, sends a touch to its centre and runs the
// frames in which the menu can respond.
struct LobbyVisit {
    TemporaryFolder folder;
    engine::Tree tree;
    DemoProfile profile;
    ControlPreferences preferences;
    SeasonProgress season;
    CareerProgress career;
    DemoMenu* menu = nullptr;

    LobbyVisit() {
        engine::files::set_resource_root(checkout::folder());
        engine::Ui::of(tree);
        engine::View& window = tree.root().make<engine::View>("Window");
        // Units, view and window are equal, so a control's place on the canvas is also where the
        // touch goes.
        window.units = tree.view_size = tree.window_size = {1600, 900};
        profile.load_profile();
        profile.set_identity("한결", "바람골", "KR", "");
        auto& quality = window.add(std::make_unique<PerformanceProfile>(preferences));
        menu = &window.make<engine::CanvasLayer>("Lobby").add(std::make_unique<DemoMenu>(LobbyLinks{
            .profile = profile, .preferences = preferences, .quality = quality, .season = season, .career = career}));
        menu->show_home();
    }

    void step(int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            tree.frame(1.0 / 60);
            tree.drawn();
        }
    }
    engine::Button* button(std::string_view text) {
        for (engine::Button* const found : menu->all<engine::Button>()) {
            // Compares the translated text, as the player reads it. The first match wins; null
            // when there is none.
            if (engine::translation::translated(found->text()) == text) return found;
        }
        return nullptr;
    }
    void tap(std::string_view text) {
        // A missing button fails the test and ends this tap, but the calling test runs on.
        ASSERT_TRUE(button(text)) << text;
        // Taken once, before the press, so the release lands on the same point even if the button
        // moves or goes away.
        const engine::Vec2 place = button(text)->global_rect().centre();
        for (const bool down : {true, false}) {
            engine::InputEvent touch = engine::InputEvent::touch(0, place, down);
            tree.send(touch);
            step();
        }
    }
};
