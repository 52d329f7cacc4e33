// A new player's course through his own eye, from each drill's first moment to its end. SHAPE="1200" or "2000": another
// width than 1600, at a height of 900; ONLY="2": one drill; KEYS=1: with mouse and keys.
#include "engine/os/device.h"
#include "gallery/strip.h"
#include "support/course_player.h"
#include "support/temporary_folder.h"

using namespace gallery;

SCENE(drill_course) {
    const TemporaryFolder files_of_a_new_player;
    const char *shape = std::getenv("SHAPE"), *only = std::getenv("ONLY");
    const int width = shape ? std::atoi(shape) : 1600;
    command_line().game = {"--skip-warmup"};
    stage.view.units = stage.tree.view_size = {width, 900};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto wait = [&](int steps) {
        for (int i = 0; i < steps; ++i) {
            stage.tree.physics_tick(1 / 60.0);
            stage.tree.frame(1 / 60.0);
            stage.tree.drawn();
        }
    };
    while (!stadium.runtime_ready) wait(1);
    stadium.routes.go(destination::DrillCourse{});
    const OnboardingDrills& course = *stadium.drill_course;
    Sheet sheet{
        .stage = stage, .size = only ? IVec2(width / 2, 450) : IVec2(width * 2 / 5, 360), .columns = only ? 2 : 0};
    while (course.active()) {
        CoursePlayer player(stadium, std::getenv("KEYS"));
        const int drill = course.stage;
        const bool shown = !only || std::atoi(only) == drill;
        const int between = drill == 2 ? 25 : drill == 0 ? 90 : 75;  // frames
        int shots = 0;
        wait(20);
        for (int i = 0; i < 60 * 60 && !course.passed; ++i) {
            if (shown && i % between == 0 && shots++ < 6) sheet.add();
            player.act();
            wait(1);
        }
        wait(10);
        if (shown) sheet.add();
        if (!only) sheet.end_row();
        player.go_on();
    }
    sheet.save();
}
