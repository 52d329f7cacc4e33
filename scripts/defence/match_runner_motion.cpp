/*
 * Starting a leg does nothing here, and advancing yields no value.
 */
#include "scripts/defence/match_runner_motion.h"

namespace match_runner_motion {

void begin_leg(BatterRunner&, int, bool) {}

std::optional<double> advance(BatterRunner&, double, int, const Limits&) { return {}; }

}  // namespace match_runner_motion
