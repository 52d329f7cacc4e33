#include "scripts/defence/match_fielder.h"

using namespace engine;

MatchFielder::MatchFielder(int position_slot) : slot(position_slot) {}
void MatchFielder::on_enter_tree() { FirstBaseman::on_enter_tree(); }
Vec3 MatchFielder::home() const { return Vec3(0.0f); }
void MatchFielder::move(double, const Way&) {}
void MatchFielder::stand(double) {}
void MatchFielder::turn_to(const Vec3&, double) {}
void MatchFielder::place(const Vec3&) {}
Vec3 MatchFielder::place_after(double, const Way&) const { return world_position(); }
MatchFielder::Posture MatchFielder::posture(const Vec3&, const Vec3&) const { return {}; }
void MatchFielder::reach(double, const Vec3&, double, const Vec3&) {}
void MatchFielder::give_up_catch() {}
std::optional<double> MatchFielder::catches(const Vec3&, const Vec3&) const { return {}; }
void MatchFielder::begin_step() {}
void MatchFielder::wind_up() {}
bool MatchFielder::advance_throw(double, const Vec3&) { return false; }
bool MatchFielder::finishing_throw() const { return false; }
void MatchFielder::drop_throw() {}
Vec3 MatchFielder::ball_point() const { return pocket_world(); }
