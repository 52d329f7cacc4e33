#include "scripts/match/match_pace.h"

#include <algorithm>

#include "scripts/characters/player.h"
#include "scripts/match/bench.h"
#include "scripts/match/caster.h"
#include "scripts/match/computer_batter.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/time_cut.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double SEES_OUT = 0.3;            // s: how a play ends, and what the umpire calls
constexpr double HEARS_OUT = 6;             // s, at most: two lines
constexpr double WINDUP = 1.1;              // s before the release that the pitcher begins to move
constexpr double STANDS = 0.3;              // m/s
constexpr double LOOKS = 0.3;               // rad/s

}  // namespace

void MatchPace::begin_match() {
    _cuts = false;
    _rests = _heard = 0;
}

bool MatchPace::skips() const { return _match.bench->skipping || _cuts; }
bool MatchPace::goes_on() const { return _match.bench->skipping || (_cuts && waits()); }
double MatchPace::speed() const { return skips() ? Bench::FAST_STEPS : 1; }

int MatchPace::advance(double dt) {
    _match.bench->update_skipping(dt);
    const bool busy = _is_busy(dt), listens = _hears_caster(dt);
    _rests = busy || listens || !waits() ? 0 : _rests + dt;
    _cuts = _rests > SEES_OUT && (!_match.cut || _match.cut->covers());
    return skips() ? Bench::FAST_STEPS : 1;
}

// Who walks, looks about or has the ball has time of his own.
bool MatchPace::_is_busy(double dt) {
    if (_match.mode != UserMode::fielding) return false;
    const Player& body = _match.stage.walker;
    const Vec3 look = body.camera()->world_transform().basis[2];
    const double turned = glm::distance(look, std::exchange(_look, look));
    return body.own_input() != Vec2(0.0f) || body.ground_speed() > STANDS || turned > LOOKS * dt ||
           body.holds_ball() || body.throwing();
}

// At the change of sides the commentator says his sentence to its end.
bool MatchPace::_hears_caster(double dt) {
    const MatchRules& rules = _match.rules;
    const bool nothing_yet = rules.outs + rules.balls + rules.strikes == 0 &&
                             std::ranges::all_of(rules.bases, [](int runner) { return runner < 0; });
    const bool sides_change = rules.outs >= 3 || nothing_yet;
    _heard = sides_change && !_match.caster->text.empty() ? _heard + dt : 0;
    return _heard > 0 && _heard < HEARS_OUT;
}

bool MatchPace::waits() const {
    const bool may_leave_out = _match.ordinary() && _match.bench->auto_skip && _match.plate_cycle->quick_tempo();
    return may_leave_out && !_match.frozen && (_waits_in_field() || _waits_on_base());
}

// Whatever happens now can bring nothing to him.
bool MatchPace::_waits_in_field() const {
    using enum MatchPhase;
    if (_match.mode != UserMode::fielding || _match.user_position == slots::PITCHER) return false;
    const FieldPlay& defence = _match.field->play;
    switch (_match.phase) {
        case ready:
        case award:
        case between: return true;
        case pitch:
            return _match.pitch.steals.empty() && (_match.stage.batting.clock < PitchPose::RELEASE - WINDUP ||
                                                   _match.computer_batter->lets_go());
        case live:
            return defence.possession >= 0 && defence.possession != _match.user_position && !defence.throwing &&
                   !_match.facts.danger();
        default: return false;
    }
}

// Until the pitcher winds up nobody can steal, and nobody can pick him off whom his own bag holds.
bool MatchPace::_waits_on_base() const {
    if (_match.mode != UserMode::running) return false;
    using enum MatchPhase;
    const bool dead = _match.phase == ready || _match.phase == between || _match.phase == award;
    return dead && _match.runner->on_his_bag() && !_match.runner->in_motion();
}
