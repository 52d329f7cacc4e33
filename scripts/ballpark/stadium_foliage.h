// Trees of the ballpark's surroundings. Stateless.
#pragma once

#include "scripts/ballpark/mesh_builder.h"

namespace stadium_foliage {

// Boughs of leaves round a trunk that the caller builds. base: foot of the trunk; height in m, of the whole tree; wide:
// 1 for one as broad as it is high.
void crown(MeshBuilder& build, const engine::Vec3& base, double height, float wide, const engine::Color& tint);

// Gives the material of the park's crowns its leaves, with gaps between them.
void leaves(engine::Object& park, const std::shared_ptr<engine::StandardMaterial>& tree);

}  // namespace stadium_foliage
