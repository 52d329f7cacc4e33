// The lobby alone, with a profile that a scene fills as it likes.
#pragma once

#include "screens/screens.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/season_progress.h"

// The progress objects are declared before lobby because members are built in that order, and the
// menu's links are made from them.
struct LobbyStage {
    DemoProfile profile;
    SeasonProgress season;
    CareerProgress career;
    DemoMenu& lobby;

    explicit LobbyStage(screens::Stage& stage)
        : lobby(stage.view.make<engine::CanvasLayer>("DemoMenu", 12).add(std::make_unique<DemoMenu>(LobbyLinks{
              .profile = read(profile),
              .preferences = stage.preferences,
              .quality = stage.view.add(std::make_unique<PerformanceProfile>(stage.preferences)),
              .season = season,
              .career = career}))) {}

private:
    // Loads the profile within the initializer list, so that it is filled before the menu is
    // constructed.
    static DemoProfile& read(DemoProfile& profile) {
        profile.load_profile();
        return profile;
    }
};
