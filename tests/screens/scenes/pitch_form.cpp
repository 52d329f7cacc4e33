#include "screens/screens.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/season_progress.h"

// The page's other half, with everything at its longest; the lobby's own scene shows the first.
SCREEN(pitch_form) {
    DemoProfile profile;
    profile.load_profile();
    SeasonProgress season;
    CareerProgress career;
    auto& quality = stage.view.add(std::make_unique<PerformanceProfile>(stage.preferences));
    DemoMenu& lobby = stage.view.make<engine::CanvasLayer>("DemoMenu", 12).add(std::make_unique<DemoMenu>(
        LobbyLinks{.profile = profile, .preferences = stage.preferences, .quality = quality, .season = season, .career = career}));
    stage.state("sliders", [&] {
        lobby.show_home();
        lobby.open_page("pitch_form");
        lobby.state.form.detail = true;
        stage.step();
    });
    stage.state("submarine", [&] {
        lobby.state.form.detail = false;
        lobby.state.form.draft = PitchFormProfile::PRESETS[1].form;
        lobby.rebuild();
        stage.step();
    });
}
