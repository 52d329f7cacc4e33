// Turns some of the computer's batted balls towards the human in the field, so that he gets something to do. Speed and
// height of the ball stay. Stateless; the caller counts the chances of a half-inning and seeds the generator.
//
// World frame, metres.
#pragma once

#include <string_view>

#include "engine/core/math.h"
#include "engine/core/random.h"

namespace fielding_opportunities {

// Heads towards the defender already.
bool toward(const engine::DVec3& origin, const engine::DVec3& velocity, const engine::DVec3& defender);
// Velocity to launch with, the given one where nothing is to change. Difficulty 0 to 2; need 0 (none) to 3.
engine::DVec3 launch_velocity(const engine::DVec3& origin, const engine::DVec3& velocity, const engine::DVec3& defender,
                              std::string_view role, int difficulty, engine::Random& random, int need = 1);

}  // namespace fielding_opportunities
