/*
 * Walks the controls card through eight states; begin() gives the first and each later one calls
 * next() once, so step_7 stands after seven calls.
 */
#include "screens/screens.h"
#include "scripts/hud/controls_card.h"
#include "scripts/profile/demo_profile.h"

SCREEN(controls_card) {
    DemoProfile profile;
    ControlsCard& card = stage.view.make<engine::CanvasLayer>("ControlsCard", 16).add(
        std::make_unique<ControlsCard>(profile, [] { return HandsSeen(); }));
    card.begin();
    for (int step = 0; step < 8; ++step) {
        stage.state("step_" + std::to_string(step), [&] {
            if (step > 0) card.next();
            stage.step();
        });
    }
}
