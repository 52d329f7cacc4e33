// Plain clothes for those who help at practice, so that nobody takes them for one of the fielders. Stateless.
#pragma once

#include <optional>

#include "engine/core/color.h"
#include "engine/scene/node.h"

namespace practice_uniform {

// On a body with the player materials, below whatever a team puts over it. Without a colour the pants stay white.
void wear(engine::Node& body, const engine::Color& shirt, std::optional<engine::Color> pants = {});
void wear_as_runner(engine::Node& body);  // grey

}  // namespace practice_uniform
