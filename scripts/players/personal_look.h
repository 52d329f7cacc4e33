// Lays the player's own look over a model and takes it off again. Body and face are the same for all, so only colours
// change: skin, hair, and the glove that was won by attendance.
#pragma once

#include "engine/scene/node.h"
#include "scripts/profile/character_appearance.h"

namespace character_appearance {

void apply(engine::Node* model, const Appearance& appearance);  // a look that is switched off comes off
void restore(engine::Node* model);

}  // namespace character_appearance
