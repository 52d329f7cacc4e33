/*
 * Picks vertices by their bone weights, then triangles by their picked corners, then makes these a
 * surface of their own. The steps hand on plain lists: `hung_on` or `on_arms` gives the marks that
 * `triangles` reads, and its corner list is what `cut` takes. The source surface is never changed,
 * and nothing is kept between calls.
 */
#include "scripts/players/surface_parts.h"

using namespace engine;

namespace surface_parts {

std::vector<bool> hung_on(const Surface& surface, const std::vector<bool>& binds, float share) {
    const auto slots = size_t(surface.weights_per_vertex);
    std::vector<bool> found(surface.positions.size());
    for (size_t vertex = 0; vertex < found.size(); ++vertex) {
        float weight = 0;
        for (size_t slot = vertex * slots; slot < (vertex + 1) * slots; ++slot) {
            if (surface.bones[slot] < binds.size() && binds[surface.bones[slot]]) weight += surface.weights[slot];
        }
        // Exactly the share is not enough: with 0.5 a vertex held half and half stays unmarked.
        // Bones beyond the end of the list add nothing.
        found[vertex] = weight > share;
    }
    return found;
}

std::vector<bool> on_arms(const Surface& surface, const Skin& skin, std::string_view sides, float share) {
    std::vector<bool> arms;
    for (const Skin::Bind& bind : skin.binds) {
        const std::string_view bone = bind.bone;
        const bool arm = bone.starts_with("UpperArm.") || bone.starts_with("Forearm.") || bone.starts_with("Hand.") ||
                         bone.starts_with("Finger");
        // The last letter of the name is the side, so UpperArm.L counts for "L" and "LR". One
        // entry is added for each bind, arm or not, because the surface's bone numbers index this
        // list.
        arms.push_back(arm && sides.find(bone.back()) != std::string_view::npos);
    }
    return hung_on(surface, arms, share);
}

std::vector<uint32_t> triangles(const Surface& surface, const std::vector<bool>& marked, int least, int most) {
    std::vector<uint32_t> kept;
    const bool listed = !surface.indices.empty();
    const size_t corners = listed ? surface.indices.size() : surface.positions.size();
    for (size_t corner = 0; corner + 2 < corners; corner += 3) {
        uint32_t triangle[3];
        int count = 0;
        for (size_t i = 0; i < 3; ++i) {
            triangle[i] = listed ? surface.indices[corner + i] : uint32_t(corner + i);
            count += marked[triangle[i]];
        }
        // 3 to 3 keeps wholly marked triangles, 1 to 2 those on the border, 0 to 0 the untouched
        // ones.
        if (count >= least && count <= most) kept.insert(kept.end(), triangle, triangle + 3);
    }
    return kept;
}

Surface cut(const Surface& surface, const std::vector<uint32_t>& corners) {
    constexpr uint32_t NOWHERE = ~0u;
    Surface part;
    part.name = surface.name;
    part.material = surface.material;
    part.weights_per_vertex = surface.weights_per_vertex;
    std::vector<uint32_t> places(surface.positions.size(), NOWHERE);
    for (const uint32_t vertex : corners) {
        // A vertex is copied at its first use only: corners 7, 2, 7 become 0, 1, 0 with two
        // vertices copied. Lists that the source leaves empty stay empty.
        if (places[vertex] == NOWHERE) {
            places[vertex] = uint32_t(part.positions.size());
            const auto copy = [at = long(vertex)](auto& to, const auto& from, long entries = 1) {
                if (from.empty()) return;
                to.insert(to.end(), from.begin() + at * entries, from.begin() + (at + 1) * entries);
            };
            copy(part.positions, surface.positions);
            copy(part.normals, surface.normals);
            copy(part.tangents, surface.tangents);
            copy(part.uvs, surface.uvs);
            copy(part.colors, surface.colors);
            copy(part.bones, surface.bones, surface.weights_per_vertex);
            copy(part.weights, surface.weights, surface.weights_per_vertex);
        }
        part.indices.push_back(places[vertex]);
    }
    return part;
}

}  // namespace surface_parts
