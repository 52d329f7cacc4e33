// How players are dressed and coloured: near and far, both teams, three builds, what their own eyes see, an umpire.
#include "gallery/gallery.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/team_appearance.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace gallery;

namespace {

Node3D& dressed(Stage& stage, const Vec3& place, double turn, const char* file = "assets/player/fielder.glb", const char* clip = "Idle") {
    Node3D& body = stage.view.add(models::instance(file));
    body.marks.set("is_umpire", std::string_view(file).find("Umpire") != std::string_view::npos);
    body.set_transform({turn_y(turn), place});
    player_materials::apply(body);
    if (auto* player = body.find_first<AnimationPlayer>(); player && player->play(clip)) player->seek(0.4);
    for (const char* hidden : {"FungoBat", "Hand_Left"}) {
        auto* mesh = body.find_first<MeshInstance>(hidden);
        if (mesh && body.find_first<MeshInstance>("Glove_Left")) mesh->visible = false;
    }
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
        body.set_rotation({0, turn, 0});
        stage.look({0, 1.2f, 2.6f}, {0, 0.94f, 0}, 42);
        stage.save(name);
    }
    body.set_rotation({0, 0.35, 0});
    stage.view.size = {2700, 3600}; stage.save("large");
    stage.view.size = {1000, 1000};
    for (const auto& [name, turn] : {std::pair("face", 0.3), {"face_side", 1.5}, {"face_shade", -0.9}}) {
        body.set_rotation({0, turn, 0});
        stage.look({0, 1.7f, 0.68f}, {0, 1.66f, 0}, 34);
        stage.save(name);
    }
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
    team_appearance::apply(&dressed(stage, {0.5f, 0, 0}, -0.1), true);
    team_appearance::apply(&dressed(stage, {1.3f, 0, -0.6f}, 3.3), true);
    dressed(stage, {-1.3f, 0, -0.6f}, 2.9);
    stage.look({0, 1.3f, 3.2f}, {0, 0.95f, 0}, 40);
    stage.save();
}

SCENE(looks_builds) {
    ground(stage);
    stage.view.size = {1400, 1000};
    const char* kinds[] = {"thin", "normal", "stocky"};
    for (int i = 0; i < 3; ++i) {
        character_shape::apply(&dressed(stage, {float(i - 1) * 0.95f, 0, 0}, 0.2), kinds[i]);
        character_shape::apply(&dressed(stage, {float(i - 1) * 0.95f + 0.45f, 0, -1.2f}, 1.6), kinds[i]);
    }
    stage.look({0, 1.3f, 3.3f}, {0, 0.95f, 0}, 42);
    stage.save();
}

SCENE(looks_umpire) {
    ground(stage);
    stage.view.size = {900, 1200};
    dressed(stage, {0, 0, 0}, 0.35, "assets/zentrofal/Umpire_Game.glb");
    stage.look({0, 1.2f, 2.6f}, {0, 0.94f, 0}, 42);
    stage.save();
}
