#include "scripts/match/ball_judge.h"

#include "scripts/match/demo_match.h"

BallJudge::BallJudge(DemoMatch& match) : _match(match) {}
void BallJudge::advance(const engine::Vec3&) {}
void BallJudge::settle_at(const engine::Vec3&) {}
