/*
 * Turns the park into a night scene: adds material keys for the city, replaces the light of the
 * environment and the sun, and writes towers, floodlights and a ring of lit beams into the park's
 * mesh. The geometry names materials by key, and the city's own keys come from add_materials. The
 * towers draw from a generator with a fixed seed, apart from the park's.
 */
#include "scripts/ballpark/urban_stadium.h"

#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_finish.h"
#include "scripts/ballpark/venue_architecture.h"

using namespace engine;

namespace urban_stadium {

void add_materials(MaterialTable& materials) {
    const struct {
        const char *key, *color;
        bool unlit;
    } added[] = {{"city_building", "#263140", false},
                 {"city_glass", "#304458", false},
                 {"city_window", "#c2aa80", true},
                 {"city_concourse", "#9d8263", true}};
    for (const auto& [key, color, unlit] : added)
        materials[key] = venue_architecture::material(Color::hex(color), unlit);
    materials["city_light"] = venue_architecture::lamp(Color::hex("#e1edfa"));
    stadium_finish::retint(materials, {{"pad", "#233544"}, {"navy", "#263d50"}, {"roof", "#333f4a"}});
}

void light_night(Ballpark& root) {
    Environment& env = *root.env;
    // The curve is read from the old sky before the assignment, so the day's value carries over.
    env.sky = {Color::hex("#081329"), Color::hex("#31445c"), Color::hex("#111a22"),
               Color::hex("#283848"), env.sky.curve,         0};
    env.ambient_color = Color::hex("#bdcddd");
    env.ambient_energy = 0.63f;
    env.ambient_sky_share = 0;
    env.fog_color = Color::hex("#182d44");
    env.fog_density = 0.0015f;
    env.fog_sky_share = 0;
    env.floodlight = {2.5f, 6.5f, 0.21f};

    const auto turned = [](double pitch, double yaw) { return Vec3(pitch * PI / 180, yaw * PI / 180, 0); };
    root.sun->set_rotation(turned(-63, -32));
    root.sun->color = Color::hex("#f1f5ff");
    root.sun->energy = 1.7f;
    auto& fill = root.make<Light>("NightFieldFill");
    fill.set_rotation(turned(-45, 145));
    fill.color = Color::hex("#d5e6ff");
    fill.energy = 0.34f;
}

namespace {

// Sets one building 85 to 150 m beyond the park's edge. The draws come in a fixed order from a
// generator that all towers share: one more or one fewer changes this tower and those after it.
void tower(Ballpark& root, Random& random, double angle) {
    MeshBuilder& build = *root.build;
    const Vec3 foot = root.at_edge(angle, 85 + random.range(0, 65));
    const double height = random.range(26, 82), width = random.range(11, 22), yaw = root.yaw_at(angle);
    const float w = float(width), h = float(height), depth = 0.7f * w;
    const Basis turn = turn_y(yaw);
    build.box("city_building", foot + Vec3(0, h / 2, 0), {w, h, depth}, yaw, {float(random.range(0.8, 1.15)), 1, 1});
    build.box("city_glass", foot + Vec3(0, h + 0.3f, 0), {0.88f * w, 0.6f, 0.88f * depth}, yaw);
    // The lowest and topmost rows stay dark. A tower 26 m high and 11 m wide counts 7 storeys and
    // 4 columns, which gives rows 2 to 5 and columns 1 to 3.
    for (int floor = 2; floor <= int(height / 3.4) - 2; ++floor) {
        for (int column = 1; column <= int(width / 2.4) - 1; ++column) {
            if (random.uniform() > 0.48) continue;
            const float warm = float(random.range(0.88, 1)), blue = float(random.range(0.75, 1));
            // With a depth of 0.06, an offset of 0.03 sets the window's back flush on the wall
            // instead of inside it.
            const Vec3 window(-w / 2 + 2.4f * float(column), 3.4f * float(floor), -depth / 2 - 0.03f);
            build.box("city_window", foot + turn * window, {1.35f, 1.45f, 0.06f}, yaw, {1, warm, blue});
        }
    }
}

void light_tower(Ballpark& root, double angle) {
    MeshBuilder& build = *root.build;
    // Masts within 46 degrees of centre field stand closer, at 23 m. The one at 260 wraps to -100
    // and so stands at 44 m.
    const Vec3 foot = root.at_edge(angle, std::abs(wrap_degrees(angle)) < 46 ? 23 : 44), top = foot + Vec3(0, 36, 0);
    const double yaw = root.yaw_at(angle);
    build.beam("steel", foot, top, 0.35, 8);
    build.box("darksteel", top, {9, 3.1f, 0.3f}, yaw);
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 9; ++column) {
            // Lamps run from -4 to 4 across and from 35 to 37 m up, which centres them on the 9 m
            // board at 36 m; their z keeps them just in front of its face.
            build.box("city_light", foot + turn_y(yaw) * Vec3(-4.0f + float(column), 35.0f + float(row), -0.2f),
                      {0.64f, 0.55f, 0.08f}, yaw);
        }
    }
}

}  // namespace

void build_city(Ballpark& root) {
    constexpr int TOWERS = 30;
    Random random(29004);  // its own: the same city at every start
    for (int i = 0; i < TOWERS; ++i) tower(root, random, -112 + 224.0 * i / (TOWERS - 1));
    for (const double angle : {-38.0, 38.0, 100.0, 260.0}) light_tower(root, angle);
    for (int i = 0; i < 24; ++i) {
        // Beams start every 10.8 degrees but span 7.6, so gaps stay between them. The last ends
        // near 307, which leaves the side of centre field free.
        const double a = 50 + 260.0 * i / 24;
        root.build->beam("city_concourse", root.at_edge(a, 21.5, 8.7), root.at_edge(a + 7.6, 21.5, 8.7), 0.075, 4);
    }
    root.build->box("darksteel", {0, 5.4f, -129}, {24, 7, 1});
}

}  // namespace urban_stadium
