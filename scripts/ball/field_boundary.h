// Keeps players inside the playing field: the wall line of the active park, less the player's width. Used for every
// move of a computer fielder, so the open field costs one look-up. Knows nothing of the ball or of other players.
//
// World frame, metres. Only x and z are bounded.
#pragma once

#include "engine/core/math.h"

namespace field_boundary {

inline constexpr double PLAYER_RADIUS = 0.3;  // m

// The point itself, or the nearest one inside the field at the same height. Not-finite points come back as the origin.
engine::DVec3 clamp_position(const engine::DVec3& point, double margin = PLAYER_RADIUS);
// Where a player ends who wants to go from one point to another: along the wall where it is in the way.
engine::DVec3 move_position(const engine::DVec3& from, const engine::DVec3& requested, double margin = PLAYER_RADIUS);
// Where to stand, on the ground, for a ball near the wall.
engine::DVec3 pickup_root(const engine::DVec3& ball, const engine::DVec3& proposed);

}  // namespace field_boundary
