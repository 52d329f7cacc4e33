// Copies of a body's parts for one view alone. The ending of a copy's name says whose own eye it is made for, and what
// that may not see is cut away: "_FP" a fielder's, "_RunnerFP" a runner's, "_BatFP" a batter's, which sees arms alone.
// With any other ending it is whole.
#pragma once

#include "engine/visual/visual_nodes.h"

namespace own_view {

// Beside the part, on the same bones and dressed alike; nothing where nothing of the part is left.
engine::MeshInstance* add_copy(engine::MeshInstance& part, std::string_view ending);
// What the copy of that name shows of a part's mesh. Shared by all who show the same.
std::shared_ptr<engine::Mesh> cut(std::string_view copy, const std::shared_ptr<engine::Mesh>& part,
                                  const engine::Skin& skin);

}  // namespace own_view
