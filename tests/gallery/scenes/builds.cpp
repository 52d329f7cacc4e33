// Bodies and faces of other measures, at their limits: nothing may gape or come through the cloth.
#include "engine/anim/animation_player.h"
#include "gallery/gallery.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/team_appearance.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace gallery;
using namespace character_appearance;

// Dresses fielders in extreme or named builds, freezes them in telling poses and photographs them
// from near and far. man makes one player: materials, glove, body shape, then a clip held at one
// instant. builds uses it with measures at both limits, while portraits lines up named kinds,
// takes their faces and hands the men back. athletes and bodies go on with those same men,
// turning, dressing and posing them again between pictures.
static Node3D& man(Stage& stage, const Measures& measures, const char* clip, double at, const Vec3& place,
                   double turn) {
    Node3D& body = stage.view.add(models::instance("assets/player/fielder.glb"));
    player_materials::apply(body);
    zentrofal_equipment::set_glove(&body, "SS");
    for (MeshInstance* mesh : body.all<MeshInstance>()) {
        // The shape is put on mesh by mesh, each sculpted for its own part of the body but from
        // the same measures, so that neighbouring parts change together.
        look_layers::put_on(*mesh, look_layers::Layer::shape, {sculpted(body_sculpt::part(*mesh), measures)});
    }
    auto* player = body.find_first<AnimationPlayer>();
    // The clip is moved to its instant only if it could be started.
    if (player->play(clip)) player->seek(at);
    body.set_transform({turn_y(turn), place});
    return body;
}

SCENE(builds) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Measures most, least, mixed, back;
    most.fill(1);
    least.fill(-1);
    // Neighbouring measures go to opposite limits, and back is the reverse of mixed: index 0 gets
    // -1 and +1, index 1 gets +1 and -1. Together they bring each measure to both ends beside
    // unlike neighbours.
    for (size_t i = 0; i < mixed.size(); ++i) mixed[i] = i % 2 ? 1 : -1, back[i] = -mixed[i];
    const std::pair<const char*, Measures> looks[] = {
        {"most", most}, {"least", least}, {"mixed", mixed}, {"back", back}};
    for (const auto& [name, measures] : looks) {
        std::vector<Node3D*> men = {&man(stage, measures, "Idle", 0.35, {-1.2f, 0, 0}, 0.25),
                                    &man(stage, measures, "Idle", 0.35, {-0.2f, 0, 0}, 1.7),
                                    &man(stage, measures, "Throw", 0.9, {0.9f, 0, 0}, 0.3),
                                    &man(stage, measures, "CatchLow", 0.4, {2, 0, 0}, 0.6)};
        stage.view.size = {1800, 1000};
        stage.look({0.35f, 1.3f, 3.5f}, {0.35f, 0.9f, 0}, 38);
        stage.save(name);
        stage.view.size = {900, 900};
        // Aims at x = -1.2, the place of the first man, so this has to move with him.
        stage.look({-1.1f, 1.7f, 0.8f}, {-1.2f, 1.66f, 0}, 34);
        stage.save(std::string(name) + "_face");
        // The view owns the men and the vector merely points to them. They are freed here, or the
        // next look would stand inside this one.
        for (Node3D* body : men) body->free();
    }
}

// Side by side, and each face.
static std::vector<Node3D*> portraits(Stage& stage, std::initializer_list<const char*> kinds) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    std::vector<Node3D*> men;
    for (const std::string kind : kinds) {
        // Taken before the man is added, so size is his index: four kinds stand at -1.5, -0.5, 0.5
        // and 1.5.
        const float x = float(men.size()) - 0.5f * float(kinds.size() - 1);
        // The empty measures are all zero, midway between the limits; the build comes from the
        // kind applied next.
        men.push_back(&man(stage, {}, "Idle", 0.35, {x, 0, 0}, 0.3));
        character_shape::apply(men.back(), kind);
        stage.view.size = {800, 800};
        for (const auto& [name, from] :
             {std::pair("_face", Vec3(0, 1.7f, 0.8f)), {"_side", {0.7f, 1.7f, 0.1f}}, {"_behind", {-0.5f, 1.72f, -0.6f}}}) {
            stage.look(from + Vec3(x, 0, 0), {x, 1.67f, 0}, 34);
            stage.save(kind + name);
        }
    }
    // Size and camera stay like this after the return, and bodies takes its further pictures with
    // them.
    stage.view.size = {1600, 900};
    stage.look({0, 1.3f, 4}, {0, 0.95f, 0}, 32);
    stage.save("dressed");
    return men;
}

// The three athletes: from near and far, dressed and with one thing after the other off.
SCENE(athletes) {
    const std::vector<Node3D*> men = portraits(stage, {"normal", "five_tool", "power_slugger", "veteran_catcher"});
    stage.look({0.5f, 1.6f, 3}, {0.5f, 1.2f, 0}, 60);  // hair and skin are drawn coarsely there
    stage.save("from_3_m");
    stage.look({0, 1.3f, 4}, {0, 0.95f, 0}, 32);
    for (size_t i = 0; i < men.size(); ++i) men[i]->set_rotation({0, 2.6, 0});
    stage.save("back");
    const WardrobeOptions options[] = {{.cap = true, .jersey_color = 1, .trousers_color = 1},
                                       {.jersey = false, .jersey_color = 2},
                                       {.trousers = false, .glove = false, .jersey_color = 3},
                                       {.shoes = false, .jersey_color = 4, .trousers_color = 2, .trim_color = 1}};
    // Goes by the number of men but also reads options, so the two lists must keep the same
    // length, four now.
    for (size_t i = 0; i < men.size(); ++i) {
        // All four get the same base, so what differs between them comes from the options alone.
        Appearance look{.enabled = true, .base = "power_slugger"};
        look.equipment = options[i];
        men[i]->set_rotation({0, 0.3, 0});
        character_shape::apply(men[i], "custom:power_slugger", look);
    }
    stage.save("options");
}

// Those whom nobody can choose yet, beside the common player: standing, at work, and as opponents.
SCENE(bodies) {
    const std::vector<Node3D*> players = portraits(stage, {"female", "normal", "photo_174_90"});
    // Turns all players and sets them to the same instant of a clip; the camera stays where
    // portraits left it.
    const auto turn = [&](double yaw, const char* clip, double at) {
        for (Node3D* player : players) {
            player->set_rotation({0, float(yaw), 0});
            auto* animation = player->find_first<AnimationPlayer>();
            if (animation->play(clip)) animation->seek(at);
        }
    };
    for (const auto& [name, yaw, clip, at] :
         {std::tuple("side", 1.7, "Idle", 0.35), {"back", 2.8, "Idle", 0.35}, {"stance", 0.4, "FieldStance", 0.4},
          {"throw", 0.3, "Throw", 0.9}, {"low", 0.6, "CatchLow", 0.4}, {"run", 2.2, "Run", 0.2}}) {
        turn(yaw, clip, at);
        stage.save(name);
    }
    // Comes after the other poses, since the players keep this dress; the last turn brings them
    // back to standing.
    for (Node3D* player : players) team_appearance::apply(player, true);
    turn(0.3, "Idle", 0.35);
    stage.save("opponents");
}
