#include "scripts/match/demo_match.h"

#include "scripts/match/ball_judge.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/computer_batter.h"
#include "scripts/match/match_partner.h"
#include "scripts/match/pitch_judge.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/rulings.h"

DemoMatch::DemoMatch(const MatchStage& found) : stage(found) {}
DemoMatch::~DemoMatch() = default;
void DemoMatch::start_match(std::string_view, std::string_view) {}
bool DemoMatch::resume_checkpoint() { return false; }
void DemoMatch::save_checkpoint() {}
void DemoMatch::leave() {}
void DemoMatch::request_exit() {}
void DemoMatch::toggle_pause() {}
void DemoMatch::advance(double) {}
void DemoMatch::physics_step(double) {}
void DemoMatch::frame_step(double) {}
std::string DemoMatch::opponent_name() const { return {}; }
bool DemoMatch::human_batting() const { return false; }
bool DemoMatch::bats_right(int, int) const { return true; }
void DemoMatch::say(std::string, double) {}
void DemoMatch::enter(MatchPhase) {}
void DemoMatch::take_role(UserMode, bool) {}
void DemoMatch::begin_play(const PlayFacts&) {}
