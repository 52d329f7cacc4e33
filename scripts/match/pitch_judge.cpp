#include "scripts/match/pitch_judge.h"

#include "scripts/match/demo_match.h"

PitchJudge::PitchJudge(DemoMatch& match) : _match(match) {}
void PitchJudge::advance(double) {}
