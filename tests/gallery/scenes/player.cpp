// A player in the afternoon sun: at work, as a mirrored twin, and close.
#include "gallery/gallery.h"

using namespace gallery;

static Node3D* add_fielder(Stage& stage, const Transform& place, const char* clip, double time) {
    auto fielder = models::instance("assets/player/fielder.glb");
    if (!fielder) return nullptr;
    fielder->set_transform(place);
    Node3D& added = stage.view.add(std::move(fielder));
    if (auto* player = added.find_first<AnimationPlayer>(); player && player->play(clip)) player->seek(time);
    for (const char* hidden : {"FungoBat", "Hand_Left"}) {
        if (auto* mesh = added.find_first<MeshInstance>(hidden)) mesh->visible = false;
    }
    return &added;
}

// The file's plain materials in the game's own shaders, as the player materials set them.
static void dress(Node3D& fielder, const Color& jersey) {
    const auto grain = Texture::load("assets/ground_grain.png", false),
               weave = Texture::load("assets/surfaces/cloth_weave_normal.png", false);
    for (MeshInstance* instance : fielder.all<MeshInstance>()) {
        const auto standard = std::dynamic_pointer_cast<StandardMaterial>(instance->active_material(0));
        if (!standard) continue;
        const std::string& name = standard->name;
        std::shared_ptr<ShaderMaterial> made;
        if (name == "Skin_warm") {
            made = std::make_shared<ShaderMaterial>("skin");
        } else if (name == "Uniform_cloth" || name == "Uniform_ivory") {
            made = std::make_shared<ShaderMaterial>("garment");
            made->set("fold_normal", standard->normal_texture);
            made->set("weave_normal", weave);
            made->set("tint", jersey);
        } else if (name == "Undershirt_navy") {
            made = std::make_shared<ShaderMaterial>("player_surface");
            made->set("tint", standard->albedo);
        } else if (name == "Hair_dark") {
            made = std::make_shared<ShaderMaterial>("hair");
        } else {
            continue;
        }
        made->cull = made->shader == "garment" ? Cull::none : standard->cull;  // one looks into sleeves
        made->set("albedo_tex", standard->albedo_texture);
        made->set("grain_tex", grain);
        instance->override_material = made;
    }
}

SCENE(player) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(60, 60), Color::hex("#5d7a3c"), {0, 0, 0});
    if (Node3D* dressed = add_fielder(stage, Transform(Vec3(-0.75f, 0, 0)), "FieldStance", 0.4))
        dress(*dressed, Color::hex("#f2efe6"));
    // Every front turns round with a mirrored frame: the twin must look as solid.
    add_fielder(stage, {Basis(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)), Vec3(0.75f, 0, 0)}, "FieldStance", 0.4);
    if (Node3D* thrower = add_fielder(stage, Transform(Vec3(0.2f, 0, -6)), "Throw", 0.9))
        dress(*thrower, Color::hex("#aeb4bb"));
    stage.look({0.5f, 1.5f, 4.2f}, {0, 0.85f, 0}, 38);
    stage.save();
    stage.view.size = {640, 640};
    stage.look({-1.6f, 1.45f, 1.5f}, {-0.72f, 1.02f, 0.1f}, 42);
    stage.save("close");
    stage.look({0.6f, 1.5f, -8.6f}, {0.2f, 1.25f, -6}, 40);
    stage.save("against_the_sun");
}
