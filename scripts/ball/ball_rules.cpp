/*
 * Judges a batted ball against the foul lines from one stretch of its path.
 */
#include "scripts/ball/ball_rules.h"

#include "scripts/ball/bags.h"
#include "scripts/ball/batting_physics.h"

using engine::DVec3;

std::optional<bool> ball_rules::judge_fair(const DVec3& from, const DVec3& to, bool ends) {
    constexpr double BAG_LINE = BAGS[1].z;  // of first and third base
    const bool passes = from.z > BAG_LINE && to.z <= BAG_LINE;
    // Passing means to.z lies below from.z, so the divisor is not zero.
    if (passes) return batting_physics::fair(engine::lerp(from, to, (BAG_LINE - from.z) / (to.z - from.z)));
    if (ends || to.z <= BAG_LINE) return batting_physics::fair(to);
    return {};
}
