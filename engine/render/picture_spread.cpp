#include "engine/render/picture_spread.h"

#include <algorithm>
#include <limits>

namespace engine {

namespace {

constexpr float STRETCHED = 0.05f;  // share of the surface on which the picture may be stretched more

// Shares of the picture's side a metre, across the way in which it is stretched the most.
float least_per_metre(const Surface& surface) {
    if (surface.uvs.empty() || surface.strip) return 0;
    struct Part {
        float per_metre, area;
    };
    std::vector<Part> parts;
    float whole = 0;
    const bool listed = !surface.indices.empty();
    const size_t corners = listed ? surface.indices.size() : surface.positions.size();
    for (size_t i = 0; i + 2 < corners; i += 3) {
        const size_t a = listed ? surface.indices[i] : i, b = listed ? surface.indices[i + 1] : i + 1,
                     c = listed ? surface.indices[i + 2] : i + 2;
        const Vec3 e1 = surface.positions[b] - surface.positions[a], e2 = surface.positions[c] - surface.positions[a];
        const Vec2 u1 = surface.uvs[b] - surface.uvs[a], u2 = surface.uvs[c] - surface.uvs[a];
        // In the triangle's own plane: x along its first side.
        const float long_side = glm::length(e1), area = glm::length(glm::cross(e1, e2));
        if (area < 1e-10f || std::abs(u1.x * u2.y - u2.x * u1.y) < 1e-10f) continue;  // one colour all over
        const float x2 = glm::dot(e2, e1) / long_side, y2 = area / long_side;
        const Vec2 along = u1 / long_side, across = (u2 - along * x2) / y2;
        // The smaller of the two stretches of (along, across).
        const float sum = glm::dot(along, along) + glm::dot(across, across);
        const float product = along.x * across.y - along.y * across.x;
        const float least = (sum - std::sqrt(std::max(sum * sum - 4 * product * product, 0.0f))) / 2;
        parts.push_back({std::sqrt(std::max(least, 0.0f)), area});
        whole += area;
    }
    if (parts.empty()) return std::numeric_limits<float>::infinity();
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.per_metre < b.per_metre; });
    float passed = 0;
    for (const Part& part : parts) {
        if ((passed += part.area) > whole * STRETCHED) return part.per_metre;
    }
    return 0;
}

}  // namespace

float PictureSpread::under_a_pixel(const DrawItem& item) {
    if (item.batch || item.distance <= 0) return 0;  // a copy or a part of it may stand before the eye
    if (_known.size() > 4096) _known.clear();  // most of them are gone
    Known& known = _known[item.mesh->id()];
    if (known.version != item.mesh->version()) {
        known.version = item.mesh->version();
        known.per_metre.clear();
        for (const Surface& surface : item.mesh->surfaces) known.per_metre.push_back(least_per_metre(surface));
    }
    const Basis& b = item.node->world_transform().basis;
    const float grown = std::max({glm::dot(b[0], b[0]), glm::dot(b[1], b[1]), glm::dot(b[2], b[2])});
    return known.per_metre[size_t(item.surface)] * item.pixel / std::sqrt(std::max(grown, 1e-12f));
}

}  // namespace engine
