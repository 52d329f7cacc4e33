/*
 * Shows the loading screen at four points of its progress and then with its error.
 */
#include "screens/screens.h"
#include "scripts/runtime/loading_screen.h"

SCREEN(loading_screen) {
    LoadingScreen& screen = stage.view.make<LoadingScreen>("LoadingScreen");
    for (const double progress : {0.02, 0.3, 0.6, 0.95}) {
        // The name is the percentage as a whole number: 0.02 gives "2".
        stage.state(std::to_string(int(progress * 100)), [&] {
            screen.set_progress(progress);
            stage.step(120);
        });
    }
    stage.state("error", [&] {
        screen.show_error();
        stage.step();
    });
}
