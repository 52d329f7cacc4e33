// What the shop's gear is made of: props in the colour of their item, and shells cut from a player's own skin, which
// bend with him. Meshes and materials are shared and kept for the run, unless said; those they are cut from stay as
// they are.
#pragma once

#include <memory>
#include <string>

#include "engine/visual/visual_nodes.h"

namespace gear_meshes {

// Colours are texts like "#242831". Kind: "glove", "sleeve", or any other plain.
std::shared_ptr<engine::StandardMaterial> material(const std::string& kind, const std::string& colour);
std::shared_ptr<engine::Mesh> prop(const std::string& asset, const std::string& colour);  // empty without its file

// --- parts of a skin
std::string bind_name(const engine::MeshInstance& skinned, int bind);  // its bone; none out of range
// The skin of hands ("glove") or arms ("sleeve"), a little outwards; of one side, or of both. With remove all the
// rest, where it is. None where the skin has nothing of the kind.
std::shared_ptr<engine::Mesh> crop(const engine::MeshInstance& skinned, const std::string& kind,
                                   const std::string& side = "", bool remove = false);
// Which surface of the skin a surface of the crop was.
int cropped_from(const engine::Mesh& crop, int surface);

// The hand at rest, in skeleton space: y from the wrist to the middle finger, x across the knuckles to the thumb.
engine::Transform hand_frame(const engine::Skeleton& skeleton, const std::string& side);

// A pair of batting gloves to look at in the shop; the caller's own.
std::unique_ptr<engine::Node3D> preview_gloves(const std::string& colour);

}  // namespace gear_meshes
