/*
 * Goes through the onboarding drills in their order and shows each as it opens and as it is
 * passed. Nothing is really played: phases and passes are set by hand.
 */
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/hud/onboarding_drills.h"
#include "scripts/practice/field_practice.h"
#include "scripts/runtime/stadium.h"

SCREEN(drill_course) {
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stage.used = &stadium.control_preferences;
    OnboardingDrills& course = *stadium.drill_course;
    stadium.demo_profile->read_only = true;
    for (const char* drill : {"field", "bat", "run", "catch"}) {
        // Only the first drill is opened by a route; the others are reached by firing the next
        // button at the end of each round.
        if (drill == std::string_view("field")) stadium.routes.go(destination::DrillCourse{});
        stage.state(drill, [&] { stage.step(4); });
        if (drill == std::string_view("field")) {  // what he is told while the ball comes, and with it in his glove
            using enum FieldPractice::Phase;
            // Without this the practice's own physics steps could move on from the phases set
            // below.
            stadium.field_practice->set_physics_steps(false);
            for (const auto phase : {receive, throwing})
                stage.state(engine::format("field_%d", int(phase)), [&] { stadium.field_practice->phase = phase; });
        }
        // Has to come before the next button is fired, for the drill to count as passed.
        course.passed = true;
        stage.state(std::string(drill) + "_passed", [&] { stage.step(); });
        course.next->fire();
        if (!course.active()) break;
    }
}
