// Every park from the places where one plays and waits: the standing views, close ones of what lies underfoot, and the ball.
#include "engine/io/json.h"
#include "gallery/gallery.h"
#include "scripts/ballpark/baseball.h"
#include "scripts/runtime/performance_profile.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

static void draw_park(Stage& stage, const std::string& park) {
    TemporaryFolder profile;
    files::write_whole(files::user_path("demo_profile.json"), json::write({{"stadium_id", park}}));
    stage.view.size = {960, 540};
    Stadium& root = stage.view.make<Stadium>("Stadium");
    while (!root.runtime_ready) stage.tree.frame(1 / 60.0);
    root.performance_profile->select_quality(2, false);
    stage.view.scale_3d = 1;
    Camera& camera = *root.character_camera;
    const auto save = [&](const char* name) {
        for (int frame = 0; frame < 8; ++frame) stage.tree.frame(1 / 60.0);
        View& broadcast = *root.find_first<View>("LiveBroadcastViewport");
        if (broadcast.update != View::Update::never) stage.renderer.draw(broadcast);
        stage.save(name);
    };
    const char* views[] = {"shortstop", "home", "outfield", "stands"};
    for (int view = 0; view < 4; ++view) {
        root.goto_view(view);
        save(views[view]);
    }

    constexpr float EYE = 1.7f;
    const auto look = [&](const char* name, const Vec3& from, const Vec3& at, float fov = 48) {
        camera.set_position(from);
        camera.look_at(at);
        camera.fov = fov;
        save(name);
    };
    look("plate", {0, EYE, 1.6f}, {0, 0, -0.4f});
    look("base", {18.1f, EYE, -18.2f}, {19.5f, 0.2f, -19.6f});
    look("mound", {0, EYE + 0.26f, -18.6f}, {0, 1.2f, 0});
    look("fence", root._edge(21, -7, EYE), root._edge(14, 0, 1.8));
    look("backstop", {0, EYE, -6}, {2, 3, 20}, 60);
    look("foul_wall", root._edge(80, -5, EYE), root._edge(92, 2, 2.5));
    look("sky", {0, EYE, 0}, {-30, 40, -60}, 75);

    const Node3D& dugout = *root.find_first<Node3D>("DugoutHome");
    look("dugout", dugout.to_world({-1, EYE, 9}), dugout.to_world({0, 1.2f, 0}));
    look("bench", dugout.to_world({0, 1.59f, -1.15f}), dugout.to_world({0, 1.3f, 10}), 75);
    look("television", dugout.to_world({1.5f, 1.59f, 1.6f}), dugout.to_world({-0.3f, 1.2f, -2.5f}), 65);

    Baseball& ball = root.make<Baseball>("Ball");
    for (const float away : {3.0f, 20.0f, 60.0f}) {
        ball.launch({0.2, 1.5, -away}, {0, 0, 0});
        ball.show_marker({0.6f, 0, -away});
        look(away < 10 ? "ball_3m" : away < 40 ? "ball_20m" : "ball_60m", {0, EYE, 0}, {0, 1, -away});
    }
}

SCENE(park_classic) { draw_park(stage, "classic"); }
SCENE(park_community) { draw_park(stage, "community"); }
SCENE(park_dome) { draw_park(stage, "dome"); }
SCENE(park_urban_night) { draw_park(stage, "urban_night"); }
