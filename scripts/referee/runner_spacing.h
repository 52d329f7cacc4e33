// Keeps the base runners of a match from running through each other: how far each computer runner may move in a step
// and how far to step out of his lane. The match controller fills in the rows before the runners move; nothing is
// kept.
//
// World frame, metres, seconds.
#pragma once

#include <map>
#include <vector>

#include "engine/core/math.h"

struct SpacingRow {
    int id = -1;
    engine::DVec3 position{0.0};
    engine::DVec3 direction{0.0};  // heading on the ground; zero when he has none
    engine::DVec3 velocity{0.0};   // m/s
    double top_speed = 7.1;        // m/s
    int goal = 0;                  // base he runs to, 1 to 4; 0 none
    int base = 0;
    int start_base = -1;           // when the play began; -1 unknown
    bool on_base = false;
    int force = 0;                 // base he is forced to, 0 none
    bool retouch = false;          // must go back to his tag-up base
    bool human = false;
    bool moving = false;           // never for the human
    bool scored = false;
    engine::DVec3 lane{0.0};       // m, out of which he has stepped by now
    bool fielder = false;          // a person who fields: everybody passes beside him
};

struct SpacingLimit {
    double max_distance = 0.0;         // m in this step
    engine::DVec3 lane_offset{0.0};    // m, sideways
};

namespace runner_spacing {

inline constexpr double CLEARANCE = 0.68;   // m behind a runner ahead
inline constexpr double SHARE_LANE = 0.6;   // m aside at a shared bag
inline constexpr double PERSONS_ROOM = 0.7;  // m between the middles of a runner and a person who fields
inline constexpr double HUMAN_TOP_SPEED = 8.4;  // m/s

// Where the human's runner is heading when nothing else tells: the bag nearest to the point 2 m ahead; 0 when he
// stands.
int human_goal(const engine::DVec3& position, const engine::DVec3& velocity);
bool precedes(const SpacingRow& a, const SpacingRow& b);
std::map<int, SpacingLimit> solve(const std::vector<SpacingRow>& rows, double dt);

}  // namespace runner_spacing
