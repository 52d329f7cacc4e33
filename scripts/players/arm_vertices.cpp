/*
 * Adds up, for each vertex, the weights that hang on arm bones of the wanted sides and compares
 * the sum with a threshold.
 */
#include "scripts/players/arm_vertices.h"

using namespace engine;

namespace arm_vertices {

std::vector<bool> find(const Surface& surface, const Skin& skin, std::string_view sides, float least_weight) {
    std::vector<bool> on_arm;
    for (const Skin::Bind& bind : skin.binds) {
        const std::string_view bone = bind.bone;
        const bool part = bone.starts_with("UpperArm.") || bone.starts_with("Forearm.") || bone.starts_with("Hand.") ||
                          bone.starts_with("Finger");
        // The last letter of a bone's name is its side, so "Hand.L" counts for "L" and "LR". The
        // list runs parallel to the binds, because surface.bones holds bind indices.
        on_arm.push_back(part && sides.find(bone.back()) != std::string_view::npos);
    }
    const auto slots = size_t(surface.weights_per_vertex);
    std::vector<bool> found(surface.positions.size());
    for (size_t vertex = 0; vertex < found.size(); ++vertex) {
        float weight = 0;
        for (size_t slot = vertex * slots; slot < (vertex + 1) * slots; ++slot) {
            if (on_arm[surface.bones[slot]]) weight += surface.weights[slot];
        }
        // The sum must exceed the threshold: a weight equal to it does not count.
        found[vertex] = weight > least_weight;
    }
    return found;
}

}  // namespace arm_vertices
