// Puts the gear that the user has equipped on his own man, as the play asks for it: batting gloves at the plate, a
// sliding mitt on the bases, sleeves and glasses everywhere. Keeps it in step with him, and takes all of it off
// again without a trace.
#pragma once

#include "engine/scene/node.h"

namespace gear_wear {

void clear(engine::Node* model);
// A model that is not the user's only loses what it wears. First person: arms before their owner's own eye.
void apply(engine::Node* model, bool personal, bool first_person = false);

}  // namespace gear_wear
