/*
 * Roams the stadium freely, then has one ball hit and judged, opens the places and leaves by the
 * routes.
 */
#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/runtime/stadium.h"

SCREEN(free_roam) {
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stadium.routes.go(destination::FreeRoam{});
    stage.used = &stadium.control_preferences;
    Fungo& fungo = *stadium.fungo;
    stage.state("walks", [&] {
        stadium.goto_view(0);
        fungo.stop();
        stage.step(200);
    });
    stage.state("ball", [&] {
        // The seed and the scripted grounder are set before start(), so the ball doesn't hang on
        // what was drawn earlier.
        fungo.rng.reseed(7);
        fungo.scripted = {"grounder"};
        fungo.start();
        while (!fungo.ball_live()) stage.step();
        stage.step(20);
    });
    // Relies on the total still being 0 here; a ball counted earlier would end the wait at once.
    stage.state("judged", [&] {
        while (fungo.stats.total == 0) stage.step();
        stage.step(6);
    });
    stage.state("places", [&] { stadium.hud->places_button->fire(); });
    stage.state("quits", [&] {
        stadium.routes.home();
        stadium.routes.back();
    });
}
