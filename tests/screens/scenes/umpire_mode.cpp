/*
 * Plays the umpire practice in a whole stadium and shows its states, stepping until the game
 * reaches the wanted one. The order of the states matters, as each goes on from where the last one
 * left the game.
 */
#include "scripts/practice/umpire_mode.h"

#include "engine/os/device.h"
#include "screens/screens.h"
#include "scripts/runtime/stadium.h"

SCREEN(umpire_mode) {
    using State = UmpireMode::State;
    engine::command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) stage.step();
    stage.used = &stadium.control_preferences;
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::umpire});
    auto& game = dynamic_cast<UmpireMode&>(*stadium.practice());
    const auto until = [&](State state) {
        while (game.state != state) stage.step();
        stage.step(2);
    };
    const auto call = [&](bool right) {
        until(State::call);
        game.call_pitch(game.rig.pitch.strike == right);
    };
    stage.state("windup", [&] { stage.step(10); });
    stage.state("call", [&] { until(State::call); });
    stage.state("right", [&] {
        call(true);
        stage.step(2);
    });
    stage.state("wrong", [&] {
        until(State::pitch);
        call(false);
        stage.step(2);
    });
    const auto finish = [&](int correct) {
        if (game.state == State::summary) game.again();
        while (game.state != State::summary) {
            until(State::call);
            // Calls rightly until the count is reached and wrongly from then on: for 7, the calls
            // made at 0 to 6 correct ones are right and the rest of the round is wrong.
            call(game.round.correct < correct);
            while (game.state == State::reveal) stage.step();
        }
        stage.step(2);
    };
    for (const auto& [name, correct] : {std::pair("best", 10), {"passed", 7}, {"bases", 5}, {"worst", 0}})
        stage.state(name, [&, correct] { finish(correct); });
}
