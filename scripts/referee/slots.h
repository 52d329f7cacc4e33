// The nine who field, by the place that each has in every list of them.
#pragma once

namespace slots {

inline constexpr int PITCHER = 0, CATCHER = 1, FIRST = 2, SECOND = 3, THIRD = 4, SHORT = 5;
inline constexpr int LEFT = 6, CENTRE = 7, RIGHT = 8;
inline constexpr int COUNT = 9;
constexpr bool outfield(int slot) { return slot >= LEFT; }

}  // namespace slots
