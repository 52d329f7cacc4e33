/*
 * Starts the stadium, opens pitching practice and throws until the drill is finished. One helper
 * makes every pitch, let go early or later, and the states after it look at the result, the
 * challenge, the view from outside and the pause.
 */
#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/practice/pitch_hud.h"
#include "scripts/practice/pitching_practice.h"
#include "scripts/practice/training_pause.h"
#include "scripts/runtime/stadium.h"

SCREEN(pitching_practice) {
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stage.used = &stadium.control_preferences;
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::pitching});
    auto& practice = dynamic_cast<PitchingPractice&>(*stadium.practice());
    // Waits until the practice is ready, so calls can follow one another. If begin() refuses, it
    // returns without a pitch.
    const auto pitched = [&](double release) {
        while (!practice.ready()) stage.step();
        if (!practice.begin()) return;
        while (practice.rig.clock < release) stage.step();
        practice.rig.release_button();
    };
    stage.state("ready", [&] { stage.step(10); });
    stage.state("early", [&] { pitched(0.6); });
    stage.state("let_go", [&] { pitched(1.5); });
    stage.state("judged", [&] {
        pitched(1.5);
        while (!practice.last_result) stage.step();
        stage.step(6);
    });
    // The pitch before has to be done with, so the switch waits for ready.
    stage.state("challenge", [&] {
        while (!practice.ready()) stage.step();
        practice.toggle_challenge();
        stage.step(2);
    });
    // One pitch to a round, as many as the drill asks for.
    stage.state("finished", [&] {
        while (!practice.drill.finished) pitched(1.5);
        stage.step(2);
    });
    stage.state("outside", [&] {
        // Toggled twice, so the rest is over again before the view changes.
        practice.toggle_rest();
        practice.toggle_rest();
        practice.toggle_view();
        stage.step(2);
    });
    stage.state("paused", [&] {
        // Undoes the view from outside before the way back is taken.
        practice.toggle_view();
        stadium.routes.back();
    });
}
