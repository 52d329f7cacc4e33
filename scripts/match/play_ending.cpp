#include "scripts/match/play_ending.h"

#include "scripts/match/demo_match.h"

void PlayEnding::advance(double) {}
void PlayEnding::end_play(const std::string&) {}
void PlayEnding::finish_match() {}
