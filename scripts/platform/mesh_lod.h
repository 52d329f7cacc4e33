// Lighter meshes for what is seen small or only as a shadow. Made once a mesh and ratio, kept as long as the full one
// lives.
#pragma once

#include <memory>

#include "engine/visual/visual_nodes.h"

namespace mesh_lod {

// The mesh with the first of its reduced index lists that keeps at most that share of the triangles; the mesh itself
// where there is none, or where it has blend shapes.
std::shared_ptr<engine::Mesh> reduced(const std::shared_ptr<engine::Mesh>& mesh, double ratio);

// Shows the instance with that share of its triangles; 1 is the full mesh. Notices when someone else has put another
// mesh there meanwhile. True when the mesh changed.
bool lighten(engine::MeshInstance& instance, double ratio);

// For whoever changes what an instance shows: its mesh in full, and another one at the share it is shown with now.
std::shared_ptr<engine::Mesh> full_mesh(const engine::MeshInstance& instance);
void show(engine::MeshInstance& instance, std::shared_ptr<engine::Mesh> mesh);

}  // namespace mesh_lod
