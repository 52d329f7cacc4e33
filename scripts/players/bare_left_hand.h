// Gives a player's body a bare left arm and hand with fingers, for whoever wears no glove: the mirror image of the
// right one, in place of the stump that the gloves cover. Once a model, before player_materials dresses it. What it
// makes of a mesh is shared.
#pragma once

#include "engine/visual/visual_nodes.h"

namespace bare_left_hand {

// The new mesh "BatHand_Left", beside "Body"; nothing where the model has no such arm. Adds Finger1_1.L to Finger5_3.L
// to the skeleton: look for a body's bones after this.
engine::MeshInstance* add(engine::Node& model);

}  // namespace bare_left_hand
