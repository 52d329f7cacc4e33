// The way from the lobby into a match, as the player sees it.
#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/match/demo_match.h"
#include "scripts/platform/i18n.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

SCENE(lobby) {
    const TemporaryFolder folder;
    i18n::setup();
    i18n::set_language(0);
    command_line() = {};
    command_line().game = {"--skip-warmup"};
    stage.view.size = {1280, 720};
    stage.view.units = stage.tree.view_size = {1600, 900};
    stage.tree.window_size = {1280, 720};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto step = [&](int count) {
        for (int i = 0; i < count; ++i) {
            stage.tree.physics_tick(1 / 60.0);
            stage.tree.frame(1 / 60.0);
            stage.tree.drawn();
        }
    };
    while (!stadium.runtime_ready) step(1);
    step(4);
    for (View* const inner : stage.view.all<View>()) {
        if (inner->update != View::Update::never) stage.renderer.draw(*inner);
    }
    stage.save("home");
    stadium.demo_match->seed = 3;
    stadium.routes.go(destination::Match{"SS"});
    step(120);
    stage.save("match");
    stadium.routes.back();
    step(2);
    stage.save("paused");
    stadium.routes.home();
    step(2);
    stage.save("left");
}
