#include "screens/lobby_stage.h"
#include "scripts/lobby/lobby_pages.h"

// The page's other half, with everything at its longest; the lobby's own scene shows the first.
SCREEN(pitch_form) {
    LobbyStage scene(stage);
    DemoMenu& lobby = scene.lobby;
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
