// Pictures within pictures: a screen that shows the same world from elsewhere, and a portrait with a world of its own,
// clear round the figure, laid over both.
#include "gallery/gallery.h"

using namespace gallery;

// Builds a small view under the tree's root, outside stage.view, with its own air, lights, figure
// and camera. The tree owns it; the caller gets a reference that holds as long as the node stays
// there.
static View& add_portrait(Stage& stage) {
    View& portrait = stage.tree.root().make<View>("Portrait");
    portrait.own_world = portrait.transparent = portrait.smooth_edges = true;
    portrait.size = {224, 224};
    Environment& air = portrait.make<Environment>("Air");
    // Alpha 0 in the background goes with transparent above: round the figure nothing is painted,
    // so what lies beneath the portrait shows through.
    air.background_color = {0, 0, 0, 0};
    air.ambient_color = Color::hex("#ede5d6");
    air.ambient_energy = 0.65f;
    air.tone = ToneCurve::filmic;
    // Pitch and yaw in degrees. The yaws lie 175 degrees apart, so the weaker white light reaches
    // the side that the strong warm one leaves dark.
    for (const auto& [pitch, yaw, color, energy] :
         {std::tuple(-35.0f, -25.0f, "#fff0d7", 1.8f), std::tuple(-15.0f, 150.0f, "#ffffff", 0.65f)}) {
        Light& light = portrait.make<Light>("Light");
        light.set_rotation({glm::radians(pitch), glm::radians(yaw), 0});
        light.color = Color::hex(color);
        light.energy = energy;
    }
    if (auto fielder = models::instance("assets/player/fielder.glb")) portrait.add(std::move(fielder));
    Camera& camera = portrait.make<Camera>("Camera");
    camera.orthographic = true;
    camera.height = 0.38f;
    camera.near_plane = 0.03f;
    camera.set_position({0.04f, 1.7f, 3.2f});
    camera.look_at({0, 1.7f, 0});
    camera.make_current();
    return portrait;
}

SCENE(views) {
    stage.afternoon();
    stage.put(shapes::flat_quad(40, 40), Color::hex("#5d7a3c"), {0, 0, 0});
    if (auto fielder = models::instance("assets/player/fielder.glb")) {
        fielder->set_position({-1, 0, 0});
        stage.view.add(std::move(fielder));
    }
    View& other = stage.view.make<View>("Other");  // sees the stage's world
    other.size = {320, 180};
    Camera& camera = other.make<Camera>("Camera");
    camera.set_position({-3, 1.2f, 1.6f});
    camera.look_at({-1, 1.1f, 0});
    camera.fov = 50;
    // Leaves out layers::screens, the layer of the mesh that shows this view's texture. Otherwise
    // the screen could appear in its own picture.
    camera.sees = layers::world;
    camera.make_current();
    other.draw_canvas = [](View&, CanvasList& canvas) {
        const Color bar(0.05f, 0.1f, 0.2f, 0.8f);
        canvas.vertices = {
            {{12, 12}, {0, 0}, bar}, {{308, 12}, {0, 0}, bar}, {{308, 40}, {0, 0}, bar}, {{12, 40}, {0, 0}, bar}};
        canvas.indices = {0, 1, 2, 0, 2, 3};
        canvas.batches.push_back({CanvasBatch::Kind::picture, nullptr, {}, 0, 6});
    };
    // 1.92 by 1.08 has the same 16:9 shape as the 320 x 180 view, so the picture is not stretched.
    Surface screen = shapes::upright_quad(1.92f, 1.08f);
    auto picture = std::make_shared<StandardMaterial>();
    picture->unshaded = true;
    picture->albedo_texture = other.texture();
    screen.material = picture;
    MeshInstance& shown = stage.view.make<MeshInstance>("Screen", Mesh::of(std::move(screen)));
    shown.set_position({0.9f, 1.2f, -0.4f});
    shown.layers = layers::screens;
    // The stage's own camera gets the screens layer on top of what it sees already, so that the
    // screen shows here and not in the other view.
    stage.look({0, 1.5f, 4.2f}, {0, 1, 0}, 42).sees |= layers::screens;

    View& portrait = add_portrait(stage);
    stage.save("portrait", &portrait);
    stage.save("screen", &other);
    // Runs when the view is drawn, so the portrait must still be alive at the save below. The
    // square from 10 to 234 is 224 wide, the portrait's own size.
    stage.view.draw_canvas = [&portrait](View&, CanvasList& canvas) {
        const Color white(1, 1, 1);
        canvas.vertices = {{{10, 250}, {0, 0}, white},
                           {{234, 250}, {1, 0}, white},
                           {{234, 474}, {1, 1}, white},
                           {{10, 474}, {0, 1}, white}};
        canvas.indices = {0, 1, 2, 0, 2, 3};
        canvas.batches.push_back({CanvasBatch::Kind::picture, portrait.texture(), {}, 0, 6});
    };
    stage.save();
}
