// Every park from the places where one plays and waits: the standing views, close ones of what lies underfoot, and the
// ball.
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/ball/baseball.h"
#include "scripts/fielding/fungo.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

// What the menus show of each park; art/textures/park_pictures.py makes their pictures of it.
static void draw_for_menu(Stage& stage, Stadium& root) {
    struct Shot {
        Vec3 eye, target;
        float fov;
    };
    static const std::map<std::string_view, Shot> SHOTS{{"classic", {root.at_edge(207, 7, 17), {6, 9, -60}, 66}},
                                                        {"community", {{-15, 7.5f, 16}, {8, 6, -60}, 58}},
                                                        {"dome", {root.at_edge(200, 5, 15), {4, 17, -60}, 78}},
                                                        {"urban_night", {root.at_edge(215, 7, 17), {14, 13, -60}, 66}}};
    // at() throws for a park that has no entry, so a new park needs its own shot in the table.
    const Shot& shot = SHOTS.at(root.stadium_id);
    stage.view.size = {1280, 1280};
    stage.view.samples = 2;
    stage.look(shot.eye, shot.target, shot.fov);
    stage.tree.frame(1 / 60.0);
    stage.save("menu");
    // Only this park gets a second picture; for the others the work ends here.
    if (root.stadium_id != "urban_night") return;

    Environment& dusk = *root.env;
    // The whole sky is replaced, but the right side is built first and still reads the old
    // ground_bottom, so that colour carries over.
    dusk.sky = {Color::hex("#0e1c3c"), Color::hex("#cf8564"), dusk.sky.ground_bottom, Color::hex("#5a4a50"), 0.13f, 0};
    dusk.fog_color = Color::hex("#3a3a52");
    dusk.ambient_energy = 0.42f;
    root.sun->energy = 1.35f;
    // Words stand in its left half: nothing but sky there.
    for (MeshInstance* mesh : root.all<MeshInstance>()) {
        // The &= can only hide: a mesh that was already invisible stays so. Names are matched by
        // their beginning, such as "Architecture_city_glass", whatever follows.
        for (const char* tower : {"city_building", "city_glass", "city_window"})
            mesh->visible &= !mesh->name.starts_with(std::string("Architecture_") + tower);
    }
    stage.view.size = {2048, 1152};
    stage.look(root.at_edge(222, 7, 15), {80, 22, -42.5f}, 46);
    stage.tree.frame(1 / 60.0);
    stage.save("evening");
}

static void draw_park(Stage& stage, const std::string& park) {
    TemporaryFolder profile;
    // The park's name reaches the stadium only through this profile, so it must be written before
    // the Stadium is made below.
    files::write_whole(files::user_path("demo_profile.json"), json::write({{"version", 1}, {"stadium_id", park}}));
    command_line().game = {"--skip-warmup"};
    stage.view.size = {960, 540};
    Stadium& root = stage.view.make<Stadium>("Stadium");
    // Nothing of the stadium may be used before it reports itself ready, and it gets there only
    // while frames go on.
    while (!root.runtime_ready) {
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();
    }
    root.routes.go(destination::FreeRoam{});
    root.performance_profile->select_quality(3, false);
    // Set after the quality is selected, so that this scale stands whatever the selection has
    // chosen.
    stage.view.scale_3d = 1;
    root.fungo->stop();
    root.find_first<CanvasLayer>("TouchControls")->visible = false;
    Camera& camera = *root.character_camera;
    const auto save = [&](const char* name) {
        // Eight frames, about 0.13 s, let a moved camera and the things that follow it settle
        // before the picture.
        for (int frame = 0; frame < 8; ++frame) stage.tree.frame(1 / 60.0);
        View& broadcast = *root.find_first<View>("LiveBroadcastViewport");
        // The broadcast is a view of its own and is drawn before the main picture, so that a
        // screen showing it has a current image. One set to never update is left alone.
        if (broadcast.update != View::Update::never) stage.renderer.draw(broadcast);
        stage.save(name);
    };
    // The index goes to goto_view and also picks the file name, so this order must match the
    // numbering of the stadium's views.
    const char* views[] = {"shortstop", "home", "outfield", "stands"};
    for (int view = 0; view < 4; ++view) {
        root.goto_view(view);
        save(views[view]);
    }

    // From here on look() moves this one camera and doesn't make it current itself, so it has to
    // be current before the first call.
    camera.make_current();
    constexpr float EYE = 1.7f;
    const auto look = [&](const char* name, const Vec3& from, const Vec3& at, float fov = 48) {
        camera.set_position(from);
        camera.look_at(at);
        camera.fov = fov;
        save(name);
    };
    look("plate", {0, EYE, 1.6f}, {0, 0, -0.4f});
    look("plate_from_a_slide", {-1.5f, 0.27f, -1.7f}, {0, 0, -0.1f}, 60);
    look("base", {18.1f, EYE, -18.2f}, {19.5f, 0.2f, -19.6f});
    look("mound", {0, EYE + 0.26f, -18.6f}, {0, 1.2f, 0});
    look("fence", root.at_edge(21, -7, EYE), root.at_edge(14, 0, 1.8));
    look("backstop", {0, EYE, -6}, {2, 3, 20}, 60);
    look("foul_wall", root.at_edge(80, -5, EYE), root.at_edge(92, 2, 2.5));
    look("sky", {0, EYE, 0}, {-30, 40, -60}, 75);

    const Node3D& dugout = *root.find_first<Node3D>("DugoutHome");
    // Eye and target are given in the dugout's own space and turned into world points, so these
    // three shots follow the dugout wherever a park has it.
    look("dugout", dugout.to_world({-1, EYE, 9}), dugout.to_world({0, 1.2f, 0}));
    look("bench", dugout.to_world({0, 1.59f, -1.15f}), dugout.to_world({0, 1.3f, 10}), 75);
    look("television", dugout.to_world({1.5f, 1.59f, 1.6f}), dugout.to_world({-0.3f, 1.2f, -2.5f}), 65);

    Baseball& ball = root.make<Baseball>("Ball");
    for (const float away : {3.0f, 20.0f, 60.0f}) {
        // Launched without any speed, so the ball starts at the given distance straight ahead; the
        // marker goes on the ground at the same distance.
        ball.launch({0.2, 1.5, -away}, {0, 0, 0});
        ball.show_marker({0.6f, 0, -away});
        // The limits lie between the three distances: 3 is below 10, 20 is below 40, and 60 takes
        // the last name.
        look(away < 10 ? "ball_3m" : away < 40 ? "ball_20m" : "ball_60m", {0, EYE, 0}, {0, 1, -away});
    }
    ball.hide_ball();
    // Comes last because it changes the view's size and samples, and in one park also sky, light
    // and buildings, and puts nothing back.
    draw_for_menu(stage, root);
}

SCENE(park_classic) { draw_park(stage, "classic"); }
SCENE(park_community) { draw_park(stage, "community"); }
SCENE(park_dome) { draw_park(stage, "dome"); }
SCENE(park_urban_night) { draw_park(stage, "urban_night"); }
