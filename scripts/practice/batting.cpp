#include "scripts/practice/batting.h"

using namespace engine;

Batting::Batting(const HandFrames&) : Node3D("Batting") {}
Task<void> Batting::warmup() { co_return; }
void Batting::start() {}
void Batting::stop() {}
void Batting::next_batter(const BattingSwing::Batter&, std::string_view) {}
void Batting::ready() {}
bool Batting::throw_pitch(const ComputerPitcher::Order&) { return false; }
void Batting::await_pitch(const ComputerPitcher::Order&) {}
void Batting::incoming(const PitchRelease&) {}
void Batting::advance(double) {}
void Batting::end_pitch(bool) {}
bool Batting::swing() { return false; }
bool Batting::bunt() { return false; }
bool Batting::can_swing() const { return false; }
std::string Batting::timing_text(bool) const { return {}; }
bool Batting::set_grip_mode(std::string_view) { return false; }
bool Batting::set_swing_strength(double) { return false; }
void Batting::set_guess_kind(int) {}
bool Batting::prediction_visible() const { return false; }
void Batting::drag_view(const Vec2&) {}
void Batting::update_camera(double) {}
void Batting::_fly(double) {}
void Batting::_meet(double) {}
void Batting::_hit(const BatContact&, const DVec3&) {}
