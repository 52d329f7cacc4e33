// The slide of a new player's course, through his own eye.
#include "engine/os/device.h"
#include "gallery/strip.h"
#include "scripts/hud/onboarding_drills.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

SCENE(drill_course) {
    const TemporaryFolder files_of_a_new_player;
    command_line().game = {"--skip-warmup"};
    stage.view.units = stage.tree.view_size = {1600, 900};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto wait = [&](int steps) {
        for (int i = 0; i < steps; ++i) {
            stage.tree.physics_tick(1 / 60.0);
            stage.tree.frame(1 / 60.0);
            stage.tree.drawn();
        }
    };
    while (!stadium.runtime_ready) wait(1);
    for (const char* drill : {"drill_field", "drill_bat"}) stadium.demo_profile->mark_tutorial_seen(drill);
    OnboardingDrills& course = *stadium.drill_course;
    stadium.routes.empty_field();
    course.start();
    Sheet sheet{.stage = stage, .size = {640, 360}, .columns = 4};
    sheet.add();
    course.stick->moved.emit({0, -1});
    for (int i = 0; i < 11; ++i) {
        wait(8);
        if (i == 4) course.slide->hold();
        sheet.add();
    }
    course.slide->let_go();
    sheet.save();
}
