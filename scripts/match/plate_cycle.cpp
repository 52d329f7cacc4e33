#include "scripts/match/plate_cycle.h"

#include "scripts/match/demo_match.h"

void PlateCycle::new_plate() {}
void PlateCycle::advance_ready(double) {}
void PlateCycle::begin_pitch() {}
bool PlateCycle::quick_tempo() const { return false; }
void PlateCycle::signal_play_ball() {}
bool PlateCycle::play_ball_ready() const { return false; }
