#include "scripts/match/ball_return.h"

#include "scripts/match/demo_match.h"

bool BallReturn::holds_play() { return false; }
void BallReturn::advance_toss(double) {}
void BallReturn::advance_throwback(double) {}
void BallReturn::end_throwback() {}
