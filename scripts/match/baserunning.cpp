#include "scripts/match/baserunning.h"

void Baserunning::plan_steals() {}

void Baserunning::start_batter(const engine::Vec3&) {}

void Baserunning::advance(double) {}

void Baserunning::idle(double) {}

std::map<int, SpacingLimit> Baserunning::spacing(double, bool) const { return {}; }
