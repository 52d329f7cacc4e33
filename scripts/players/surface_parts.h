// Parts of a skinned surface by the bones that they hang on: an arm before the eye, a body without its head, gear cut
// from the cloth or skin that it lies on. Who asks keeps what was cut: a mesh is cut once for all who wear it.
#pragma once

#include <string_view>
#include <vector>

#include "engine/visual/mesh.h"

namespace surface_parts {

// Of each vertex: whether more than this share of its weight is on the marked ones of the skin's binds.
std::vector<bool> hung_on(const engine::Surface& surface, const std::vector<bool>& binds, float share);
// The same for upper arm, forearm, hand and fingers. Sides: "L", "R", "LR".
std::vector<bool> on_arms(const engine::Surface& surface, const engine::Skin& skin, std::string_view sides,
                          float share);

// The corners of all triangles of which at least and at most so many vertices are marked.
std::vector<uint32_t> triangles(const engine::Surface& surface, const std::vector<bool>& marked, int least, int most);

// These triangles with no vertices but their own; without levels of detail.
engine::Surface cut(const engine::Surface& surface, const std::vector<uint32_t>& corners);

}  // namespace surface_parts
