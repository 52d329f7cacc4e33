// What the rules of baseball say of a ball alone, for matches and practices alike. World frame, metres.
#pragma once

#include <optional>

#include "scripts/ball/pitch_physics.h"

namespace ball_rules {

inline constexpr engine::DVec2 ZONE_MIDDLE{0.0, (pitch_physics::ZONE_LOW + pitch_physics::ZONE_HIGH) / 2.0};

// Whether a batted ball is fair that went on, along the ground or from bounce to bounce; none: it is still open. Past
// first or third it is what it was when it passed them; before them, what it is where it ends: lies still, or meets a
// man or a wall. One that comes down for the first time goes from there to there.
std::optional<bool> judge_fair(const engine::DVec3& from, const engine::DVec3& to, bool ends = false);

// Whether a pitch that hit the batter counts as a strike.
constexpr bool hit_is_strike(bool swung, bool in_zone, int bounces) { return swung || (in_zone && bounces == 0); }

}  // namespace ball_rules
