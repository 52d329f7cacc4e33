// What a match shows while nothing is played, in the whole park: the starting pitcher presented, a computer's and the
// user himself; then the running score on the park's board, the next batter, and home plate as a waiting pitcher sees
// it.
#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/on_deck.h"
#include "scripts/match/pitcher_card.h"
#include "scripts/match/scripted_player.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

static constexpr double DT = 1.0 / 60;

// The smaller of the two scales rules, so the view never has fewer units than 1600 by 900.
// 1280x720 gives 0.8 both ways and so 1600x900 units; 1600x720 gives 1.0 and 0.8, takes 0.8 and
// gets 2000x900. The signal goes out last, when all sizes already hold their new values.
static void shape_view(Stage& stage, const IVec2& pixels) {
    const Vec2 per_base = Vec2(pixels) / Vec2(1600, 900);
    stage.view.size = pixels;
    stage.view.units = stage.tree.view_size = Vec2(pixels) / std::min(per_base.x, per_base.y);
    stage.tree.window_size = Vec2(pixels);
    stage.tree.view_resized.emit();
}

SCENE(pitcher_card) {
    const TemporaryFolder folder;
    command_line() = {};
    command_line().game = {"--skip-warmup"};
    shape_view(stage, {1280, 720});
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto step = [&](double seconds = DT) {
        // The half step of slack keeps rounding from adding a step: 0.2 s gives 12 steps, and the
        // default gives exactly one.
        for (double t = 0; t < seconds - DT / 2; t += DT) {
            stage.tree.physics_tick(DT);
            stage.tree.frame(DT);
            stage.tree.drawn();
        }
    };
    while (!stadium.runtime_ready) step();
    DemoMatch& match = *stadium.demo_match;
    for (const char* position : {"SS", "P"}) {
        // Set anew before each match starts, so both positions are shown from the same seed.
        match.seed = 1;
        stadium.routes.go(destination::Match{position});
        step(0.2);
        stage.save(std::string(position) + "_start");
        // The shape changes while the presentation runs, so the later picture also shows how it
        // fits a wider screen.
        shape_view(stage, {1600, 720});
        step(5.1);
        stage.save(std::string(position) + "_end");
        shape_view(stage, {1280, 720});
        step(0.5);
        stage.save(std::string(position) + "_over");
    }
    // The match begun last, with the user as "P", simply goes on; by this picture it has run 8.3
    // s.
    step(2.5);
    stage.save("waiting");
    ScriptedPlayer user(match, 1, {});
    // The loop below advances the match by hand and runs no frames of the tree, which gets it
    // through a minute of play quickly.
    match.set_physics_steps(false);
    // Both must hold: at least 60 s played and the match in its ready phase, so the pictures don't
    // fall into the middle of a play.
    while (match.age < 60 || match.phase != MatchPhase::ready) {
        user.step(DT);
        match.advance(DT);
    }
    // One full step with a frame, so that what is drawn catches up with the match after the loop.
    step();
    Camera& camera = stage.view.make<Camera>("Outside");
    camera.make_current();
    camera.fov = 50;
    camera.set_position({0, 1.8f, 2});
    camera.look_at({0, 14, -130});
    stage.save("board");
    camera.fov = 40;
    camera.set_position({0, 1.7f, -14});
    camera.look_at(match.find_first<OnDeck>()->spot(!match.user_team_bats()) + Vec3(0, 0.9f, 0));
    stage.save("on_deck");
}
