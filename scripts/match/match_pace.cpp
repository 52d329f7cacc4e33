#include "scripts/match/match_pace.h"

#include <algorithm>

#include "scripts/characters/player.h"
#include "scripts/match/bench.h"
#include "scripts/match/caster.h"
#include "scripts/match/computer_batter.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/runner_role.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double FASTEST = 12;              // in the field,
constexpr double FASTEST_PITCH = 5;         // and while a ball flies that the batter lets go: he sees it all the same
constexpr double GAINS = 40;                // a second
constexpr double CALL = 0.05;               // s of a break in which he hears what the umpire calls
constexpr double HEARS_OUT = 6;             // s, at most: two lines
constexpr double SEES_PITCH = 0.1;          // s before the ball leaves the pitcher's hand
constexpr double STANDS = 0.3;              // m/s
constexpr double SPRINT = 9;                // m/s
constexpr float IN_VIEW = 0.5f;             // cosine: of the angle to his look

}  // namespace

void MatchPace::begin_match() {
    _speed = 1;
    _due = _heard = 0;
}

double MatchPace::speed() const { return _match.bench->skipping ? Bench::FAST_STEPS : _speed; }

int MatchPace::advance(double dt) {
    _match.bench->update_skipping(dt);
    const bool waits = !_hears_caster(dt) && (_waits_in_field() || _waits_on_base());
    _speed = waits ? std::min(_seemly(), _speed + GAINS * dt) : 1;
    if (_match.bench->skipping) return Bench::FAST_STEPS;
    _due += _speed;
    const int steps = int(_due + 1e-6);
    _due -= steps;
    return steps;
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

// Whom he sees running must not look like a film that is wound on.
double MatchPace::_seemly() const {
    const bool pitched = _match.stage.batting.phase == Batting::Phase::incoming;
    const double most = pitched ? FASTEST_PITCH : FASTEST;
    double fastest = SPRINT / most;
    const Transform& eye = _match.role()->camera()->world_transform();
    const auto see = [&](const Vec3& at, const Vec3& velocity) {
        const Vec3 way = normalized_or(at - eye.origin, Vec3(0.0f));
        if (-glm::dot(way, eye.basis[2]) > IN_VIEW) fastest = std::max(fastest, double(glm::length(velocity)));
    };
    for (const MatchFielder* fielder : _match.field->actors) {
        if (fielder->visible) see(fielder->world_position(), fielder->velocity);
    }
    for (const auto& [id, runner] : _match.runners->ai_runners) {
        see(runner.body->world_position(), runner.body->velocity());
    }
    return std::max(1.0, SPRINT / fastest);
}

bool MatchPace::_may_fly() const {
    return _match.ordinary() && _match.bench->auto_skip && _match.plate_cycle->quick_tempo();
}

// He stands there, and whatever happens now can bring nothing to him.
bool MatchPace::_waits_in_field() const {
    using enum MatchPhase;
    if (_match.mode != UserMode::fielding || _match.user_position == slots::PITCHER || !_may_fly()) return false;
    const Player& body = _match.stage.walker;
    if (body.own_input() != Vec2(0.0f) || body.ground_speed() > STANDS || body.holds_ball() || body.throwing())
        return false;
    const Batting& batting = _match.stage.batting;
    const FieldPlay& defence = _match.field->play;
    switch (_match.phase) {
        case ready:
        case award: return true;
        case between: return _match.phase_age > CALL;
        case pitch:
            return _match.pitch.steals.empty() &&
                   (batting.clock < PitchPose::RELEASE - SEES_PITCH || _match.computer_batter->lets_go());
        case live:
            return defence.possession >= 0 && defence.possession != _match.user_position && !defence.throwing &&
                   !_match.facts.danger();
        default: return false;
    }
}

// Until the pitcher winds up nobody can steal, and nobody can pick him off whom his own bag holds.
bool MatchPace::_waits_on_base() const {
    if (_match.mode != UserMode::running || !_may_fly()) return false;
    const bool dead = _match.phase == MatchPhase::ready || _match.phase == MatchPhase::between;
    return dead && _match.runner->on_his_bag() && !_match.runner->in_motion();
}
