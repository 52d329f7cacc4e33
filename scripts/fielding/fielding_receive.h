// Where the human fielder's glove is, what it can reach, and whether the ball went into it. Everyone who judges his
// catches asks here. Stateless; moves neither the body nor the ball.
#pragma once

#include <optional>

#include "scripts/ball/baseball.h"
#include "scripts/characters/player.h"

namespace fielding_receive {

inline constexpr double MAX_REACH = 0.4;              // m that the glove is drawn towards the ball's path
inline constexpr double LOW_MAX_REACH = 0.65;         // down to a ball that rolls
inline constexpr double REFERENCE_LIMIT = 0.42;       // m between that place and the pose's own glove point
inline constexpr double HIGH_MAX_REACH = 0.65;        // the same two for an overhead catch
inline constexpr double HIGH_REFERENCE_LIMIT = 0.75;

engine::Vec3 pocket(const Player& fielder);         // world; of the hand in a bare-hand catch
engine::Vec3 seated_pocket(const Player& fielder);  // where a caught ball sits, world

// Where the held glove should go to meet the ball, world.
std::optional<engine::Vec3> target(const Player& fielder, const Baseball& ball);
// Where the ball passes the fielder in the next second, in his frame.
std::optional<engine::Vec3> approach_hint(const Player& fielder, const Baseball* ball);
// Whether the glove took the ball in this step. pocket_before: at the step's start, where it is known.
bool contact(const Player& fielder, const engine::Vec3& ball_before, const engine::Vec3& ball,
             std::optional<engine::Vec3> pocket_before);

// Metres from a point to the way between two others. A way of no length counts as its beginning.
double distance_to_segment(const engine::Vec3& point, const engine::Vec3& from, const engine::Vec3& to);

}  // namespace fielding_receive
