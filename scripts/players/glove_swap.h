// Puts the glove that the user has equipped on a model's left hand, over that of his position, and takes it off again.
#pragma once

#include <memory>

#include "engine/visual/visual_nodes.h"

namespace shop_catalog {

void apply_glove(engine::Node* model);
std::shared_ptr<engine::Mesh> glove_mesh();  // the branded one as it is sold; none without its file

}  // namespace shop_catalog
