// Gathers the thousands of small pieces of the ballpark into a few large meshes: one triangle list a material, some of
// them cut into wedges so that what lies behind the camera is left out whole. Filled, committed once, dropped.
//
// Corners are given counter-clockwise as seen from the side that shows. Colours are tints of the material, display
// values.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/visual/visual_nodes.h"

using MaterialTable = std::map<std::string, std::shared_ptr<engine::Material>, std::less<>>;

class MeshBuilder {
public:
    // The table is the caller's: what he changes in it before the commit counts.
    explicit MeshBuilder(const MaterialTable* materials = nullptr) : materials(materials) {}

    // A normal shorter than about 0.3 asks for the triangle's own; a longer one is taken as it is.
    void triangle(std::string_view key, engine::Vec3 a, engine::Vec3 b, engine::Vec3 c, engine::Vec3 normal = {0, 0, 0},
                  const engine::Color& tint = {});
    void quad(std::string_view key, engine::Vec3 a, engine::Vec3 b, engine::Vec3 c, engine::Vec3 d,
              engine::Vec3 normal = {0, 0, 0}, const engine::Color& tint = {});
    struct Corner {
        engine::Vec3 place, normal;
    };
    // Of a round thing: shaded smoothly from corner to corner.
    void round_quad(std::string_view key, const Corner& a, const Corner& b, const Corner& c, const Corner& d,
                    const engine::Color& tint = {});
    void box(std::string_view key, engine::Vec3 center, engine::Vec3 size, double yaw = 0,
             const engine::Color& tint = {});
    void beam(std::string_view key, engine::Vec3 a, engine::Vec3 b, double radius, int sides = 6,
              const engine::Color& tint = {});
    void ellipsoid(std::string_view key, engine::Vec3 center, engine::Vec3 size, const engine::Color& tint,
                   int rings = 5, int sides = 8);

    // One mesh node a batch, named label_key, as children of the parent.
    void commit_to(engine::Node& parent, const std::string& label);
    // All batches as the surfaces of one mesh.
    std::shared_ptr<engine::Mesh> as_mesh();

    const MaterialTable* materials;
    int triangle_count = 0;
    std::vector<std::string> sector_keys;  // whose triangles are cut into wedges
    int sectors = 0;                       // 0: no wedges
    engine::Vec3 sector_origin{0.0f};

private:
    void add(std::string_view key, const std::array<Corner, 3>& corners, const engine::Vec3& facing,
             const engine::Color& tint);
    engine::Surface& stream(std::string_view key, const engine::Vec3& middle);
    void finish(const std::string& key, engine::Surface& surface) const;
    std::vector<std::pair<std::string, engine::Surface>> _streams;  // in the order of their first use
    std::map<std::string, size_t, std::less<>> _places;
};
