#include "scripts/defence/match_runners.h"

using engine::Vec3;

MatchRunners::MatchRunners(MatchScene& scene) : _scene(scene) {}

void MatchRunners::sync() {}

MatchRunners::Computer& MatchRunners::spawn(int id, const Vec3&) { return ai_runners[id]; }

void MatchRunners::remove(int) {}

void MatchRunners::clear() {}

std::optional<MatchRunners::Where> MatchRunners::where(int) const { return {}; }

Vec3 MatchRunners::tag_point(int, const Vec3& glove) const { return glove; }

std::vector<home_contact::Sample> MatchRunners::body(int) const { return {}; }

bool MatchRunners::on_bag(int, int) const { return false; }

int MatchRunners::heading_for(int) const { return 0; }

int MatchRunners::nearest_exposed(const Vec3&) const { return -1; }
