// The field drills through the player's own eye: asked for, coming, caught, aimed, told. DRILL="CF relay"
#include <sstream>

#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/platform/i18n.h"
#include "scripts/runtime/stadium.h"
#include "support/drill_player.h"
#include "support/temporary_folder.h"

using namespace gallery;

SCENE(field_drills) {
    constexpr double DT = 1.0 / 60;
    const TemporaryFolder folder;
    i18n::setup();
    i18n::set_language(0);
    command_line() = {};
    command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto step = [&] {
        stage.tree.physics_tick(DT);
        stage.tree.frame(DT);
        stage.tree.drawn();
    };
    while (!stadium.runtime_ready) step();
    const char* const asked = getenv("DRILL");
    std::istringstream words(asked ? asked : "SS mixed");
    std::string position, drill;
    words >> position >> drill;
    stage.view.size = {1280, 720};
    stage.view.units = stage.tree.view_size = {1600, 900};
    stage.tree.window_size = {1280, 720};
    stage.tree.view_resized.emit();
    stadium.routes.go(destination::FieldDrill{position, drill});
    for (int i = 0; i < 60; ++i) step();

    FieldPractice& practice = *stadium.field_practice;
    const Fungo& fungo = *stadium.fungo;
    DrillPlayer player(practice, *stadium.walker, *stadium.fungo);
    const std::string name = position + "_" + drill;
    stage.save(name + "_0_asks");
    const auto until = [&](const char* what, auto&& holds) {
        for (int i = 0; i < 1500 && !holds(); ++i) {
            player.act();
            step();
        }
        stage.save(name + "_" + what);
    };
    until("1_feed", [&] { return practice.phase == FieldPractice::Phase::feed; });
    until("2_comes", [&] { return fungo.ball_live() && fungo.live_time > 0.4; });
    until("3_near", [&] { return fungo.ball_live() && fungo.intercept && fungo.intercept_time < 0.15 && fungo.live_time > 0.5; });
    until("4_has_it", [&] { return practice.throws(); });
    until("5_loads", [&] { return fungo.charging && fungo.power() > 0.5; });
    until("6_thrown", [&] { return fungo.phase == Fungo::Phase::relay; });
    until("7_told", [&] { return practice.phase == FieldPractice::Phase::throwing && fungo.phase == Fungo::Phase::result; });
}
