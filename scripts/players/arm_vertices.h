// Which parts of a body's skin and cloth lie on its arms: for those who cut a mesh there.
#pragma once

#include <string_view>
#include <vector>

#include "engine/visual/mesh.h"

namespace arm_vertices {

// For each vertex whether more than that share of its weight hangs on upper arm, forearm, hand and fingers. Sides: "L", "R", "LR".
std::vector<bool> find(const engine::Surface& surface, const engine::Skin& skin, std::string_view sides, float least_weight);

}  // namespace arm_vertices
