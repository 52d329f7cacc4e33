// The umpire's game through the player's eye on three screens: a pitch from the windup until it is caught, what the
// call reveals, and the grade.
#include "engine/os/device.h"
#include "gallery/strip.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/umpire_mode.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;
using State = UmpireMode::State;

// Runs the whole stadium, enters the umpire practice and plays one round on each of three screen
// shapes. Of each round the pitches 0, 3 and 6 are photographed at six moments, the others just
// played through; then the remaining calls are made and the grade is saved. The generator is
// seeded once, before the first round, and again opens a fresh round for the next screen.
SCENE(umpire_mode) {
    const TemporaryFolder folder;
    i18n::setup();
    i18n::set_language(0);
    command_line() = {};
    command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto step = [&] {
        stage.tree.physics_tick(1 / 60.0);
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();
    };
    while (!stadium.runtime_ready) step();
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::umpire});
    auto& game = dynamic_cast<UmpireMode&>(*stadium.practice());
    game.random.reseed(4);
    for (const auto& [name, size] :
         {std::pair("wide", IVec2(640, 360)), {"phone", IVec2(720, 324)}, {"old", IVec2(480, 360)}}) {
        stage.view.size = size;
        const Vec2 per_base = Vec2(size) / Vec2(1600, 900);
        // The smaller scale decides, so that at least 1600 by 900 units fit: 720 by 324 has 0.45
        // and 0.36 and gives 2000 by 900, while 480 by 360 has 0.3 and 0.4 and gives 1600 by 1200.
        stage.view.units = stage.tree.view_size = Vec2(size) / std::min(per_base.x, per_base.y);
        stage.tree.window_size = Vec2(size) * 2.0f;
        stage.tree.view_resized.emit();
        for (const int shown : {0, 3, 6}) {
            Sheet sheet{stage, size, 2};
            while (game.round.pitches <= shown) {
                const bool now = game.round.pitches == shown;
                // Waits in any case, so that unphotographed pitches go through the same stages; a
                // picture is added just for the wanted pitch.
                const auto until = [&](auto&& holds) {
                    while (!holds()) step();
                    if (now) sheet.add();
                };
                until([&] { return game.rig.clock > 1; });
                until([&] { return game.rig.phase == Batting::Phase::incoming && game.rig.ball->state.p.z > -5; });
                until([&] { return game.can_call(); });
                until([&] { return game.state == State::call && game.state_time > 0.5; });
                // The first pitch is called wrongly on purpose and the later ones rightly, so both
                // kinds of reveal are seen.
                game.call_pitch(shown ? game.rig.pitch.strike : !game.rig.pitch.strike);
                until([&] { return game.state_time > 0.3; });
                until([&] { return game.state_time > 1.5; });
                while (game.state == State::reveal) step();
            }
            sheet.save(std::string(name) + "_" + std::to_string(shown));
        }
        while (game.state != State::summary) {
            // Called on every step with the right answer, without waiting for the pictures'
            // moments, until the round is over.
            game.call_pitch(game.rig.pitch.strike);
            step();
        }
        step();
        stage.save(std::string(name) + "_grade");
        game.again();
    }
}
