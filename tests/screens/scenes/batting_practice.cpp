/*
 * Starts the whole stadium, reaches batting practice through its routes and follows one pitch to
 * its result. The states lean on each other: the pitch called for "incoming" is the one then hit
 * and judged.
 */
#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/runtime/stadium.h"

SCREEN(batting_practice) {
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stage.used = &stadium.control_preferences;
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::batting});
    // A cast to a reference throws std::bad_cast if the route opened another kind of practice.
    auto& practice = dynamic_cast<BattingPractice&>(*stadium.practice());
    // Gives up after 900 steps, so a phase that never comes can't hold the scene for ever; the
    // three extra steps run either way.
    const auto until = [&](Batting::Phase phase) {
        for (int left = 900; left > 0 && practice.rig.phase != phase; --left) stage.step();
        stage.step(3);
    };
    stage.state("ready", [&] { stage.step(10); });
    stage.state("guesses", [&] { practice.find_first<BattingHud>()->guess->fire(); });
    stage.state("incoming", [&] {
        practice.next_pitch();
        until(Batting::Phase::incoming);
    });
    // With an arrival at 1.50 the swing comes on the first step at or after 1.37.
    stage.state("hit", [&] {
        while (practice.rig.clock < practice.rig.pitch.arrival_clock - 0.13) stage.step();
        practice.rig.swing();
        until(Batting::Phase::batted);
    });
    stage.state("judged", [&] { until(Batting::Phase::result); });
}
