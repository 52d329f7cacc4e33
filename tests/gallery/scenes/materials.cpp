// Rough to smooth, matt to metal; glass, added light, fading bodies; pictures that turn to the eye; a ribbon.
#include "gallery/gallery.h"

using namespace gallery;

// Two rows of six balls under the same light: the lower is matt paint, the upper metal, and both
// go from smooth on the left to rough on the right.
SCENE(materials) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(40, 40), Color::hex("#9a958a"), {0, 0, 0});
    for (int row = 0; row < 2; ++row) {
        for (int i = 0; i < 6; ++i) {
            // The last value is the roughness, from 0.05 to 0.05 + 5 * 0.19 = 1.
            MeshInstance& ball =
                stage.put(shapes::sphere(0.4f, 48, 24), row ? Color::hex("#c9ccd0") : Color::hex("#b03a2e"),
                          {float(i) - 2.5f, 0.4f + float(row), -float(row) * 0.6f}, 0.05f + float(i) * 0.19f);
            // The cast is not checked: it relies on put giving the ball a StandardMaterial.
            std::static_pointer_cast<StandardMaterial>(ball.mesh->surfaces[0].material)->metallic = float(row);
        }
    }
    stage.look({0, 1.9f, 5.2f}, {0, 0.75f, 0}, 42);
    stage.save();
}

// The clear things stand at different depths before an opaque box, so that their order and
// blending can be seen in one picture.
SCENE(glass) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(40, 40), Color::hex("#9a958a"), {0, 0, 0});
    stage.put(shapes::box({0.6f, 0.6f, 0.6f}), Color::hex("#3f6fb5"), {0, 0.3f, -1});
    // A pane is seen from both sides and casts no shadow. The last two digits of its colour are
    // the alpha: 55 is 85 of 255, a third.
    const auto pane = [&](const Color& color, const Vec3& place, Blend blend) {
        MeshInstance& glass = stage.put(shapes::upright_quad(1, 1.2f), color, place, 0.1f);
        glass.mesh->surfaces[0].material->blend = blend;
        glass.mesh->surfaces[0].material->cull = Cull::none;
        glass.shadows = ShadowMode::off;
    };
    pane(Color::hex("#cfe7ef55"), {-0.7f, 0.7f, 0.2f}, Blend::alpha);
    pane(Color::hex("#d2453a88"), {-0.3f, 0.7f, 0.6f}, Blend::alpha);
    pane(Color::hex("#ffb84080"), {0.9f, 0.7f, 0.2f}, Blend::additive);
    // Half there: the far side of a body must not show through.
    if (auto fielder = models::instance("assets/player/fielder.glb")) {
        // Without the model the scene is drawn all the same, only without him.
        fielder->set_position({1.9f, 0, -0.6f});
        for (MeshInstance* mesh : fielder->all<MeshInstance>()) mesh->transparency = 0.5f;
        stage.view.add(std::move(fielder));
    }
    auto spot = std::make_shared<StandardMaterial>();
    // The alpha falls to 0 at the rim, so the corners of the square do not show.
    spot->albedo_texture =
        Texture::of(radial_gradient(64, {{0, {1, 1, 1, 1}}, {0.6f, {1, 0.9f, 0.5f, 0.8f}}, {1, {1, 0.6f, 0, 0}}}));
    spot->unshaded = true;
    spot->blend = Blend::alpha;
    spot->billboard = Material::Billboard::full;
    Surface quad = shapes::upright_quad(0.5f, 0.5f);
    quad.material = spot;
    stage.view.make<MeshInstance>("Spot", Mesh::of(std::move(quad))).set_position({-1.7f, 0.6f, 0});
    Surface ribbon;
    // As a strip, the 25 pairs of points below make 48 triangles without any indices.
    ribbon.strip = true;
    for (int i = 0; i <= 24; ++i) {
        const float t = float(i) / 24;
        for (const float side : {-0.04f, 0.04f}) {
            // Side is multiplied by t, so the ribbon widens from a point to 0.08, while its alpha
            // grows from 0 to 1.
            ribbon.positions.emplace_back(-2.2f + t * 1.6f, 1.5f + std::sin(t * 3) * 0.4f + side * t, 0.0f);
            ribbon.colors.emplace_back(1, 1, 1, t);
        }
    }
    auto trail = std::make_shared<StandardMaterial>();
    // The fade lies in the colours of the points, so the material has to take them up.
    trail->unshaded = trail->vertex_color = true;
    trail->blend = Blend::alpha;
    trail->cull = Cull::none;
    ribbon.material = trail;
    stage.view.make<MeshInstance>("Ribbon", Mesh::of(std::move(ribbon)));
    stage.look({0, 1.5f, 4.6f}, {0, 0.85f, 0}, 42);
    stage.save();
}
