#include "scripts/match/computer_batter.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/fielding/fielding_opportunities.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_book.h"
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

// What the user could get: a foul that flew forwards comes between the lines, to an infielder along the ground, to an
// outfielder over the infield.
DVec3 within_reach(const DVec3& user, const DVec3& velocity) {
    constexpr double LINE = 0.77, FORWARDS = 1.7, INSIDE = 0.65;  // rad from centre field
    constexpr double LINER = 0.2, GROUNDER = -0.08, FLY = 0.45;   // rad
    constexpr double INFIELD = 50;                                // m from home
    const double speed = glm::length(velocity), up = std::asin(velocity.y / std::max(speed, 1e-6));
    const double aside = std::atan2(velocity.x, -velocity.z);
    if (std::abs(aside) > FORWARDS) return velocity;
    const bool infielder = std::hypot(user.x, user.z) < INFIELD;
    const double rise = !infielder ? std::max(up, FLY) : up > LINER ? GROUNDER : up;
    const double spray = std::abs(aside) < LINE ? aside : std::copysign(INSIDE, aside);
    return speed * DVec3(std::cos(rise) * std::sin(spray), std::sin(rise), -std::cos(rise) * std::cos(spray));
}

}  // namespace

ComputerBatter::ComputerBatter(DemoMatch& match) : _match(match) {
    match.field->possessed.connect(*this, [this](const CatchRecord& taken) {
        if (taken.actor == _match.user_position) _without_him = 0;
    });
}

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

// The same pitch to the same batter always steers alike, whatever else draws numbers.
DVec3 ComputerBatter::steer(const DVec3& point, const DVec3& velocity) {
    constexpr int PATIENCE = 1;  // hits
    const int slot = _match.user_position;
    const bool user_fields = slot >= 0 && _match.is_user_defender(slot);
    if (!user_fields || !_match.ordinary() || _match.phase != MatchPhase::pitch) return velocity;
    const std::string occasion = format("%lld:%d:%d", static_cast<long long>(_match.rng.state()),
                                        _match.pitcher_book->release_serial, _match.plate.batter);
    Random random(text_hash(occasion.c_str()));
    HalfFacts& half = _match.half;
    const bool learns = _match.difficulty == 0;  // who does is never idle for long
    int need = half.steered == 0 ? (_match.rules.outs == 2 ? 3 : 2) : half.steered == 1 ? 1 : 0;
    if (learns) need = half.steered > 0 && _without_him == 0 ? 1 : 3;
    const DVec3 user(_match.field->position(slot));
    const DVec3 hit = learns && _without_him >= PATIENCE ? within_reach(user, velocity) : velocity;
    const DVec3 steered = fielding_opportunities::launch_velocity(
        point, hit, user, MatchScene::POSITIONS[size_t(slot)], _match.difficulty, random, need);
    half.steered += steered != hit || fielding_opportunities::toward(point, hit, user);
    ++_without_him;
    return steered;
}
