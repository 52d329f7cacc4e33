// The field drills through the player's own eye: asked for, coming, caught, aimed, told. DRILL="CF relay"
#include <sstream>

#include "gallery/whole_game.h"
#include "support/drill_player.h"

using namespace gallery;

// Plays one field drill from the request to the verdict and saves a picture at eight moments on
// the way. DRILL gives position and kind, which are looked up in the game's own tables; a name
// that is not there throws. After that a DrillPlayer acts before each game step, and until()
// watches the state of practice and fungo for the next moment. The moments have to be asked for in
// the order in which they come, since the game never goes back.
SCENE(field_drills) {
    WholeGame game(stage);
    Stadium& stadium = game.stadium;
    const char* const asked = getenv("DRILL");
    std::istringstream words(asked ? asked : "SS mixed");
    std::string position, drill;
    words >> position >> drill;
    const auto named = [](const auto& rows, const std::string& id) {
        const auto row = std::ranges::find(rows, id, [](const auto& one) { return one.id; });
        if (row == rows.end()) throw std::runtime_error("there is no drill " + id);
        return row->value;
    };
    stadium.routes.go(destination::FieldDrill{named(DRILL_POSITIONS, position), named(DRILL_KINDS, drill)});
    game.step(60);

    FieldPractice& practice = *stadium.field_practice;
    const Fungo& fungo = *stadium.fungo;
    DrillPlayer player(practice, *stadium.walker, *stadium.fungo);
    const std::string name = position + "_" + drill;
    stage.save(name + "_0_asks");
    const auto until = [&](const char* what, auto&& holds) {
        // The condition is tested before the player acts, so a moment that has already come is
        // pictured at once. After 1500 steps the wait ends and the picture is saved as things
        // stand, so one missed moment does not hang the scene.
        for (int i = 0; i < 1500 && !holds(); ++i) {
            player.act();
            game.step();
        }
        stage.save(name + "_" + what);
    };
    until("1_feed", [&] { return practice.phase == FieldPractice::Phase::feed; });
    until("2_comes", [&] { return fungo.ball_live() && fungo.live_time > 0.4; });
    until("3_near",
          [&] { return fungo.ball_live() && fungo.intercept && fungo.intercept_time < 0.15 && fungo.live_time > 0.5; });
    until("4_has_it", [&] { return practice.throws(); });
    until("5_loads", [&] { return fungo.charging && fungo.power() > 0.5; });
    until("6_thrown", [&] { return fungo.phase == Fungo::Phase::relay; });
    until("7_told",
          [&] { return practice.phase == FieldPractice::Phase::throwing && fungo.phase == Fungo::Phase::result; });
}
