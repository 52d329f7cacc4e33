// Models from .glb files, as trees of nodes with their names kept exactly: skeletons, mesh instances, one animation
// player. A file is read once; each instance has its own nodes and shares meshes, materials, skins and clips. A clip
// that ends as it begins plays round and round.
#pragma once

#include <memory>
#include <string>

#include "engine/anim/animation_player.h"
#include "engine/visual/visual_nodes.h"

namespace engine {

namespace models {

// Nothing (and one warning a name) where the file is missing or damaged.
std::unique_ptr<Node3D> instance(const std::string& resource_name);
// The file as it was read, kept until forget_all. Also from loading threads. Not to be changed.
const Node3D* original(const std::string& resource_name);
bool exists(const std::string& resource_name);
void forget_all();  // the cache; living instances stay
// Copy of a loaded or built subtree: skeletons with their pose, mesh instances (meshes shared), players, attachments,
// plain nodes.
std::unique_ptr<Node3D> duplicate(const Node3D& original);
// Reads a file's bytes; for tests and tools. Errors are logged once.
std::unique_ptr<Node3D> read(const Bytes& glb, const std::string& name_for_messages);

}  // namespace models
}  // namespace engine
