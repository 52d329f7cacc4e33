/*
 * Opens a relay drill for the centre fielder and takes it from its question to its end. It plays
 * by the same press() throughout, and skips whatever balls are left once the pause has been shown.
 */
#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/fielding/fungo.h"
#include "scripts/practice/field_practice.h"
#include "scripts/runtime/stadium.h"

SCREEN(field_drills) {
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stadium.routes.go(destination::FieldDrill{DrillPosition::CF, DrillKind::relay, true});
    stage.used = &stadium.control_preferences;
    FieldPractice& practice = *stadium.field_practice;
    stage.state("asks", [&] { stage.step(20); });
    stage.state("ball", [&] {
        practice.press();
        while (practice.phase != FieldPractice::Phase::receive) stage.step();
    });
    stage.state("holds", [&] {
        // One press starts a ball from the prepare phase, and further presses go to the live ball.
        // If a ball is lost, the loop starts another, until one can be thrown.
        while (!stadium.fungo->can_throw()) {  // whatever it takes
            if (practice.phase == FieldPractice::Phase::prepare) practice.press();
            else if (stadium.fungo->ball_live()) practice.press();
            stage.step();
        }
    });
    stage.state("paused", [&] { practice.pause(true); });
    // Lifted outside a state, since the loop in "over" needs the drill to move on.
    practice.pause(false);
    stage.state("over", [&] {
        // Each round that is back in prepare is started first and then skipped, until the drill is
        // complete.
        while (practice.phase != FieldPractice::Phase::complete) {
            if (practice.phase == FieldPractice::Phase::prepare) practice.press();
            practice.skip_ball();
            stage.step();
        }
    });
}
