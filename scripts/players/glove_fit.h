// Lays gloves of different makers on the left hand of the player skeleton. Meshes that it makes are shared and kept for
// the run; it never changes one that it is given.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/visual/visual_nodes.h"

namespace glove_fit {

// How a kind of glove sits on the hand, in the rest frame of Hand.L (m): "kesto", or any other for the role gloves.
engine::Transform correction(std::string_view kind);

// The same mesh, moved; `by` must not mirror. A rigid one hangs on no bones.
std::shared_ptr<engine::Mesh> transformed(const std::shared_ptr<engine::Mesh>& source, const engine::Transform& by,
                                          bool rigid = false);

// A skinned role glove's mesh as it sits on the hand of this skeleton; `place` is the instance's own transform.
std::shared_ptr<engine::Mesh> on_hand(const std::shared_ptr<engine::Mesh>& glove, const engine::Transform& place,
                                      const engine::Skeleton& skeleton);

// Puts a skinned role glove on the hand. Once is enough; more often changes nothing.
void native(engine::MeshInstance& glove, const engine::Skeleton& skeleton);

// What a glove of another model shows on this instance: its own materials, but without shadows before its wearer's eye.
// There his whole body, glove and all, would throw them.
std::vector<std::shared_ptr<engine::Material>> materials(const engine::Mesh& glove, const engine::MeshInstance& on);

// A fielder's glove in the frame of Hand.L, for models that carry theirs on an attachment. None without its file.
std::shared_ptr<engine::Mesh> default_in_hand();

}  // namespace glove_fit
