/*
 * Builds a shin guard from a curved shell and two cylinder straps, all hung under one node. shell
 * spans triangles between two half ellipses, the lower and upper edge, and build wraps each piece
 * in a mesh instance with its material and height.
 */
#include "scripts/players/batter_equipment.h"

using namespace engine;

namespace batter_equipment {

namespace {

constexpr int SEGMENTS = 12;
constexpr float WIDTH = 2.5f;  // rad of the shin that the shell goes round
constexpr float HALF_HEIGHT = 0.145f, STRAP_AT = 0.09f, STRAP_HEIGHT = 0.025f;  // m

// An edge of the shell, a half ellipse: half width and depth, m.
struct Edge {
    float y, x, z;
    // Angle 0 points to the front, along +z; positive angles go towards +x.
    Vec3 at(float angle) const { return {std::sin(angle) * x, y, std::cos(angle) * z}; }
};
constexpr Edge BOTTOM{-HALF_HEIGHT, 0.083f, 0.074f}, TOP{HALF_HEIGHT, 0.095f, 0.083f};  // wider towards the knee

std::shared_ptr<Material> matt(const char* colour, float roughness) {
    auto material = std::make_shared<StandardMaterial>();
    material->albedo = Color::hex(colour);
    material->roughness = roughness;
    material->cull = Cull::none;  // one looks into the open back
    return material;
}

Surface shell() {
    Surface surface;
    const auto face = [&](const Vec3& a, const Vec3& b, const Vec3& c) {
        // Each triangle has its own three corners and one normal, which gives flat facets. The
        // corners are passed in an order that turns the normals outwards.
        const Vec3 normal = glm::normalize(glm::cross(b - a, c - a));
        for (const Vec3& corner : {a, b, c}) {
            surface.positions.push_back(corner);
            surface.normals.push_back(normal);
            surface.uvs.push_back({5 * corner.x, 3 * corner.y});
        }
    };
    for (int i = 0; i < SEGMENTS; ++i) {
        // The angles run from -1.25 to 1.25 rad in 12 steps of about 0.21, centred on the front.
        // Two triangles a step make 24 in all.
        const float a = WIDTH * (float(i) / SEGMENTS - 0.5f), b = WIDTH * (float(i + 1) / SEGMENTS - 0.5f);
        face(BOTTOM.at(a), BOTTOM.at(b), TOP.at(b));
        face(BOTTOM.at(a), TOP.at(b), TOP.at(a));
    }
    return surface;
}

}  // namespace

std::unique_ptr<Node3D> build() {
    auto guard = std::make_unique<Node3D>("BattingShinGuard");
    const auto add = [&](const char* name, Surface surface, const std::shared_ptr<Material>& material, float y) {
        surface.material = material;
        auto& piece = guard->make<MeshInstance>(name, Mesh::of(std::move(surface)));
        piece.layers = layers::world | layers::third_person | layers::first_person;
        piece.set_position({0, y, 0});
    };
    add("ShinShell", shell(), matt("#253246", 0.72f), 0);
    const auto strap = matt("#161b23", 0.92f);
    // Both straps lie within the shell, whose edges are at 0.145 above and below the middle.
    for (const auto& [y, radius] : {std::pair(-STRAP_AT, 0.082f), {STRAP_AT, 0.09f}})  // the upper one round the calf
        add("Strap", shapes::cylinder(radius, radius, STRAP_HEIGHT, 20, 1, false), strap, y);
    return guard;
}

}  // namespace batter_equipment
