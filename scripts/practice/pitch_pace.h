// How fast a computer pitches to the user in a match, by its difficulty. Batting practice leads on to that.
#pragma once

#include <array>

inline constexpr std::array<double, 3> PACE_TO_USER = {0.8, 0.9, 1.0};  // of a kind's speed
