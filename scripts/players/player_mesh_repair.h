// Closes the open seams of the players' shirt by a table that was made for exactly that mesh, and keeps its cloth
// smooth under the arms. The model's own mesh is never changed: its instances get a repaired copy, one for all.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/visual/visual_nodes.h"

namespace player_mesh_repair {

// Points are numbered: `points` first, then the middles of `centers`. Metres, in the shirt's own space.
struct Patch {
    size_t vertex_count = 0, index_count = 0;     // of the mesh that it was made for
    std::vector<engine::Vec3> points;             // where vertices of the mesh lie
    std::vector<std::array<int, 3>> remove, add;  // triangles, by their points
    std::vector<std::vector<int>> centers;        // rings, each with a new vertex in its middle
};

void apply(engine::Node& model);  // once a shirt

// The closed copy; the mesh itself, with a warning, where the table is another one's.
std::shared_ptr<engine::Mesh> repaired(const std::shared_ptr<engine::Mesh>& shirt, const Patch& patch);
// A copy whose cloth goes over from trunk to sleeve by and by: held too abruptly, it crumples under a raised arm.
std::shared_ptr<engine::Mesh> eased(const std::shared_ptr<engine::Mesh>& shirt);

}  // namespace player_mesh_repair
