// The dugout and the pieces round the field as the player meets them, lit as in the park.
#include "gallery/gallery.h"

using namespace gallery;

// Sets up two small stages from model files and pictures them from several places: a lit dugout
// with its furniture, then a fence with pole, backstop, stands, bases and plates. Both scenes go
// through place(), which loads a piece by its path under assets, turns and moves it, and gives it
// to the stage; a piece that cannot be loaded is left out and the rest still stands. The stretch
// is set after the transform, whose basis holds only the turn. The views follow one another on the
// same stage, so look() has to come before the save() it belongs to.
static void place(Node& world, const std::string& name, const Vec3& at, double turn = 0,
                  const Vec3& stretch = Vec3(1)) {
    auto piece = models::instance("assets/" + name + ".glb");
    if (!piece) return;
    piece->set_transform({turn_y(turn), at});
    piece->set_scale(stretch);
    world.add(std::move(piece));
}

SCENE(dugout) {
    stage.afternoon();
    stage.view.size = {960, 600};
    stage.view.samples = 4;
    stage.put(shapes::flat_quad(80, 80), Color::hex("#8f6a4a"), {0, -0.03f, 0});
    for (const auto& [name, at] :
         {std::pair("Dugout_Shell", Vec3(0)), std::pair("Dugout_Bench", Vec3(-3, 0, -1.95f)),
          std::pair("Dugout_Bench", Vec3(0, 0, -1.95f)), std::pair("Dugout_Bench", Vec3(3, 0, -1.95f)),
          std::pair("Bat_Rack", Vec3(-5.5f, 0, -0.6f)), std::pair("Helmet_Shelf", Vec3(5.3f, 0, -1.95f)),
          std::pair("Water_Cooler", Vec3(5.5f, 0.76f, 0.4f)), std::pair("Dugout_TV", Vec3(0, 1.77f, -2.51f))})
        place(stage.view, std::string("stadium_pack/") + name, at);
    // A weak bluish lamp at the middle of the room, 2.15 m up, adds to the afternoon light; its
    // range of 8 m takes in the furniture, which stands within 6 m of the centre.
    Light& lamp = stage.view.make<Light>("Lamp");
    lamp.kind = Light::Kind::point;
    lamp.set_position({0, 2.15f, 0});
    lamp.range = 8;
    lamp.energy = 0.7f;
    lamp.color = {0.85f, 0.91f, 1.0f};
    stage.look({4.4f, 1.6f, 1.9f}, {0.6f, 1.1f, -2.6f}, 62);
    stage.save("room");
    stage.look({0, 1.59f, -1.15f}, {0.8f, 1.2f, 8}, 62);
    stage.save("seat");
    stage.look({0.5f, 1.0f, -1.05f}, {0.1f, 0.45f, -1.95f}, 62);
    stage.save("bench");
    stage.look({4.3f, 1.5f, -0.7f}, {5.6f, 0.9f, -1.6f}, 70);
    stage.save("shelf");
    stage.look({4.2f, 1.59f, 0.2f}, {5.5f, 0.9f, 0.45f}, 62);
    stage.save("cooler");
    stage.look({-0.35f, 1.6f, -1.25f}, {-0.5f, 1.62f, -2.5f}, 75);
    stage.save("wall");
    stage.look({-4.4f, 1.5f, 0.4f}, {-5.6f, 0.7f, -0.8f}, 62);
    stage.save("rack");
    stage.look({-4, 1.7f, 11}, {0, 1.2f, 0}, 50);
    stage.save("outside");
}

SCENE(boundary) {
    stage.afternoon();
    stage.view.size = {960, 600};
    stage.view.samples = 4;
    stage.put(shapes::flat_quad(200, 200), Color::hex("#4b6b33"), {0, 0, 0});
    for (int i = 0; i < 10; ++i) {
        // Ten panels 4.2 m wide with their centres from -18.9 to 18.9, which makes one fence from
        // -21 to 21.
        const float x = float(i) * 4.2f - 18.9f;
        // The width factor is 4.2 / 1.2 = 3.5 and belongs to the 4.2 m step above: change one
        // without the other and the panels gap or overlap.
        place(stage.view, "stadium_pack/Fence_Padding", {x, 0, -0.09f}, 0, {4.2f / 1.2f, 3.25f / 1.8165f, 1});
        place(stage.view, "stadium_pack/Fence_Frame", {x, 0, -0.18f}, 0, {4.2f / 3.6f, 3.25f / 1.95f, 1});
    }
    // At x = 4.2 the pole stands on the seam between the sixth and the seventh panel.
    place(stage.view, "stadium_pack/Foul_Pole", {4.2f, 0, 0});
    for (int i = 0; i < 5; ++i)
        place(stage.view, "stadium_pack/Backstop_Module", {-16 + float(i) * 3.3f, 1.2f, 6}, 0, {0.55f, 1, 1});
    for (int i = 0; i < 3; ++i) place(stage.view, "stadium_pack/Grandstand_Module", {12 + float(i) * 6, 0, -7});
    stage.look({2, 1.7f, 16}, {1, 4.5f, 0}, 62);
    stage.save("wall");
    stage.look({8, 4.5f, 4}, {15, 2.2f, -8}, 62);
    stage.save("stand");
    stage.look({1.5f, 1.7f, 1.2f}, {-1.2f, 1.3f, 0}, 75);
    stage.save("pad");
    // Bases 1 to 3 lie at x = -0.7, 0 and 0.7 with turns of 0.2, 0.5 and 0.8 rad. They are 30 m in
    // front of the fence, to be looked at on their own.
    for (int i = 0; i < 3; ++i)
        place(stage.view, "zentrofal/Base_" + std::to_string(i + 1), {float(i) * 0.7f - 0.7f, 0.018f, 30},
              0.3 * i + 0.2, {1.2f, 1, 1.2f});
    place(stage.view, "zentrofal/Home_Plate", {-0.4f, 0.035f, 31});
    place(stage.view, "zentrofal/Pitching_Rubber", {0.5f, 0.03f, 30.8f});
    stage.look({-0.15f, 0.5f, 30.75f}, {0, 0, 30.1f}, 60);
    stage.save("bases");
    stage.look({0, 0.7f, 31.5f}, {0, 0, 30.9f}, 60);
    stage.save("plate");
}
