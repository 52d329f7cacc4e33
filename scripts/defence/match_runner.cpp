#include "scripts/defence/match_runner.h"

using namespace engine;

MatchRunner::MatchRunner() {}

void MatchRunner::on_enter_tree() { BatterRunner::on_enter_tree(); }

void MatchRunner::stand_on(int) {}

void MatchRunner::run_to(int, bool) {}

void MatchRunner::stop() {}

std::optional<double> MatchRunner::advance(double, double, const Vec3&) { return {}; }

bool MatchRunner::on_bag(int) const { return false; }
