// Where the bases lie, for everyone who runs, throws or draws them. World frame of the ballpark: metres, y up, the back
// point of home plate at the origin, centre field along -z, first base on the +x side.
#pragma once

#include <array>
#include <numbers>

#include "engine/core/math.h"

inline constexpr double BASE_DISTANCE = 27.432;  // m, bag to bag
inline constexpr double BAG_OFFSET = BASE_DISTANCE / std::numbers::sqrt2;
inline constexpr double PITCH_DISTANCE = 18.4404;  // m, home plate to the rubber
inline constexpr engine::DVec3 RUBBER{0.0, 0.0, -PITCH_DISTANCE};

// By base number: 0 is home for a batter, 1 to 3 first to third.
inline constexpr int HOME = 4;  // for a runner
inline constexpr std::array<engine::DVec3, 5> BAGS = {
    engine::DVec3(0.0, 0.0, 0.0),
    engine::DVec3(BAG_OFFSET, 0.0, -BAG_OFFSET),
    engine::DVec3(0.0, 0.0, -2.0 * BAG_OFFSET),
    engine::DVec3(-BAG_OFFSET, 0.0, -BAG_OFFSET),
    engine::DVec3(0.0, 0.0, 0.0),
};
// From a bag, by its number: where the umpire of that base stands.
inline constexpr std::array<engine::DVec3, 4> UMPIRE_STANDS = {
    engine::DVec3(0.0),
    engine::DVec3(2.7, 0.0, 2.6),
    engine::DVec3(2.6, 0.0, -2.7),
    engine::DVec3(-2.7, 0.0, 2.6),
};
