/*
 * Builds the surroundings of two parks, the riverside green and the dome's hall, and the materials
 * that both use. Geometry goes into the park's mesh under material keys, which add_materials has
 * to supply. The green draws its trees and houses from the park's own generator, so their order of
 * building matters. The dome takes its ceiling, ribs and rigs from roof_point, which keeps them on
 * one surface.
 */
#include "scripts/ballpark/venue_architecture.h"

#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_finish.h"
#include "scripts/ballpark/stadium_foliage.h"

using namespace engine;

namespace venue_architecture {

std::shared_ptr<StandardMaterial> material(const Color& color, bool unlit) {
    auto made = stadium_finish::material(color, 0.88);
    made->unshaded = unlit;
    return made;
}

// Unshaded, so that the raised colour does not depend on the lights of the scene.
std::shared_ptr<StandardMaterial> lamp(const Color& color) { return material(color * Color(1.7f, 1.7f, 1.7f), true); }

// Every park gets all the keys; the id just selects the changes on top. An id other than these two
// leaves the shared colours as they are.
void add_materials(MaterialTable& materials, const std::string& park_id) {
    const struct {
        const char *key, *color;
        bool unlit;
    } added[] = {{"park_ground", "#586247", false},   {"park_river", "#607d86", false},
                 {"park_building", "#c1b9a7", false}, {"dome_shell", "#38434e", false},
                 {"dome_ceiling", "#9da9af", false},  {"dome_panel", "#737f88", false},
                 {"dome_light", "#e3edf2", true},     {"dome_ribbon", "#284354", true}};
    for (const auto& [key, color, unlit] : added) materials[key] = material(Color::hex(color), unlit);
    if (park_id == "community") {
        stadium_finish::retint(materials, {{"pad", "#354941"}, {"navy", "#40534c"}});
    } else if (park_id == "dome") {
        // Has to follow the loop above, which would else put the plain colour back. In other parks
        // dome_light stays unlit but is not raised.
        materials["dome_light"] = lamp(Color::hex("#e3edf2"));
        stadium_finish::retint(materials, {{"pad", "#253c4b"}, {"navy", "#324957"}, {"roof", "#828e96"}});
    }
}

// --- riverside

namespace {

void lamp_post(Ballpark& root, double angle) {
    MeshBuilder& build = *root.build;
    // The post stands 12 m beyond the edge and is 18 m high. Its four lamps sit at -1.25, -0.42,
    // 0.41 and 1.24 m, evenly over a board 3.5 m wide.
    const Vec3 foot = root.at_edge(angle, 12), top = foot + Vec3(0, 18, 0);
    const double yaw = root.yaw_at(angle);
    build.beam("steel", foot, top, 0.16, 8);
    build.box("darksteel", top, {3.5f, 1.25f, 0.2f}, yaw);
    for (int i = 0; i < 4; ++i)
        build.box("dome_light", foot + turn_y(yaw) * Vec3(-1.25f + 0.83f * float(i), 18, -0.15f), {0.57f, 0.68f, 0.08f},
                  yaw);
}

// Old trees stand in groups with young ones round them, as a river's bank has them.
void park_trees(Ballpark& root) {
    constexpr int GROUPS = 15, OF_A_GROUP = 4;
    for (int group = 0; group < GROUPS; ++group) {
        // Group middles lie 16 degrees apart and shift by up to 4 either way, so neighbours may
        // come near each other but do not change places.
        const double middle = -112 + 224.0 * group / (GROUPS - 1) + root.rng.range(-4, 4);
        const double away = root.rng.range(19, 30), old = root.rng.range(8, 13);
        for (int i = 0; i < OF_A_GROUP; ++i) {
            // i - 1 puts one tree before the middle, one on it and two after: with a middle of 20
            // and draws of 2 they stand at 18, 20, 22 and 24. Each is 0.45 to 1 times as high as
            // the group's old size.
            const double angle = middle + root.rng.range(1.5, 3.2) * (i - 1), height = old * root.rng.range(0.45, 1);
            const Vec3 foot = root.at_edge(angle, away + root.rng.range(-4, 6));
            const float wide = float(root.rng.range(0.75, 1.1)), light = float(root.rng.range(0.85, 1.08));
            // Skipped after all the draws for this tree, so that the width of the gap can change
            // without moving the other trees or the houses, which draw from the same generator
            // later.
            if (std::abs(angle) < 8) continue;  // centre field stays open towards the river
            // The trunk ends at 0.6 of the height, just inside the crown's main bough, whose
            // middle is at 0.58.
            root.build->beam("wood", foot, foot + Vec3(0, float(0.6 * height), 0), 0.14, 5);
            stadium_foliage::crown(*root.build, foot, height, wide, {light, 1, 0.94f});
        }
    }
}

void distant_houses(Ballpark& root) {
    MeshBuilder& build = *root.build;
    for (int i = 0; i < 12; ++i) {
        const Vec3 foot(-132.0f + 24.0f * float(i), 0, float(-210 - root.rng.range(0, 14)));
        const float height = float(root.rng.range(7, 16));
        build.box("park_building", foot + Vec3(0, height / 2, 0), {14, height, 10});
        build.box("roof", foot + Vec3(0, height + 0.12f, 0), {15, 0.24f, 11});
        // The rows of windows stop below the roof: a house 7 m high gets one, at 3 m; one of 16 m
        // gets four, up to 12 m. They sit on the +z side, which looks over the river to the park.
        for (int floor = 1; floor < int(height / 3); ++floor)
            build.box("distant", foot + Vec3(0, 3.0f * float(floor), 5.03f), {11.5f, 0.95f, 0.06f});
    }
}

void park_office(Ballpark& root) {
    MeshBuilder& build = *root.build;
    const Vec3 middle = root.at_edge(180, 14);
    // The office lies at 180 degrees, opposite centre field, and its front looks along -z. Door,
    // screens and name stand a few centimetres before the wall at -3.5, so that they don't share
    // its plane.
    build.box("park_building", middle + Vec3(0, 1.9f, 0), {19, 3.8f, 7});
    build.box("roof", middle + Vec3(0, 3.95f, 0), {20, 0.24f, 8});
    for (const float side : {-6.0f, 6.0f}) build.box("screen", middle + Vec3(side, 2, -3.53f), {3.5f, 1.5f, 0.06f});
    build.box("darksteel", middle + Vec3(0, 1.35f, -3.54f), {1.7f, 2.7f, 0.06f});
    root.add_text("RIVERSIDE PARK", middle + Vec3(0, 3.2f, -3.58f), 0.012, Color::hex("#e1e2d4"), PI);
}

}  // namespace

void community_surroundings(Ballpark& root) {
    MeshBuilder& build = *root.build;
    for (const double angle : {-34.0, 34.0, 138.0, 222.0}) lamp_post(root, angle);
    build.box("concrete", {0, -0.025f, -143}, {285, 0.04f, 4.5f});
    // The water reaches from -152.5 to -187.5, exactly between the two banks. Its top is at -0.02
    // and theirs at 0.01, so the banks stand 3 cm above it; a change of the river's width needs
    // new values for the banks.
    build.box("park_river", {0, -0.04f, -170}, {360, 0.04f, 35});
    for (const float bank : {-152.0f, -188.0f}) build.box("concrete_dark", {0, -0.01f, bank}, {360, 0.04f, 1});
    park_trees(root);
    distant_houses(root);
    park_office(root);
}

// --- dome

Vec3 roof_point(double radial, double angle) {
    using namespace stadium_definitions;
    // A point on the upper half of an ellipsoid. max keeps the root real when rounding takes
    // radial just past 1; there the height is that of ROOF_CENTER. Where the two radii differ,
    // angle is the ellipse's parameter and not the true bearing.
    return Vec3(ROOF_CENTER + DVec3(ROOF_RADII.x * radial * std::cos(angle),
                                    ROOF_RISE * std::sqrt(std::max(0.0, 1 - radial * radial)),
                                    ROOF_RADII.y * radial * std::sin(angle)));
}

namespace {

constexpr int SEGMENTS = 48, RINGS = 9;

// Equal steps of angle from crown to rim: ring 3 lies at 0.5, ring 8 at 0.985 and ring 9 at 1. The
// surface is steepest at the rim, where even steps of radius would give tall, coarse quads.
double ring_radius(int ring) { return std::sin(PI * ring / (2 * RINGS)); }  // they crowd towards the rim

// Builds one slice from the ground to the crown: wall, ceiling, and the steel under it. Both edges
// come from i alone, so a slice ends where the next begins, and the last one closes on the first.
void dome_segment(MeshBuilder& build, int i) {
    using namespace stadium_definitions;
    const double a = TAU * i / SEGMENTS, b = TAU * (i + 1) / SEGMENTS, middle = (a + b) / 2;
    const Vec3 rim_a = roof_point(1, a), rim_b = roof_point(1, b), drop(0, 0.3f, 0);
    const Vec3 foot_a(rim_a.x, 0, rim_a.z), foot_b(rim_b.x, 0, rim_b.z);
    build.quad("dome_shell", foot_a, rim_a, rim_b, foot_b, Vec3(DVec3(-std::cos(middle), 0, -std::sin(middle))));
    const bool ribbed = i % 3 == 0;
    if (ribbed) build.beam("steel", foot_a, rim_a, 0.42, 8);
    for (int ring = 0; ring < RINGS; ++ring) {
        const double inner = ring_radius(ring), outer = ring_radius(ring + 1);
        // In ring 0 the inner radius is 0, so both inner corners fall on the crown and the quad
        // becomes a triangle.
        const Vec3 corners[4]{roof_point(inner, a), roof_point(outer, a), roof_point(outer, b), roof_point(inner, b)};
        const Vec3 from_centre = (corners[0] + corners[1] + corners[2] + corners[3]) * 0.25f - Vec3(ROOF_CENTER);
        const Vec3 radii(ROOF_RADII.x, ROOF_RISE, ROOF_RADII.y);
        // Offset over squared radii is the outward normal of an ellipsoid; the minus turns it into
        // the hall, where the ceiling is seen from. The plain direction from the centre would be
        // right just for a sphere.
        build.quad(i % 6 == 0 ? "dome_panel" : "dome_ceiling", corners[0], corners[1], corners[2], corners[3],
                   -glm::normalize(from_centre / (radii * radii)));
        // Ribs hang 0.3 m below the ceiling and the hoops 0.55 m, so the hoops pass under the
        // ribs. Every third slice has a rib, 16 in all.
        if (ribbed) build.beam("steel", corners[0] - drop, corners[1] - drop, 0.21, 6);
    }
    build.beam("steel", rim_a, rim_b, 0.24, 6);
    for (const double radial : {0.4, 0.7, 0.91}) {
        const Vec3 below(0, 0.55f, 0);
        build.beam("darksteel", roof_point(radial, a) - below, roof_point(radial, b) - below, 0.15, 5);
    }
}

}  // namespace

void dome_enclosure(Ballpark& root) {
    MeshBuilder& build = *root.build;
    for (int i = 0; i < SEGMENTS; ++i) dome_segment(build, i);
    for (int i = 0; i < 24; ++i) {
        const double angle = TAU * i / 24;
        const Vec3 rig = roof_point(0.73, angle) - Vec3(0, 1.05f, 0);
        // The yaw is negated because roof angles run from +x towards +z. The lamp below hangs half
        // a centimetre clear of the rig's underside.
        build.box("darksteel", rig, {8, 0.3f, 2.4f}, -angle);
        build.box("dome_light", rig - Vec3(0, 0.18f, 0), {7.5f, 0.05f, 1.9f}, -angle);
    }
    root.add_wall_ring("dome_ribbon", 45, 315, 30, 10.6, 11.35);
    root.add_wall_ring("dome_ribbon", -45, 45, 15.8, 9.4, 10.1);  // on the bleachers' back wall, over the last heads
    for (const double angle : {80.0, 135.0, 225.0, 280.0}) {
        const Vec3 panel = root.at_edge(angle, 31, 4.5);
        build.box("shadow", panel, {7.5f, 6, 0.25f}, root.yaw_at(angle));
        build.box("dome_light", panel + Vec3(0, 3.3f, 0), {7.8f, 0.1f, 0.3f}, root.yaw_at(angle));
    }
    root.add_text("CENTRAL DOME", root.at_edge(0, 11, 30), 0.04, Color::hex("#d8e3e9"), root.yaw_at(0) + PI);
}

}  // namespace venue_architecture
