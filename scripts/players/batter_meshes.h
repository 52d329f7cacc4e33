// The arms alone, cut from a batter's skin and cloth, before his own eye. Called once a body, when it is built and
// before it is shaped. The pieces are shared by all bodies of one model and kept for the run; meshes that others show
// are left as they are.
#pragma once

#include "engine/visual/visual_nodes.h"

namespace batter_meshes {

// What the instance shows of the arms, as a copy beside it named "..._BatFP": for the first-person layer, posed by
// another skeleton with the same bones. None where it shows nothing of them.
engine::MeshInstance* add_arm_copy(engine::MeshInstance& source, engine::Skeleton& poses);

// What a player sees of himself takes no shadows: his whole body would throw them.
std::shared_ptr<engine::Material> before_the_eye(const std::shared_ptr<engine::Material>& shown);

}  // namespace batter_meshes
