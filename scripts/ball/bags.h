// Where the bases lie, for everyone who runs, throws or draws them. World frame of the ballpark: metres, y up, the back
// point of home plate at the origin, centre field along -z, first base on the +x side.
#pragma once

#include <array>
#include <numbers>

#include "engine/core/math.h"

inline constexpr double BASE_DISTANCE = 27.432;  // m, bag to bag
inline constexpr double BAG_OFFSET = BASE_DISTANCE / std::numbers::sqrt2;

// By base number: 0 and 4 are home, 1 to 3 first to third.
inline constexpr std::array<engine::DVec3, 5> BAGS = {
    engine::DVec3(0.0, 0.0, 0.0),
    engine::DVec3(BAG_OFFSET, 0.0, -BAG_OFFSET),
    engine::DVec3(0.0, 0.0, -2.0 * BAG_OFFSET),
    engine::DVec3(-BAG_OFFSET, 0.0, -BAG_OFFSET),
    engine::DVec3(0.0, 0.0, 0.0),
};
