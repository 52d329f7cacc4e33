// The way from the lobby into a match, as the player sees it.
#include "gallery/whole_game.h"
#include "scripts/match/demo_match.h"

using namespace gallery;

SCENE(lobby) {
    WholeGame game(stage);
    Stadium& stadium = game.stadium;
    game.step(4);
    for (View* const inner : stage.view.all<View>()) {
        if (inner->update != View::Update::never) stage.renderer.draw(*inner);
    }
    stage.save("home");
    stadium.demo_match->seed = 3;
    stadium.routes.go(destination::Match{"SS"});
    game.step(120);
    stage.save("match");
    stadium.routes.back();
    game.step(2);
    stage.save("paused");
    stadium.routes.home();
    game.step(2);
    stage.save("left");
}
