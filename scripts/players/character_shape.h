// Dresses a prepared model for a body kind: "normal", "thin", "stocky", the profile's characters; "custom:" before it for the
// user's own man, with his personal look. The arms before his own eyes follow his body.
#pragma once

#include <memory>
#include <string_view>

#include "engine/visual/visual_nodes.h"

namespace character_shape {

// A model, or the actor that holds it.
void apply(engine::Node* model, std::string_view kind = "normal");
// Has the thin and the stocky body ready before they are asked for; the model looks as before.
void warmup(engine::Node* model);
// A mesh for this instance in the build that its body has now.
std::shared_ptr<engine::Mesh> in_shape(const engine::MeshInstance& instance, std::shared_ptr<engine::Mesh> mesh);

}  // namespace character_shape
