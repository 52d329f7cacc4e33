/*
 * Brings the ball back to the pitcher: by a fielder's toss before a batted play ends, and by the
 * user's or the catcher's throw between pitches. Asking holds_play is also what starts a computer
 * fielder's toss, which advance_toss then carries on. _toss and _throwback each hold one return in
 * progress with its age. The ball is placed by callbacks given to active_ball that read those
 * ages, so it moves only as the advance methods raise them. end_throwback drops both returns.
 */
#include "scripts/match/ball_return.h"

#include <algorithm>
#include <cmath>

#include "scripts/characters/player.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/play_ending.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double PERSON_HOLDS = 10;                     // s, unless he throws or calls time
constexpr double TOSS_RELEASE = 0.42, TOSS_SPEED = 17;  // s, m/s

// From the catcher to the pitcher, s since it began. What his arm needs longer, the ball makes up for.
constexpr double TAKES = 0.14, RELEASE = 0.46, FLIGHT = 0.66, PAUSE = 1.3;
constexpr double PACE = 1.6;                            // of the catcher's motion: nobody wants to wait for it
// The walk starts at 1.2 s, after the ball has arrived at 0.46 + 0.66 = 1.12 s, and ends at 2.5 s,
// inside the longer pause of 1.3 + 1.35 = 2.65 s.
constexpr double ROSIN_FROM = 1.2, ROSIN_TIME = 1.3, ROSIN_PAUSE = 1.35, ROSIN_CHANCE = 0.34;

// A straight line, raised in its middle by so many m.
Vec3 lob(const Vec3& from, const Vec3& to, double share, double height) {
    return lerp(from, to, share) + Vec3(0, float(4 * share * (1 - share) * height), 0);
}

}  // namespace

// --- before a play may end

bool BallReturn::holds_play() {
    const FieldPlay& defence = _match.field->play;
    if (!_match.batted() || !_match.ordinary() || _match.rules.outs >= 3) return false;
    if (defence.possession == slots::PITCHER || defence.possession < 0 || defence.throwing) return false;
    if (_match.field->person(defence.possession)) return _person_holds();
    const ThrowChoice next = _match.field->throws.choose();
    // While he still has a base to throw to, no toss begins, but the play is held all the same.
    const bool throws_on = next.base > 0 && next.receiver >= 0 && next.receiver != defence.possession;
    if (!_toss && !throws_on) {
        _toss = {.holder = defence.possession};
        _match.field->actors[size_t(defence.possession)]->wind_up();
    }
    return true;
}

bool BallReturn::_person_holds() {
    PlayFacts& play = _match.play;
    if (play.time_called) return false;
    if (play.user_holds_since < 0) play.user_holds_since = _match.age;
    return _match.age - play.user_holds_since < PERSON_HOLDS;
}

// flight is 0 while the ball is in his hand and at least 0.45 once _release has set it, so it
// tells the two stages apart. Possession has to stay with the holder until receive, or the toss is
// dropped even in the air.
void BallReturn::advance_toss(double dt) {
    if (!_toss) return;
    const FieldPlay& defence = _match.field->play;
    if (defence.possession != _toss->holder || defence.throwing) return _toss.reset();
    if (_toss->flight <= 0 && _match.facts.danger()) return _toss.reset();
    _toss->age += dt;
    if (_toss->flight <= 0) {
        _match.field->actors[size_t(_toss->holder)]->turn_to(_match.field->pocket(slots::PITCHER), dt);
        if (_toss->age >= TOSS_RELEASE) _release(*_toss, _match.field->pocket(_toss->holder));
        return;
    }
    _match.field->play.gather = 0;  // nobody has it to throw
    if (_toss->age >= _toss->released_at + _toss->flight) {
        _match.field->receive(slots::PITCHER, false);
        _toss.reset();
    }
}

void BallReturn::_release(Toss& toss, const Vec3& from) {
    toss.from = from;
    toss.released_at = toss.age;
    const double distance = glm::distance(toss.from, _match.field->pocket(slots::PITCHER));
    // At 17 m/s, 17 m take 1 s; 5 m are stretched from 0.29 to 0.45 s, and 34 m cut from 2 to 1.7
    // s.
    toss.flight = std::clamp(distance / TOSS_SPEED, 0.45, 1.7);
    // The callback keeps its own copy of toss, so from, released_at and flight must be set before
    // it is made. The age is read live from _toss; once that is reset, share is 1 and the ball is
    // at the pitcher's glove.
    _match.active_ball->hold([this, toss, distance] {
        const double share = _toss ? std::min(1.0, (_toss->age - toss.released_at) / toss.flight) : 1;
        return lob(toss.from, _match.field->pocket(slots::PITCHER), share, 0.1 * distance);
    });
}

// --- between two pitches

void BallReturn::advance_between(double dt) {
    _user_gives_back(dt);
    _advance_throwback(dt);
}

// A play is over, and the ball is in his glove: he sees it there for a moment before he throws it in.
void BallReturn::_user_gives_back(double dt) {
    constexpr double SEES_IT = 0.6, THROWS = 1.2;  // s, s until it has left his hand
    Player& body = _match.stage.walker;
    const int slot = _match.user_position;
    if (_toss && _toss->holder != slot) _toss.reset();
    if (!_toss) {
        const bool over = _match.half.serial != _match.rules.half_serial;  // he takes it along
        if (_match.mode != UserMode::fielding || slot == slots::PITCHER || !_match.field->holds(slot) || over) return;
        const Vec3 goal = _match.field->pocket(slots::PITCHER);
        if (_match.phase_age < SEES_IT || body.dive_busy() || !body.play_throw(goal, {.turns = false})) return;
        _toss = {.holder = slot};
    }
    _toss->age += dt;
    // Until left_hand reports the release, 1.2 s in all are reckoned; then the end of the flight
    // counts. Released at 0.5 s with 1 s to fly, it ends at 1.5 s.
    const double left = (_toss->flight > 0 ? _toss->released_at + _toss->flight : THROWS) - _toss->age;
    _match.ending->between_delay = std::max(_match.ending->between_delay, _match.phase_age + left);
    // _toss stays set after this, which keeps the block above from beginning another throw.
    if (left <= 0) _match.active_ball->hide_ball();
}

bool BallReturn::left_hand(const Vec3& hand) {
    if (!_toss || _match.phase != MatchPhase::between) return false;
    _release(*_toss, hand);
    return true;
}

bool BallReturn::_user_catches() const { return _match.mode == UserMode::catching; }

PracticeCatcher& BallReturn::_catcher() const {
    return _user_catches() ? *_match.stage.catching.body : *_match.stage.batting.catcher;
}

// One throwback for a pitch: _begin_throwback notes the pitch count, and nothing is due again
// until that changes, even after end_throwback.
bool BallReturn::_throwback_due() const {
    const Batting& batting = _match.stage.batting;
    const Catching& own = _match.stage.catching;
    const bool has_it = _user_catches() ? own.phase == Catching::Phase::held && own.up <= 0 : _catcher().visible;
    return _match.ordinary() && _match.mode != UserMode::pitching && batting.phase == Batting::Phase::result &&
           has_it && batting.pitcher->visible && _returned_pitch != _match.pitcher_book->pitch_count;
}

void BallReturn::_begin_throwback() {
    const Batting& batting = _match.stage.batting;
    _returned_pitch = _match.pitcher_book->pitch_count;
    const bool rosin = !_user_catches() && _match.rng.uniform() < ROSIN_CHANCE;
    _throwback = {.rosin = rosin, .place = batting.pitcher->transform()};
    _match.ending->between_delay = _match.phase_age + PAUSE + (_throwback->rosin ? ROSIN_PAUSE : 0);
    _match.active_ball->hold([this] {
        if (!_throwback || _throwback->age < TAKES) return _catcher().pocket_world();
        if (_throwback->age < RELEASE) return _catcher().hand_world();
        const double share = std::min(1.0, (_throwback->age - RELEASE) / FLIGHT);
        return lob(_throwback->from, _match.stage.batting.pitcher->ball_point(), share, 2.2);
    });
    _match.active_ball->visible = true;
}

void BallReturn::_advance_throwback(double dt) {
    if (!_throwback && _throwback_due()) _begin_throwback();
    if (!_throwback) return;
    _throwback->age += dt;
    Batting& batting = _match.stage.batting;
    (_user_catches() ? _match.stage.catching.return_time : batting.return_time) = PACE * _throwback->age;
    // Follows the hand up to the release, and then stays as the point where the flight began.
    if (_throwback->age < RELEASE) _throwback->from = _catcher().hand_world();
    if (!_throwback->rosin || _throwback->age < ROSIN_FROM) return;
    // Once behind the rubber and back, turned away meanwhile.
    const double way = std::sin(PI * std::min(1.0, (_throwback->age - ROSIN_FROM) / ROSIN_TIME));
    Transform place = _throwback->place;
    place.basis = turn_about(Vec3(0, 1, 0), 0.85 * PI * way) * place.basis;
    place.origin.z -= float(0.55 * way);
    batting.pitcher->set_transform(place);
}

void BallReturn::end_throwback() {
    _toss.reset();
    if (!_throwback) return;
    _match.stage.batting.pitcher->set_transform(_throwback->place);
    _match.stage.catching.return_time = 0;
    _throwback.reset();
}
