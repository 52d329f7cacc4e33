// Puts the glove that the user has equipped on a model's left hand, and takes it off again for that of the position.
#pragma once

#include "engine/scene/node.h"

namespace shop_catalog {

void apply_glove(engine::Node* model);

}  // namespace shop_catalog
