// How players are dressed and coloured: near and far, both teams, three builds, what their own eyes see, an umpire.
#include "engine/core/text.h"
#include "engine/io/json.h"
#include "gallery/gallery.h"
#include "scripts/fielding/fungo.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/glove_swap.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/profile/shop_catalog.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

namespace {

// Brings a model, marks it, places it, gives it its materials and freezes it in a pose. Team
// colours, builds, numbers and gloves are put on by the caller afterwards, on top of these
// materials.
Node3D& dressed(Stage& stage, const Vec3& place, double turn, const char* file = "assets/player/fielder.glb",
                const char* clip = "Idle", bool first_person = false) {
    Node3D& body = stage.view.add(models::instance(file));
    // The mark comes from the file name, capital letter included, and is set before the materials,
    // which are handed only the node and the first-person flag.
    body.marks.set("is_umpire", std::string_view(file).find("Umpire") != std::string_view::npos);
    body.set_transform({turn_y(turn), place});
    player_materials::apply(body, first_person);
    // A model without a player, or without this clip, keeps the pose it was loaded in. Otherwise
    // the clip is moved to 0.4 s.
    if (auto* player = body.find_first<AnimationPlayer>(); player && player->play(clip)) player->seek(0.4);
    return body;
}

void ground(Stage& stage) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
}

}  // namespace

SCENE(looks) {
    ground(stage);
    stage.view.size = {900, 1200};
    Node3D& body = dressed(stage, {0, 0, 0}, 0);
    zentrofal_equipment::set_glove(&body, "SS");
    for (const auto& [name, turn] : {std::pair("front", 0.35), {"side", 1.75}, {"back", 3.5}}) {
        // The camera stays and the body turns, so the light falls on it from another side each
        // time. The rotation is set, not added: 0.35, 1.75 and 3.5 radians are about 20, 100 and
        // 200 degrees.
        body.set_rotation({0, turn, 0});
        stage.look({0, 1.2f, 2.6f}, {0, 0.94f, 0}, 42);
        stage.save(name);
    }
    stage.view.size = {1000, 1000};
    for (const auto& [name, turn] : {std::pair("face", 0.3), {"face_side", 1.5}, {"face_shade", -0.9}}) {
        body.set_rotation({0, turn, 0});
        stage.look({0, 1.7f, 0.68f}, {0, 1.66f, 0}, 34);
        stage.save(name);
    }
    // The loop left the body at -0.9, with its face in the shade, so it is turned back for the
    // chest and shoes.
    body.set_rotation({0, 0.3, 0});
    stage.look({0, 1.3f, 0.9f}, {0, 1.27f, 0}, 42);
    stage.save("chest");
    stage.look({0.1f, 0.5f, 1.0f}, {0, 0.06f, 0.1f}, 36);
    stage.save("shoes");
}

SCENE(looks_teams) {
    ground(stage);
    stage.view.size = {1200, 1000};
    dressed(stage, {-0.5f, 0, 0}, 0.35);
    // The figures at negative x keep the colours dressed gives them, those at positive x wear the
    // other team's. Each team has one man facing the camera and one showing his back.
    team_appearance::apply(&dressed(stage, {0.5f, 0, 0}, -0.1), true);
    team_appearance::apply(&dressed(stage, {1.3f, 0, -0.6f}, 3.3), true);
    dressed(stage, {-1.3f, 0, -0.6f}, 2.9);
    stage.look({0, 1.3f, 3.2f}, {0, 0.95f, 0}, 40);
    stage.save();
    stage.look({0, 1.5f, 8}, {0, 1.1f, 0}, 60);
    stage.save("from_8_m");
}

// Both teams in their order of batting.
SCENE(looks_men) {
    ground(stage);
    stage.view.size = {1800, 900};
    for (const bool opponent : {false, true}) {
        for (int place = 0; place < 9; ++place) {
            // Nine men, 0.62 apart and centred on place 4, so x runs from -2.48 to 2.48. The
            // opponents stand behind and 0.75 higher, or the front row would cover their shirts.
            const Vec3 at(float(place - 4) * 0.62f, opponent ? 0.75f : 0.0f, opponent ? -1.2f : 0.0f);
            Node3D& man = dressed(stage, at, 0);
            team_appearance::apply(&man, opponent);
            // The number follows from the team and the place in the batting order, and goes on
            // after the team's look.
            shirt_number::wear(&man, shirt_number::of(opponent, place));
        }
    }
    stage.look({0, 2.0f, 4.2f}, {0, 1.6f, 0}, 30);
    stage.save();
}

SCENE(looks_builds) {
    ground(stage);
    stage.view.size = {1400, 1000};
    const char* kinds[] = {"thin", "normal", "stocky"};
    for (int i = 0; i < 3; ++i) {
        character_shape::apply(&dressed(stage, {float(i - 1) * 0.95f, 0, 0}, 0.2), kinds[i]);
        // Each build stands twice: facing the camera in front, and behind it, shifted by 0.45 into
        // the gap, turned by 1.6 radians to show its side.
        character_shape::apply(&dressed(stage, {float(i - 1) * 0.95f + 0.45f, 0, -1.2f}, 1.6), kinds[i]);
    }
    stage.look({0, 1.3f, 3.3f}, {0, 0.95f, 0}, 42);
    stage.save();
}

// The arms before his own eyes: the ready hands, nearer than he ever sees them.
SCENE(looks_arms) {
    ground(stage);
    stage.view.size = {1280, 800};
    // The half turn points the arms along -Z, the way the camera at eye height looks, so they are
    // seen as their owner sees them.
    Node3D& arms = dressed(stage, {0, 0, 0}, PI, "assets/player/fp_arms.glb", "Ready", true);
    zentrofal_equipment::set_glove(&arms, "SS");
    stage.look({0, 1.62f, -0.02f}, {0, 1.2f, -0.5f}, 60);
    stage.save("both");
    stage.look({0.1f, 1.42f, -0.2f}, {0.13f, 1.17f, -0.44f}, 45);
    stage.save("hand");
    stage.look({0.45f, 1.3f, -0.75f}, {0.12f, 1.16f, -0.46f}, 45);
    stage.save("palm");
}

// The shop's gloves on the hand, before his own eyes and from outside.
SCENE(looks_gloves) {
    ground(stage);
    stage.view.size = {800, 640};
    Node3D& arms = dressed(stage, {0, 0, 0}, PI, "assets/player/fp_arms.glb", "Ready", true);
    // Three metres to the side, so that the body stays out of the arms' pictures and both can be
    // dressed in the same pass.
    Node3D& body = dressed(stage, {3, 0, 0}, 0.3, "assets/player/fielder.glb", "FieldStance");
    for (const char* glove : {"default", "kesto", "glove_sand_01", "glove_choco_02", "glove_black_03", "glove_navy_04",
                              "glove_burgundy_05"}) {
        // The choice is shared state that apply_glove reads, as it is given only the node. It must
        // be set before both calls, and is put back to the default after the loop so that nothing
        // drawn later inherits it.
        shop_catalog::active_glove = glove;
        shop_catalog::apply_glove(&arms);
        shop_catalog::apply_glove(&body);
        stage.look({0, 1.62f, -0.02f}, {-0.1f, 1.22f, -0.5f}, 50);
        stage.save(glove);
        stage.look({3.2f, 1.0f, 1.6f}, {3.15f, 0.7f, 0.3f}, 40);
        stage.save(std::string(glove) + "_worn");
    }
    shop_catalog::active_glove = "default";
}

SCENE(looks_umpire) {
    ground(stage);
    stage.view.size = {900, 1200};
    dressed(stage, {0, 0, 0}, 0.35, "assets/zentrofal/Umpire_Game.glb");
    stage.look({0, 1.2f, 2.6f}, {0, 0.94f, 0}, 42);
    stage.save();
}

// In the built parks: on the infield, and behind the plate.
static void draw_in_park(Stage& stage, const char* park) {
    TemporaryFolder profile;
    // The stadium is told its park through this file alone, so the file comes before the Stadium.
    files::write_whole(files::user_path("demo_profile.json"), json::write({{"version", 1}, {"stadium_id", park}}));
    stage.view.size = {1280, 800};
    Stadium& root = stage.view.make<Stadium>("Stadium");
    while (!root.runtime_ready) {
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();  // warm-ups wait for pictures that nobody needs here
    }
    root.routes.go(destination::FreeRoam{});
    root.fungo->stop();
    // Hides the layers drawn over the scene, which would otherwise lie across the figures.
    for (CanvasLayer* layer : root.all<CanvasLayer>()) layer->visible = false;
    root.performance_profile->select_quality(2, false);
    stage.view.scale_3d = 1;
    dressed(stage, {-0.7f, 0, -20}, 0.4, "assets/player/fielder.glb", "FieldStance");
    team_appearance::apply(&dressed(stage, {0.7f, 0, -20.2f}, -0.1, "assets/player/fielder.glb", "Idle"), true);
    dressed(stage, {2.1f, 0, -20.6f}, -0.7, "assets/zentrofal/Umpire_Game.glb");
    Camera& camera = *root.character_camera;
    camera.make_current();
    const auto look = [&](const char* name, const Vec3& from, const Vec3& at, float fov) {
        camera.set_position(from);
        camera.look_at(at);
        camera.fov = fov;
        for (int frame = 0; frame < 4; ++frame) stage.tree.frame(1 / 60.0);
        stage.save(name);
    };
    look("group", {0.4f, 1.6f, -16.6f}, {0.6f, 1.0f, -20.2f}, 46);
    look("close", {-0.2f, 1.5f, -18.6f}, {-0.68f, 1.3f, -20}, 40);
    look("back", {-3.2f, 1.7f, -22.6f}, {0.2f, 1.0f, -20}, 46);
    for (const auto& [light, turn, x] :
         {std::tuple("sun", 0.0, 12.0f), {"shade", PI, 15.0f}}) {  // under floodlights: both sides
        dressed(stage, {x, 0, -24}, turn);
        // The camera stands 0.35 radians to the side of where the man faces. Turning the direction
        // with him gives the same angle on the face in both figures, though they look opposite
        // ways.
        const Vec3 eyes(x, 1.66f, -24), before = turn_y(turn + 0.35) * Vec3(0, 0, 1);
        for (const auto& [far, fov] : {std::pair(0.5f, 44.0f), {2.0f, 20.0f}, {6.0f, 12.0f}}) {
            // The extra 0.1 allows for the depth of the head, so a distance of 2 puts the camera
            // 2.1 from the point between the eyes. Names count in tenths of a metre: face_sun_5,
            // face_sun_20, face_sun_60. The formatted text lives until look returns, so its
            // pointer stays valid for the save.
            look(format("face_%s_%.0f", light, far * 10).c_str(), eyes + before * (far + 0.1f), eyes, fov);
        }
    }
}

SCENE(looks_classic) { draw_in_park(stage, "classic"); }
SCENE(looks_urban_night) { draw_in_park(stage, "urban_night"); }
SCENE(looks_dome) { draw_in_park(stage, "dome"); }
