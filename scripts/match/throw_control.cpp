#include "scripts/match/throw_control.h"

#include <algorithm>
#include <utility>

#include "scripts/ball/bags.h"
#include "scripts/defence/match_field.h"
#include "scripts/practice/catching.h"

using namespace engine;

void ThrowControl::take(int slot, Handle<ThrowLock> lock) {
    if (slot != _slot) cancel();
    _slot = slot;
    _lock = lock;
    if (HumanFielder* person = _person()) person->thrown = [this](const Vec3& hand) { _thrown(hand); };
}

HumanFielder* ThrowControl::_person() const { return _field.person(_slot); }

bool ThrowControl::_has_ball() const {
    const MatchScene& scene = _field.scene;
    return scene.active && !scene.frozen && scene.phase == MatchPhase::live && _field.holds(_slot) && _person();
}

bool ThrowControl::can_throw() const { return _has_ball() && !under_way(); }

bool ThrowControl::can_load_early() const {
    const MatchScene& scene = _field.scene;
    return from_afar && scene.active && !scene.frozen && scene.phase == MatchPhase::pitch && _person() && !under_way();
}

std::vector<ThrowCandidate> ThrowControl::_candidates() const {
    std::vector<ThrowCandidate> all;
    for (int base = 1; base <= HOME; ++base) {
        all.push_back({base, _field.throws.receiver_for(base), Vec3(BAGS[size_t(base)]) + Vec3(0.1f, 1.32f, -0.25f)});
    }
    // A friend who pitches gets it back; but he stands before second base, and there may be somebody to put out.
    const HumanFielder* pitcher = _slot == slots::PITCHER ? nullptr : _field.person(slots::PITCHER);
    if (pitcher && pitcher->fields() && !_field.scene.facts.danger())
        all.push_back({0, slots::PITCHER, pitcher->pocket()});
    return all;
}

// --- the base

void ThrowControl::select_throw_base(int base) {
    if (base >= 1 && base <= HOME && _has_ball() && !committed) manual_throw_base = throw_base = base;
}

ThrowControl::Aim ThrowControl::_at_base(int base) const {
    const ThrowCandidate at = _candidates()[size_t(base) - 1];
    Aim aim;
    aim.target = at.point;
    aim.base = base;
    aim.receiver = at.receiver;
    aim.assisted = true;
    aim.power = throw_power;
    return aim;
}

ThrowControl::Aim ThrowControl::aim_state() const {
    if (committed) return *committed;
    Aim aim;
    manual_throw_aim::Aim& looked_at = aim;
    const HumanFielder* person = _person();
    if (manual_throw_base > 0) aim = _at_base(manual_throw_base);
    else if (_lock && _lock->base > 0) aim = _at_base(_lock->base);
    else if (person) looked_at = manual_throw_aim::solve(*person->camera(), _candidates(), throw_power);
    aim.style = _style;
    return aim;
}

// --- the throw

bool ThrowControl::begin() {
    const bool early = can_load_early();
    if (!early && (!can_throw() || !_person()->begin_throw(aim_state().target))) return false;
    _load();
    if (from_afar) _ahead = {.arm = early ? -1.0 : 0.0};
    return true;
}

// What his hands have done already waits for the ball, and for the shortest time in which an arm can throw.
void ThrowControl::_load_arm(double dt) {
    const bool ready = _ahead->arm > Catching::SHORTEST_HOLD;  // as far as the body is: it moves after this
    if (_ahead->arm >= 0) _ahead->arm += dt;
    else if (_has_ball() && _person()->begin_throw(aim_state().target)) _ahead->arm = 0;
    if (!ready) return;
    const bool let_go = _ahead->let_go;
    _ahead.reset();
    if (let_go) release();
}

void ThrowControl::begin_toss(int base) {
    manual_throw_base = throw_base = base;
    _load();
    _style = "glove_toss";
}

void ThrowControl::_load() {
    throw_holding = true;
    _age = throw_power = 0;
    _style = {};
}

bool ThrowControl::release() {
    if (!throw_holding) return false;
    if (_ahead) return !std::exchange(_ahead->let_go, true);
    // How long he held it is lost on a long line. Behind a pitch it is a thief that he throws at: with all his might.
    if (from_afar && !_field.scene.batted()) throw_power = 1;
    Aim aim = aim_state();
    throw_holding = false;
    if (!_person() || !_person()->release_throw(aim.target)) return false;
    aim.locked = true;
    committed = aim;
    return true;
}

void ThrowControl::cancel() {
    const bool had_begun = under_way();
    throw_holding = false;
    committed.reset();
    _ahead.reset();
    manual_throw_base = 0;
    _age = throw_power = 0;
    _style = {};
    if (had_begun && _person()) _person()->cancel_throw();
}

void ThrowControl::advance(double dt, bool lock_on) {
    const bool holds = _has_ball(), waits = _ahead && _field.scene.phase == MatchPhase::pitch;
    if (!holds && !waits) {
        if (under_way()) cancel();  // there is nothing left to throw
        manual_throw_base = 0;
    }
    if (throw_holding && !(_ahead && _ahead->let_go)) {
        _age += dt;
        throw_power = std::min(1.0, _age / manual_throw_aim::FILL_SECONDS);
    }
    if (_ahead) _load_arm(dt);
    if (!_lock || manual_throw_base > 0) return;
    const HumanFielder* person = _person();
    const bool aims = lock_on && holds && person && !committed;
    const int locked = _lock->advance(dt, person ? person->camera() : nullptr, _candidates(), aims);
    if (locked > 0) throw_base = locked;
}

void ThrowControl::_thrown(const Vec3& hand) {
    const Aim aim = aim_state();
    const bool toss = aim.style == "glove_toss";
    tosses += toss;
    const double speed = toss ? 7 + 5 * aim.power : (15 + 16 * aim.power) * _person()->arm();
    committed.reset();
    throw_holding = false;
    _style = {};
    FieldThrows::Throw ball{
        .from = hand, .receiver = aim.receiver, .base = aim.base, .speed = speed, .target = aim.target};
    // Thrown at a base it goes to the man who comes there, as far beside him as the thrower looked.
    if (aim.base > 0 && aim.receiver >= 0 && !_field.person(aim.receiver)) {
        ball.target.reset();
        ball.off = aim.target - _candidates()[size_t(aim.base) - 1].point;
    }
    _field.throws.launch_throw(ball);
}
