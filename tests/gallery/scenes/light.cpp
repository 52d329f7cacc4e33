// Day, night and dome as the broadcast's cameras and the player see them: haze, contrast, far faces that lie close
// together, and what stands right before the eye.
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/fielding/fungo.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

static void draw_light(Stage& stage, const std::string& park) {
    TemporaryFolder profile;
    // The park's name reaches the stadium only through this profile, so it must be written before
    // the Stadium is made.
    files::write_whole(files::user_path("demo_profile.json"), json::write({{"version", 1}, {"stadium_id", park}}));
    command_line().game = {"--skip-warmup"};
    stage.view.size = {960, 540};
    Stadium& root = stage.view.make<Stadium>("Stadium");
    // Loading goes on over frames. Each is reported as drawn although no picture is taken, so that
    // nothing waiting for a picture holds it up.
    while (!root.runtime_ready) {
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();
    }
    root.routes.go(destination::FreeRoam{});
    root.performance_profile->select_quality(3, false);
    // Set after the quality level, so the pictures are at full scale whatever that level chose.
    stage.view.scale_3d = 1;
    root.fungo->stop();
    root.find_first<CanvasLayer>("TouchControls")->visible = false;
    const auto save = [&](const char* name) {
        // A few frames after each move of the camera let what depends on the view catch up before
        // the picture.
        for (int frame = 0; frame < 4; ++frame) stage.tree.frame(1 / 60.0);
        stage.save(name);
    };
    for (const int view : {0, 1, 3}) {
        root.goto_view(view);
        save(view == 0 ? "shortstop" : view == 1 ? "home" : "stands");
    }
    Camera& camera = *root.character_camera;
    camera.make_current();
    const auto look = [&](const char* name, const Vec3& from, const Vec3& at, float fov) {
        camera.set_position(from);
        camera.look_at(at);
        camera.fov = fov;
        save(name);
    };
    look("centre_field", root.at_edge(3, -1, 9), {0, 2.5f, 0}, 20);
    look("board", {0, 1.7f, -20}, root.at_edge(0, 12, 15), 24);
    look("wall_a", {0, 1.7f, 0}, root.at_edge(-14, 0, 2.5), 14);
    // The same wall from a few millimetres away: faces too close together in depth would show as
    // differences between the two pictures.
    look("wall_b", {0.011f, 1.703f, 0.007f}, root.at_edge(-14, 0, 2.5), 14);
    const Node3D& dugout = *root.find_first<Node3D>("DugoutHome");
    // Places are given in the dugout's own axes, so the view holds wherever a park has its dugout.
    look("dugout", dugout.to_world({-2, 1.6f, 30}), dugout.to_world({0, 1.2f, 0}), 22);
    look("ceiling", dugout.to_world({-5, 1.6f, -1.2f}), dugout.to_world({3, 1.9f, 1.5f}), 75);
    look("feet", {0, 5, -75}, {0, 0.9f, 0}, 9);
    View& broadcast = *root.find_first<View>("LiveBroadcastViewport");
    // The broadcast is a view of its own and is drawn here explicitly before its picture is saved.
    stage.renderer.draw(broadcast);
    stage.save("television", &broadcast);
    look("city", {0, 5, 0}, root.at_edge(12, 60, 30), 40);
    // The eye is 13 cm above the ground.
    look("lying", {12, 0.13f, -30}, {0, 0.9f, 0}, 76);
    look("at_wall", root.at_edge(20, -0.25, 1.7), root.at_edge(40, 0, 1.2), 76);
    if (park == "dome") look("roof", {0, 1.7f, 0}, {0, 34, -90}, 60);
}

SCENE(light_classic) { draw_light(stage, "classic"); }
SCENE(light_community) { draw_light(stage, "community"); }
SCENE(light_dome) { draw_light(stage, "dome"); }
SCENE(light_night) { draw_light(stage, "urban_night"); }
