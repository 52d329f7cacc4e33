// The guard that every batter wears on his lead shin: a plain shell with two straps. The caller owns it, hangs it under
// the batter and keeps it on the leg.
#pragma once

#include <memory>

#include "engine/visual/visual_nodes.h"

namespace batter_equipment {

// Its own y runs up the shin, +z out of the front; the origin is the shell's middle. Seen by every camera.
std::unique_ptr<engine::Node3D> build();

}  // namespace batter_equipment
