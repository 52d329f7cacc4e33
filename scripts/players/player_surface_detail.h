// Small things that a player's model lacks: stitches and buttons down the shirt, laces on low-cut shoes. They hang on
// the bones of the cloth beneath. Made once a model file, and never for what a player sees of himself.
#pragma once

#include "engine/scene/node.h"

namespace player_surface_detail {

void prepare(engine::Node& model);                  // cuts the shoes low
void apply(engine::Node& model, bool first_person);

}  // namespace player_surface_detail
