// Turns the bytes of a .glb file into nodes.
#pragma once

#include <memory>
#include <string>

#include "engine/visual/visual_nodes.h"

namespace engine::gltf {

// Nothing for a damaged file; `problem` says why.
std::unique_ptr<Node3D> read_model(const Bytes& glb, const std::string& name, std::string& problem);

}  // namespace engine::gltf
