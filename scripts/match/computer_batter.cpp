#include "scripts/match/computer_batter.h"

#include <algorithm>

#include "scripts/ball/pitch_physics.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/practice/batting.h"

using namespace engine;

namespace {

struct Eye {
    double chase;           // probability of a swing at a ball
    double aside, in_time;  // deviations, m and s
    double fence = 0.27;    // share of his swings that are for it
};
constexpr std::array<Eye, 3> OPPONENT = {{{0.26, 0.052, 0.04}, {0.16, 0.035, 0.026}, {0.1, 0.024, 0.018, 0.45}}};
constexpr Eye TEAM_MATE{0.16, 0.03, 0.022};
const Eye& eye_in(const DemoMatch& match) {
    return match.user_team_bats() ? TEAM_MATE : OPPONENT[size_t(match.difficulty)];
}

constexpr double FULL_EFFORT = 3;  // speed of a swing for the fence, of a usual one's
constexpr double SWING_LEAD = (BattingSwing::CONTACT - BattingSwing::LOAD) / BattingSwing::RATE;  // s

}  // namespace

void ComputerBatter::advance() {
    if (_match.mode == UserMode::batting) return;
    Batting& batting = _match.stage.batting;
    if (!_has_read && batting.phase == Batting::Phase::incoming && batting.ball->live) _read_pitch();
}

// One look at the ball on its way decides.
void ComputerBatter::_read_pitch() {
    _has_read = true;
    Batting& batting = _match.stage.batting;
    Random& random = _match.rng;
    const Eye& eye = eye_in(_match);
    const PitchCrossing crossing = pitch_physics::crossing_state(batting.ball->state, BattingSwing::PLANE);
    const bool strike = pitch_physics::strike(crossing.point, 0);
    _swings = strike || random.uniform() < eye.chase;
    if (!_swings) return;
    batting.aim.x = std::clamp(crossing.point.x + random.normal(0, eye.aside), -0.48, 0.48);
    batting.aim.y = std::clamp(crossing.point.y + random.normal(0, eye.aside), 0.43, 1.4);
    batting.stroke.batter.effort = random.uniform() < eye.fence ? FULL_EFFORT : 1;
    const double off = random.normal(0, eye.in_time * _match.pitcher->effects().deception);
    batting.pitch.swing_at = batting.clock + crossing.time - SWING_LEAD + off;
}

// A computer's pitch is planned before the windup, and the next number is the one that his look will draw.
bool ComputerBatter::lets_go() const {
    if (_has_read) return !_swings;
    const bool strike = pitch_physics::strike(_match.stage.batting.pitch.arrival, 0);
    return !strike && Random(_match.rng).uniform() >= eye_in(_match).chase;
}
