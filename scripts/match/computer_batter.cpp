#include "scripts/match/computer_batter.h"

#include "scripts/match/demo_match.h"

void ComputerBatter::advance() {}
engine::DVec3 ComputerBatter::steer(const engine::DVec3&, const engine::DVec3& velocity) { return velocity; }
