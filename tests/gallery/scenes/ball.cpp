// The ball near and far, its spot and landing marker, and marks in the clay.
#include "engine/visual/particle_burst.h"
#include "gallery/gallery.h"

using namespace gallery;

// Lays a see-through square on the ground, drawn by the shader of that name. The quad is one unit
// wide, so size is the length of its edge. The mark is returned so that callers can reach its
// material or borrow its mesh.
static MeshInstance& lay(Stage& stage, const char* shader, const Vec3& place, float size) {
    auto material = std::make_shared<ShaderMaterial>(shader);
    material->blend = Blend::alpha;
    Surface quad = shapes::flat_quad(1, 1);
    quad.material = material;
    MeshInstance& mark = stage.view.make<MeshInstance>(shader, Mesh::of(std::move(quad)));
    mark.set_transform({Basis(size), place});
    mark.shadows = ShadowMode::off;
    return mark;
}

static void add_dust(Stage& stage, const Vec3& place) {
    auto grain = std::make_shared<StandardMaterial>();
    grain->albedo = {0.4f, 0.29f, 0.18f, 0.45f};
    // The alpha falls from 0.22 in the middle to 0 at the rim, so the square quad looks like a
    // round puff.
    grain->albedo_texture = Texture::of(radial_gradient(32, {{0, {1, 1, 1, 0.22f}}, {1, {1, 1, 1, 0}}}));
    grain->unshaded = true;
    grain->blend = Blend::alpha;
    grain->billboard = Material::Billboard::full;
    Surface quad = shapes::upright_quad(0.23f, 0.23f);
    quad.material = grain;
    ParticleBurst& dust = stage.view.make<ParticleBurst>("Dust");
    dust.mesh = Mesh::of(std::move(quad));
    dust.gravity = {0, -0.35f, 0};
    dust.spread = 55;
    dust.speed_high = 1.1f;
    dust.scale_low = 0.3f, dust.scale_high = 0.8f;
    dust.set_position(place);
    dust.restart();
    // The burst needs a frame after restart to have particles, and 0.2 s lets them spread. This
    // moves the whole tree on, not just the dust.
    stage.tree.frame(0.2);
}

SCENE(ball) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(60, 60), Color::hex("#a86a42"), {0, 0, 0});
    // A ball has a radius of 0.0366, so the first three rest on the ground, each turned to another
    // side; the fourth hangs in the air farther off.
    for (const auto& [place, turn] : {std::pair(Vec3(-0.08f, 0.0366f, 0), 0.0), std::pair(Vec3(0.02f, 0.0366f, 0), 0.9),
                                      std::pair(Vec3(0.12f, 0.0366f, 0), 2.2), std::pair(Vec3(0.6f, 0.3f, -4), 0.0)}) {
        Surface sphere = shapes::sphere(0.0366f, 24, 12);
        sphere.material = std::make_shared<ShaderMaterial>("baseball");
        stage.view.make<MeshInstance>("Ball", Mesh::of(std::move(sphere)))
            .set_transform({turn_y(turn) * turn_x(turn * 0.7), place});
    }
    // Right below the ball in the air. Shadow, marker and marks lie 0.002 to 0.004 above the
    // ground, so that they do not flicker into it.
    lay(stage, "ball_shadow", {0.6f, 0.003f, -4}, 0.16f);
    // lay() makes a ShaderMaterial, so the cast holds.
    static_cast<ShaderMaterial&>(*lay(stage, "landing_marker", {-1, 0.004f, -4}, 2.6f).mesh->surfaces[0].material)
        .set("pulse", 0.6f);
    MultiMesh& marks = stage.view.make<MultiMesh>("Marks");
    // Only the mesh of this mark is wanted; the mark itself goes 5 units under the ground, out of
    // sight.
    marks.mesh = lay(stage, "field_mark", {0, -5, 0}, 1).mesh;
    // Width and length are scaled apart, so the one square gives marks of 0.12 by 0.3 or 0.25 by
    // 0.72.
    const auto stretched = [](float x, float z, const Vec3& place) {
        return Transform(Basis(Vec3(x, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, z)), place);
    };
    marks.set_instances({{stretched(0.12f, 0.3f, {-0.3f, 0.002f, -0.25f}), Vec4(1.0f), {0, 0, 0, 1}},
                         {stretched(0.12f, 0.3f, {-0.12f, 0.002f, -0.45f}), Vec4(1.0f), {0, 0, 0, 1}},
                         {stretched(0.25f, 0.72f, {0.35f, 0.002f, -0.5f}), Vec4(1.0f), {0, 0.65f, 0, 1}},
                         {stretched(1, 1, {0, 0.1f, -0.1f}), Vec4(1.0f), Vec4(0.0f)}});
    add_dust(stage, {-0.12f, 0.04f, -0.45f});
    stage.look({0.02f, 0.42f, 0.55f}, {0.02f, 0.0f, -0.35f}, 42);
    stage.save();
    // Only the camera moves: no frame passes between the two pictures, so both show the same dust.
    stage.look({0.02f, 1.5f, 1}, {0, 0.0f, -4}, 42);
    stage.save("far");
}
