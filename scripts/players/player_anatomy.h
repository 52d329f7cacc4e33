// Draws a player's neck shorter than his bones have it, whatever he does. What the bones say stays as it was posed.
#pragma once

#include "engine/scene/node.h"

namespace player_anatomy {

void install(engine::Node& model);  // once a skeleton; more often changes nothing

}  // namespace player_anatomy
