// Free roam on three shapes of screen: waiting, a ball along the ground, the throw being loaded.
#include "gallery/whole_game.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"

using namespace gallery;

// Each screen shape replays the same play from the same seed, so its pictures can be compared with
// those of the other shapes; the last block keeps the 4x3 shape.
SCENE(free_roam) {
    WholeGame game(stage);
    Stadium& stadium = game.stadium;
    stadium.routes.go(destination::FreeRoam{});
    Fungo& fungo = *stadium.fungo;
    Player& walker = *stadium.walker;
    for (const auto& [shape, pixels] :
         {std::pair("16x9", IVec2(1280, 720)), {"phone", IVec2(1600, 720)}, {"4x3", IVec2(1280, 960)}}) {
        game.shape(pixels);
        const std::string name = shape;
        const Button& button = *stadium.hud->catch_buttons[0];
        stadium.goto_view(0);
        fungo.stop();
        // The generator and the script are set again while play is stopped, or the second shape
        // would carry on from the random state the first one left.
        fungo.rng.reseed(7);
        fungo.scripted = {"grounder", "grounder"};
        fungo.start();
        bool pressed = false, shown = false;
        while (!fungo.can_throw()) {
            game.step();
            if (!fungo.ball_live()) continue;
            // std::exchange returns the old value, so the finger goes down once, on the first step
            // with a live ball, and stays down through the catch.
            if (!std::exchange(pressed, true)) {
                InputEvent touch = InputEvent::touch(1, button.global_rect().centre(), true);
                stage.tree.send(touch);
            }
            // The exchange has to stand last: placed earlier it would set shown before the ball is
            // near, and the picture would never be taken.
            if (fungo.ball_live() && fungo.intercept && fungo.intercept_time < 0.7 && !std::exchange(shown, true))
                stage.save(name + "_ball");
        }
        game.step(8);
        stage.save(name + "_caught");
        // The finger is still down from the catch, so it must be lifted before the second press
        // can count as a new one.
        InputEvent lift = InputEvent::touch(1, button.global_rect().centre(), false),
                   again = InputEvent::touch(1, button.global_rect().centre(), true);
        stage.tree.send(lift);
        stage.tree.send(again);
        for (int i = 0; i < 24; ++i) {
            const Vec2 off = fungo.aim_offset();
            // The offset is read afresh each step, and a third of it goes into each look from i =
            // 13 to 23; the picture at i = 8 comes before any of these.
            if (i > 12) walker.look(Vec2(-off.x, off.y) / 0.0026f / 3.0f);
            game.step();
            if (i == 8) stage.save(name + "_turning");
        }
        stage.save(name + "_aimed");
        stage.tree.send(lift = InputEvent::touch(1, button.global_rect().centre(), false));
        while (fungo.phase != Fungo::Phase::result) game.step();
        game.step();
        game.step(12);
        stage.save(name + "_judged");
    }
    fungo.stop();
    fungo.scripted = {"fly"};
    fungo.start();
    while (!fungo.ball_live()) game.step();
    game.step(45);
    stage.save("high_fly");
    const auto touch = [&](const Button& button, bool down) {
        InputEvent event = InputEvent::touch(1, button.global_rect().centre(), down);
        stage.tree.send(event);
    };
    Hud& hud = *stadium.hud;
    touch(*hud.places_button, true);
    touch(*hud.places_button, false);
    game.step();
    stage.save("places");
    InputEvent escape = InputEvent::key_press(Key::escape);
    stage.tree.send(escape);
    // Only the press is sent: the button stays held while the loop steps until the report is
    // there.
    touch(*hud.quality_button, true);
    while (!hud.report) game.step();
    stage.save("report");
    i18n::shutdown();
}
