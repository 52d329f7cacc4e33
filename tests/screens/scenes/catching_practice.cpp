/*
 * Starts the stadium, opens catching practice and plays two pitches in it. The first gets away;
 * the second, after a change of drill, is caught, thrown and played out before the view is
 * switched.
 */
#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/runtime/stadium.h"

SCREEN(catching_practice) {
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stage.used = &stadium.control_preferences;
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::catching});
    auto& practice = dynamic_cast<CatchingPractice&>(*stadium.practice());
    Catching& rig = practice.rig;
    stage.state("ready", [&] { stage.step(10); });
    stage.state("winds_up", [&] {
        practice.next_pitch();
        stage.step(30);
    });
    stage.state("got_away", [&] {
        // The wait below has no limit and ends only at the loose phase, so this aim has to keep
        // missing the pitch.
        rig.aim = {0.7f, 0.2f};
        while (rig.phase != Catching::Phase::loose) stage.step();
    });
    while (!practice.over()) stage.step();
    // The first pitch is played out before the drill is changed, so "throws" begins from a
    // finished one.
    practice.cycle_drill();
    practice.cycle_drill();
    stage.state("throws", [&] {
        practice.next_pitch();
        while (rig.phase == Catching::Phase::windup) stage.step();
        // Receives by a direct call once the windup is past, and begins the throw before another
        // step can run.
        rig.receive();
        practice.begin_throw();
        stage.step(20);
    });
    stage.state("safe", [&] {
        while (!practice.over()) stage.step();
        stage.step(2);
    });
    stage.state("outside", [&] { practice.toggle_view(); });
}
