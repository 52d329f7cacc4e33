// A player in the afternoon sun: at work, as a mirrored twin, and close.
#include "gallery/gallery.h"
#include "scripts/players/player_materials.h"

using namespace gallery;

static void add_fielder(Stage& stage, const Transform& place, const char* clip, double time) {
    auto fielder = models::instance("assets/player/fielder.glb");
    if (!fielder) return;
    fielder->set_transform(place);
    Node3D& added = stage.view.add(std::move(fielder));
    player_materials::apply(added);
    if (auto* player = added.find_first<AnimationPlayer>(); player && player->play(clip)) player->seek(time);
}

SCENE(player) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(60, 60), Color::hex("#5d7a3c"), {0, 0, 0});
    add_fielder(stage, Transform(Vec3(-0.75f, 0, 0)), "FieldStance", 0.4);
    // Every front turns round with a mirrored frame: the twin must look as solid.
    add_fielder(stage, {Basis(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)), Vec3(0.75f, 0, 0)}, "FieldStance", 0.4);
    add_fielder(stage, Transform(Vec3(0.2f, 0, -6)), "Throw", 0.9);
    stage.look({0.5f, 1.5f, 4.2f}, {0, 0.85f, 0}, 38);
    stage.save();
    stage.view.size = {640, 640};
    stage.look({-1.6f, 1.45f, 1.5f}, {-0.72f, 1.02f, 0.1f}, 42);
    stage.save("close");
    stage.look({0.6f, 1.5f, -8.6f}, {0.2f, 1.25f, -6}, 40);
    stage.save("against_the_sun");
}
