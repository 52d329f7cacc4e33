// Materials, light, sky and the playing field.

#include <algorithm>

#include "engine/os/arrival.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_finish.h"
#include "scripts/ballpark/stadium_foliage.h"
#include "scripts/ballpark/turf_detail.h"
#include "scripts/ballpark/urban_stadium.h"
#include "scripts/ballpark/venue_architecture.h"

using namespace engine;

// Comes before the other steps: materials, lighting, ground and stands all branch on the id or
// read the definition stored here.
void Ballpark::_select_park(const std::string& id) {
    stadium_id = id;
    ball_physics::configure_stadium(id);
    stadium_definition = stadium_definitions::get_park(id);
    stadium_definitions::foul_outline();  // worked out now, for all who build along it
}

// The order counts. The common table comes first, because the foliage step needs its "tree" entry;
// the parks then add their own, and the finish goes last so that it is handed the complete table.
void Ballpark::_materials() {
    using stadium_finish::material;
    materials = {
        {"concrete", material(Color::hex("#b2b2a7"))},
        {"concrete_dark", material(Color::hex("#77776f"))},
        {"pad", material(Color::hex("#27372f"))},
        {"roof", material(Color::hex("#bdbbad"))},
        {"steel", material(Color::hex("#a3aaa7"), 0.58, 0.35)},
        {"darksteel", material(Color::hex("#272b30"), 0.65, 0.3)},
        {"navy", material(Color::hex("#112a46"), 0.79)},
        {"shadow", material(Color::hex("#243137"))},
        {"screen", material(Color::hex("#141619"))},
        {"yellow", material(Color::hex("#d8ad2e"), 0.72)},
        {"tree", material(Color::hex("#53684b"))},
        {"distant", material(Color::hex("#809096"))},
        {"people", material({1, 1, 1}, 0.98)},
        {"chalk", stadium_finish::grained("chalk")},
        {"wood", stadium_finish::grained("bench_wood")},
    };
    // The cast is unchecked: "tree" must stay in the table above and must stay a StandardMaterial.
    stadium_foliage::leaves(*this, std::static_pointer_cast<StandardMaterial>(materials.at("tree")));
    venue_architecture::add_materials(materials, stadium_id);
    if (stadium_id == "urban_night") urban_stadium::add_materials(materials);
    stadium_finish::apply(materials, stadium_id);
}

void Ballpark::_begin_architecture() {
    // The builder gets the address of the table, not a table of its own, so the materials must be
    // filled in first and must stay where they are while it is in use.
    build = std::make_unique<MeshBuilder>(&materials);
    build->sector_keys = {"concrete", "steel", "darksteel", "city_building", "city_glass", "city_window", "tree"};
    build->sectors = 10;
    build->sector_origin = {0, 0, -58};  // behind second base: wedges out of the view are left out whole
}

// Sets up a clear afternoon first, then lets the dome and the night park change what differs.
// Those branches rely on the environment and the sun being there already, so they must stay at the
// end.
void Ballpark::_lighting() {
    env = &make<Environment>("Environment");
    env->background = Environment::Background::sky;
    env->sky = {Color::hex("#4b89b7"), Color::hex("#cadce2"), Color::hex("#646f62"), Color::hex("#b5c9cb"), 0.65f, 5};
    // The plain sky set above remains in use when the panorama is not among the resources, and in
    // the night park.
    if (stadium_id != "urban_night" && files::resource_exists("assets/afternoon_panorama.jpg")) {
        env->background = Environment::Background::panorama;
        env->sky_material = std::make_shared<ShaderMaterial>("afternoon_sky");
        env->sky_material->set("panorama", Texture::load("assets/afternoon_panorama.jpg"));
    }
    env->ambient_color = Color::hex("#bac9d5");
    env->ambient_sky_share = 0.35f;
    env->ambient_energy = 0.66f;
    env->ground_color = Color::hex("#6f705c");  // lawn, clay and concrete together
    env->tone = ToneCurve::photographic;
    env->exposure = 1;
    env->white = 12;
    env->fog = true;
    env->fog_color = Color::hex("#c3d3dc");
    env->fog_density = 0.0011f;
    env->fog_sky_share = 0.55f;

    sun = &make<Light>("Sun");
    sun->set_rotation({float(-49 * PI / 180), float(-32 * PI / 180), 0});
    sun->color = Color::hex("#fff1da");
    sun->energy = 1.82f;
    sun->shadows = true;

    if (stadium_id == "dome") {
        // This replaces the panorama chosen above, since the dome passes that test too. Fog and
        // the sky's share of the ambient light go with it.
        env->background = Environment::Background::color;
        env->background_color = Color::hex("#252d37");
        env->ambient_color = Color::hex("#d4dfe7");
        env->ambient_energy = 0.6f;
        env->ambient_sky_share = 0;
        env->fog = false;
        sun->set_rotation({float(-79 * PI / 180), float(-12 * PI / 180), 0});
        sun->color = Color::hex("#eff5ff");
        sun->energy = 1.5f;
        env->floodlight = {2.5f, 14, 0.2f};
    }
    if (stadium_id == "urban_night") urban_stadium::light_night(*this);
}

namespace {

// What of the polygon lies on the inner side of an axis-aligned line.
std::vector<Vec2> cut(const std::vector<Vec2>& polygon, int axis, float at, float side) {
    // Clips against one line: a side of 1 keeps coordinates from the line upwards, -1 those up to
    // it. Corners on the line count as inside. An empty polygon gives an empty result, so cuts can
    // be chained without a check.
    std::vector<Vec2> kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vec2 a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        const float da = (a[axis] - at) * side, db = (b[axis] - at) * side;
        if (da >= 0) kept.push_back(a);
        // The edge crosses the line, so the crossing point is added. From 3 to 5 with the line at
        // 4, da is -1 and db is 1, which gives a share of 0.5. One distance is negative and the
        // other is not, so the divisor cannot be zero.
        if ((da >= 0) != (db >= 0)) kept.push_back(a + (b - a) * (da / (da - db)));
    }
    return kept;
}

}  // namespace

void Ballpark::_ground() {
    field_material = std::make_shared<ShaderMaterial>("ground");
    field_material->cull = Cull::none;
    field_material->set("grain_tex", Texture::load("assets/ground_grain.png", false));
    // The lambda holds its own shared pointer, so the material lives on until the textures are
    // set, however late that is.
    arrival::then(*this, [ground = field_material] {
        ground->set("turf_tex", Texture::load("assets/surfaces/turf_detail.jpg"));
        ground->set("clay_tex", Texture::load("assets/surfaces/clay_detail.jpg"));
        ground->set("wear_tex", stadium_finish::clamped("assets/surfaces/field_wear.jpg"));
        ground->set("plate_tex", stadium_finish::clamped("assets/surfaces/plate_wear.png"));
    });
    const auto factor = [](const Color& c) { return Vec3(c.r, c.g, c.b); };
    field_material->set("park_grass_tint", factor(stadium_definition.grass_tint));
    field_material->set("park_soil_tint", factor(stadium_definition.soil_tint));
    field_material->set("artificial_turf", stadium_id == "dome");

    // One flat mesh that ends under the wall's pads, cut into squares of 4 m.
    constexpr float CELL = 4;
    constexpr double UNDER_PADS = 0.1;
    std::vector<Vec2> outline;
    Vec2 low(1e9f), high(-1e9f);
    // Steps of 2 degrees run from -45 to 313. The next would be 315, the same place as -45, so it
    // is left out: the clipping joins the last corner to the first by itself.
    for (int i = 0; i < 180; ++i) {
        const Vec3 p = at_edge(2 * i - 45, UNDER_PADS);
        outline.emplace_back(p.x, p.z);
        low = glm::min(low, outline.back());
        high = glm::max(high, outline.back());
    }
    const MaterialTable ground{{"ground", field_material}};
    MeshBuilder field(&ground);
    // Rounding outwards makes the squares cover the whole outline. A lowest x of -50.3, for
    // example, starts at index -13, which is -52 m.
    for (int i = int(std::floor(low.x / CELL)); i < int(std::ceil(high.x / CELL)); ++i) {
        // The strip is cut out once for each column, so the inner loop clips a few corners instead
        // of all 180.
        const std::vector<Vec2> column = cut(cut(outline, 0, float(i) * CELL, 1), 0, float(i + 1) * CELL, -1);
        for (int k = int(std::floor(low.y / CELL)); k < int(std::ceil(high.y / CELL)); ++k) {
            // The wall line is convex, so every piece is a fan.
            const std::vector<Vec2> piece = cut(cut(column, 1, float(k) * CELL, 1), 1, float(k + 1) * CELL, -1);
            // A piece with fewer than three corners lies outside the outline and yields no
            // triangle; one with five corners yields three.
            for (size_t n = 2; n < piece.size(); ++n) {
                const auto at = [&](size_t corner) { return Vec3(piece[corner].x, 0, piece[corner].y); };
                Vec3 a = at(0), b = at(n - 1), c = at(n);
                // Gives all triangles the same winding, facing up. With a at the origin, b at x =
                // 1 and c at z = 1 the cross product points down, so b and c change places.
                if (glm::cross(b - a, c - a).y < 0) std::swap(b, c);
                field.triangle("ground", a, b, c, {0, 1, 0});
            }
        }
    }
    field.commit_to(*this, "PlayingField");
    // The name is the label of the commit plus the material key, so it has to follow a change of
    // either.
    if (auto* mesh = dynamic_cast<MeshInstance*>(find_child("PlayingField_ground"))) mesh->shadows = ShadowMode::off;

    make<TurfDetail>("NearTurf").set_tint(factor(stadium_definition.grass_tint));
    add_box_collision({0, -0.52f, -50}, {400, 1, 400});
    const bool narrow = stadium_id == "community";
    // Both rings begin at the same offset at which the lawn ends, so no gap opens under the pads.
    // Together they go once round the park, deeper behind the infield.
    add_ring("concrete", 45, 315, UNDER_PADS, narrow ? 10 : 42, 0.01, 0.01);
    add_ring("concrete", -45, 45, UNDER_PADS, narrow ? 5 : 16, 0.01, 0.01);
}
