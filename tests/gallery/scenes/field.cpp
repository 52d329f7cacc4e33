// The playing field with the park's own shaders, as a fielder sees it: grass, clay, blades, chalk, stands, haze.
#include "gallery/gallery.h"
#include "scripts/ballpark/turf_detail.h"

using namespace gallery;

// Pictures a playing field made of one large quad, two banks of stepped stands, turf detail round
// the eye and three posed fielders. surface() makes the materials for quad and stands: it loads
// the named textures, takes those with "detail" in their file name as colours, and lets them
// repeat unless the name has "wear" in it, so renaming a file can change how it is read. The scene
// then moves the camera and switches the finish between saves, and what one picture sets stays for
// the next until it is set back.
static std::shared_ptr<ShaderMaterial> surface(const char* shader,
                                               std::initializer_list<std::pair<const char*, const char*>> textures) {
    auto material = std::make_shared<ShaderMaterial>(shader);
    material->cull = Cull::none;
    for (const auto& [parameter, file] : textures) {
        const bool colors = std::string(file).find("detail") != std::string::npos;
        auto texture = Texture::load(std::string("assets/") + file, colors);
        if (texture) texture->repeat = std::string(file).find("wear") == std::string::npos;
        material->set(parameter, texture);
    }
    return material;
}

SCENE(field) {
    stage.afternoon();
    stage.view.size = {960, 540};
    stage.view.samples = 2;
    Surface ground = shapes::flat_quad(240, 240);
    ground.material = surface("ground", {{"grain_tex", "ground_grain.png"},
                                         {"turf_tex", "surfaces/turf_detail.jpg"},
                                         {"clay_tex", "surfaces/clay_detail.jpg"},
                                         {"wear_tex", "surfaces/field_wear.jpg"},
                                         {"plate_tex", "surfaces/plate_wear.png"}});
    MeshInstance& field = stage.view.make<MeshInstance>("Field", Mesh::of(std::move(ground)));
    field.shadows = ShadowMode::off;
    field.set_position({0, 0, -60});

    const auto concrete = surface("stadium_surface", {{"grain_tex", "ground_grain.png"}});
    concrete->set("tint", Color::hex("#b2b2a7"));
    const auto pad = surface("stadium_surface", {{"grain_tex", "ground_grain.png"}});
    pad->set("tint", Color::hex("#27372f"));
    pad->set("padded", true);
    for (int step = 0; step < 12; ++step) {
        for (const float side : {-1.0f, 1.0f}) {
            // Height and centre grow together so that the rows stand on the ground: row 0 is 0.5 m
            // high with its centre at 0.25, row 11 is 6 m high with its centre at 3. Only the
            // lowest row gets the padded material.
            Surface row = shapes::box({1, 0.5f + float(step) * 0.5f, 70});
            row.material = step ? concrete : pad;
            MeshInstance& stand = stage.view.make<MeshInstance>("Stand", Mesh::of(std::move(row)));
            // A row goes 0.72 m outwards and as much back from the one before, along the diagonal
            // that the turn of about 45 degrees faces. The sign of side mirrors both the place and
            // the turn.
            stand.set_transform({turn_y(side * -0.785), Vec3(side * (26 + float(step) * 0.72f),
                                                             0.25f + float(step) * 0.25f, 8 + float(step) * 0.72f)});
        }
    }
    const Vec3 eye(-18, 1.7f, -32);
    // The turf detail is set on the ground below the eye, so it has to be moved by hand when the
    // camera goes far, as it is before the dive picture.
    stage.view.make<TurfDetail>("Turf").set_position({eye.x, 0, eye.z});
    for (const auto& [place, turn, clip] :
         {std::tuple(Vec3(0, 0.25f, -18.2f), 0.0, "Throw"), std::tuple(Vec3(-13.5f, 0, -29), -0.6, "FieldStance"),
          std::tuple(Vec3(9.5f, 0, -38), -0.3, "FieldStance")}) {
        auto fielder = models::instance("assets/player/fielder.glb");
        // Without the fielder model the scene ends here and saves no picture.
        if (!fielder) return;
        fielder->set_transform({turn_y(turn), place});
        Node3D& added = stage.view.add(std::move(fielder));
        // The clip is stopped at 0.7 s, so the fielders are seen in the middle of their movement.
        if (auto* player = added.find_first<AnimationPlayer>(); player->play(clip)) player->seek(0.7);
    }
    stage.look(eye, {0, 1.6f, 0}, 76).far_plane = 450;
    stage.save();
    // The highest quality's finish.
    Environment& air = *stage.view.find_first<Environment>();
    // Glow and adjustment are on for one picture only; they go off again below, before the feet
    // and dive views.
    air.glow = air.adjust = true;
    air.contrast = 1.05f;
    air.saturation = 0.96f;
    stage.save("glow");
    air.glow = air.adjust = false;
    stage.view.size = {640, 480};
    stage.look({-17, 1.7f, -33}, {-16.3f, 0, -32.1f}, 76);
    stage.save("feet");
    stage.look({-12, 0.28f, -60}, {0, 0.1f, -40}, 76);
    stage.view.find_first<TurfDetail>("Turf")->set_position({-12, 0, -60});
    stage.save("dive");
}
