// The catcher's mitt on a body's left hand. Its first blend shape closes it: 1 while he has the ball.
#pragma once

#include "engine/visual/visual_nodes.h"

namespace catcher_mitt {

// palm: the hand's frame in the hand bone's own axes, fingers along y, z out of the palm.
engine::MeshInstance& build(engine::Skeleton& skeleton, const engine::Basis& palm);

}  // namespace catcher_mitt
