// The shop's gear on the user's own man: in the field, at the plate, on the bases; and what he sees of it.
#include "engine/physics/static_shapes.h"
#include "gallery/gallery.h"
#include "scripts/characters/baked_motion.h"
#include "scripts/characters/player.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/gear_meshes.h"
#include "scripts/players/gear_owner.h"
#include "scripts/players/player_materials.h"
#include "scripts/profile/shop_catalog.h"

using namespace gallery;

namespace {

struct Wearer : Node3D, GearOwner {
    Play play = Play::batting;
    Play gear_play() const override { return play; }
};

const GearLoadout EVERYTHING = {{"arm_sleeve", "sleeve_black"},        {"batting_gloves", "batting_gloves_burgundy"},
                                {"sliding_mitt", "sliding_mitt_navy"}, {"wristwear", "wrist_short"},
                                {"elbow_guard", "elbow_compact"},      {"eyewear", "sunglasses_wrap"},
                                {"necklace", "necklace_steel"},        {"cleats", "cleats_mid"},
                                {"leg_guard", "leg_guard_navy"}};

Node3D& man(Node& under, const Vec3& place, double yaw, const char* clip, double time,
            const char* file = "assets/player/fielder.glb") {
    const bool arms = std::string_view(file).find("fp_arms") != std::string_view::npos;
    Node3D& body = under.add(models::instance(file));
    body.set_transform({turn_y(yaw), place});
    player_materials::apply(body, arms);
    if (auto* player = body.find_first<AnimationPlayer>(); player && player->play(clip)) player->seek(time);
    for (MeshInstance* mesh : body.all<MeshInstance>()) {
        if (mesh->name == "FungoBat" || mesh->name == "Hand_Left") mesh->visible = false;
    }
    return body;
}

}  // namespace

SCENE(worn_gear) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    shop_catalog::activate_gear(EVERYTHING, {});
    const auto bare_left = [](Node3D& body) {
        body.find_first<MeshInstance>("Glove_Left")->visible = false;
        body.find_first<MeshInstance>("Hand_Left")->visible = true;
    };
    Node3D& field = man(stage.view, {-1.6f, 0, 0}, 0.4, "Idle", 0.4);
    character_shape::apply(&field, "custom:normal");
    Wearer& batter = stage.view.make<Wearer>("Batter");
    Node3D& hitter = man(batter, {0, 0, 0}, 0.4, "Idle", 0.4);
    bare_left(hitter);
    character_shape::apply(&hitter, "custom:normal");
    Wearer& runner = stage.view.make<Wearer>("Runner");
    runner.play = GearOwner::Play::running;
    Node3D& running = man(runner, {1.6f, 0, 0}, 0.4, "Jog", 0.25);
    bare_left(running);
    character_shape::apply(&running, "custom:normal");
    const auto look = [&](const std::string& name, const Vec3& from, const Vec3& at, float fov,
                          IVec2 size = {1600, 900}) {
        stage.view.size = size;
        stage.look(from, at, fov);
        stage.save(name);
    };
    look("all", {0, 1.3f, 5.2f}, {0, 0.92f, 0}, 28);
    look("back", {0, 1.3f, -5.2f}, {0, 0.92f, 0}, 28);
    const float x[] = {-1.6f, 0, 1.6f};
    const char* who[] = {"field", "batter", "runner"};
    for (int i = 0; i < 3; ++i) {
        look(std::string(who[i]) + "_face", {x[i] + 0.3f, 1.6f, 1.3f}, {x[i], 1.56f, 0}, 18, {700, 700});
        look(std::string(who[i]) + "_feet", {x[i] + 0.9f, 0.6f, 1.4f}, {x[i] + 0.12f, 0.27f, 0}, 26, {700, 700});
        for (const char* side : {"L", "R"}) {
            const Node3D& body = i == 0 ? field : i == 1 ? hitter : running;
            const auto* rig = body.find_first<Skeleton>();
            const Vec3 hand = rig->world_pose(rig->find_bone(std::string("Hand.") + side)).origin;
            look(std::string(who[i]) + "_hand" + side, hand + Vec3(side[0] == 'L' ? 0.5f : -0.5f, 0.25f, 0.75f),
                 hand + Vec3(0, 0.03f, 0), 30, {700, 700});
        }
    }
    // At the plate, as he waits and as he swings.
    BatterMotion motion(*hitter.find_first<Skeleton>());
    for (const auto& [name, time] : {std::pair("BatterIdle", 0.3), {"BatterSwing", 0.45}}) {
        motion.apply(name, time);
        look(std::string("at_bat_") + name, {-0.6f, 1.35f, 3.2f}, {0, 0.95f, 0}, 34, {900, 900});
        look(std::string("at_bat_near_") + name, {0.5f, 1.45f, 1.7f}, {0, 1.2f, 0.1f}, 34, {900, 900});
    }
    Node3D& arms = man(stage.view, {40, 0, 0}, PI, "Ready", 0, "assets/player/fp_arms.glb");
    character_shape::apply(&arms, "custom:normal");
    look("arms", {40, 1.62f, -0.02f}, {40, 1.2f, -0.5f}, 60);
    stage.view.add(gear_meshes::preview_gloves("#71313b")).set_position({60, 1, 0});
    look("preview", {60.1f, 1.15f, 0.8f}, {60, 1, 0}, 30, {700, 700});
    shop_catalog::activate_gear(shop_catalog::default_gear(), {});
}

// What the fielder sees of his own gear.
SCENE(worn_gear_eye) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {960, 540};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    stage.view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
    shop_catalog::activate_gear(EVERYTHING, {});
    Player& player = stage.view.make<Player>("Walker");
    player.finish_loading();
    character_shape::apply(player.avatar, "custom:normal");
    player.set_view({0, 0, 0}, {0, 1.7f, -10});
    for (const auto& [name, pitch] : {std::pair("level", 0.0), {"low", -0.5}, {"feet", -1.25}}) {
        player.pitch = pitch;
        for (int i = 0; i < 60; ++i) stage.tree.frame(1 / 60.0);
        stage.save(name);
    }
    shop_catalog::activate_gear(shop_catalog::default_gear(), {});
}
