// The made sky by day and by night, haze over distance, lamps and glow.
#include "gallery/gallery.h"

using namespace gallery;

static void add_posts(Stage& stage) {
    stage.put(shapes::flat_quad(600, 600), Color::hex("#7c8a5c"), {0, 0, 0});
    // Twenty pairs: i % 2 picks the side and i / 2 the row, from z = -2 to -154. At a height of 5,
    // the middle at 2.5 puts their feet on the ground.
    for (int i = 0; i < 40; ++i) {
        stage.put(shapes::cylinder(0.12f, 0.18f, 5, 16), Color::hex("#a3aaa7"),
                  {float(i % 2 ? 3 : -3), 2.5f, -2.0f - float(i / 2) * 8}, 0.5f);
    }
}

SCENE(sky) {
    Environment& air = stage.afternoon();
    air.background = Environment::Background::sky;
    air.sky_material.reset();
    // More than five times the haze of afternoon(), so that it shows over the row of posts.
    air.fog_density = 0.006f;
    add_posts(stage);
    stage.look({0, 1.7f, 6}, {0, 3.2f, -10}, 60).far_plane = 800;
    stage.save();
}

SCENE(night) {
    Environment& air = stage.afternoon();
    air.background = Environment::Background::sky;
    air.sky_material.reset();
    air.sky = {Color::hex("#070d1c"), Color::hex("#1c2c4a"), Color::hex("#0a0d12"), Color::hex("#141c2a"), 0.65f, 0};
    air.ambient_energy = 0.25f;
    air.fog_color = Color::hex("#1c2c4a");
    air.glow = true;
    // The sun from afternoon() is the only light so far, so it is the one found. It keeps its
    // direction and shadows; look for it before the lamps are made.
    Light& moon = *stage.view.find_first<Light>();
    moon.color = Color::hex("#a9c2ff");
    moon.energy = 0.5f;
    add_posts(stage);
    for (const float side : {-1.0f, 1.0f}) {
        Light& lamp = stage.view.make<Light>("Lamp");
        lamp.kind = Light::Kind::point;
        lamp.color = Color::hex("#ffd9a0");
        lamp.energy = 3;
        lamp.range = 10;
        lamp.set_position({side * 2, 2.2f, 0});
        MeshInstance& bulb = stage.put(shapes::sphere(0.15f), Color(1, 1, 1), {side * 2, 2.2f, 0});
        // put() gave this bulb its own StandardMaterial, so the cast holds and the other bulb is
        // not changed.
        auto bright = std::static_pointer_cast<StandardMaterial>(bulb.mesh->surfaces[0].material);
        bright->emission = Color(2.6f, 2.2f, 1.6f);
        bulb.shadows = ShadowMode::off;
    }
    stage.look({0, 1.7f, 6}, {0, 2.2f, -10}, 60);
    stage.save();
}
