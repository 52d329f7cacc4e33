// What a player is worth, what a match brings and how a season ends: the figures of the club API.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace server {

inline constexpr int POINTS_FOR_A_WIN = 3;
inline constexpr int64_t SEASON_LENGTH = 28 * 24 * 3600;  // seconds
// Diamonds for each player of the first clubs; the clubs get a trophy.
inline constexpr std::array<int, 3> SEASON_REWARDS = {300, 200, 100};

inline constexpr int64_t REPORT_EVERY = 180;  // seconds, at most
inline constexpr int64_t MOST_AT_BATS = 20;   // in one match
inline constexpr int64_t MOST_LEVEL = 9999;

// Diamonds. A newcomer costs 50, a good regular some 300, nobody more than 950.
inline int64_t market_value(int64_t level, int64_t at_bats, int64_t hits, int64_t home_runs) {
    const int64_t by_average = 300 * hits / std::max<int64_t>(at_bats, 20);  // one lucky match makes no star
    const int64_t by_home_runs = 3 * std::min<int64_t>(home_runs, 100);
    const int64_t by_level = 6 * std::min<int64_t>(level - 1, 50);
    return 50 + by_average + by_home_runs + by_level;
}

}  // namespace server
