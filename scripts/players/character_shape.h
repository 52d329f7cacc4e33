// Dresses a prepared model for a body kind: "normal", "thin", "stocky", the profile's characters; "custom:" before it for the
// user's own man, with his personal look. The arms before his own eyes follow his body.
#pragma once

#include <string_view>

#include "engine/scene/node.h"

namespace character_shape {

// A model, or the actor that holds it.
void apply(engine::Node* model, std::string_view kind = "normal");
// Has the thin and the stocky body ready before they are asked for; the model looks as before.
void warmup(engine::Node* model);

}  // namespace character_shape
