// Puts a prepared body into the other team's red, with that team's name and letter, and back into its own clothes.
// Meshes are left as they are, and so is all that is no uniform. The red materials are made once and shared.
#pragma once

#include "engine/scene/node.h"

namespace team_appearance {

// Of every mesh below the node, and of the node itself.
void apply(engine::Node* root, bool opponent = false);

}  // namespace team_appearance
