/*
 * Plays a catcher on a distant device for a match that runs here, with a simulated line between.
 * In each step _exchange() pictures the match and moves two Lines, the host's and the guest's,
 * which swap their records at a relay halfway. What the guest hears waits in _noticed for his
 * reaction time; _act() then answers it in _guest.newest. The host's Line brings those hands back
 * to the RemoteCatcher, which plays them in the match. new_plate() has to come before the first
 * before_step(), as it makes that catcher.
 */
#include "support/far_friend.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double NEXT_EXCHANGE = 0.065, NEXT_PICTURE = 0.09;  // s
constexpr double CALLS_AFTER = 0.5;                           // s
constexpr double AGAIN = 1.5;                                 // s before he tries another throw
constexpr float MITT_OFF = 0.08f;                             // m at most, from the call
constexpr float GOES = 1;                                     // m/s towards the next base: a thief

}  // namespace

FarFriend::FarFriend(DemoMatch& match, int64_t seed, const Habits& habits)
    : _match(match), _habits(habits), _random(uint64_t(seed)) {
    // The match holds a bare pointer to this until the destructor clears it, so the match has to
    // live longer.
    _match.coop = this;
    _guest.newest.hands = {.move = Vec2(0.0f), .place = Vec2(0.0f), .look = Vec2(0.0f), .aim = Vec2(0, 0.72f)};
    _hands_at_relay = _guest.newest;
}

FarFriend::~FarFriend() { _match.coop = nullptr; }

// --- as the match's partner

void FarFriend::new_plate() {
    if (!_catcher) _catcher = std::make_unique<RemoteCatcher>(_match);
    _catcher->new_plate();
}

void FarFriend::before_step(double dt) {
    _clock += dt;
    // The exchange goes first, so that news arriving in this step can be acted on in it, and the
    // catcher moves last, with the newest hands.
    _exchange();
    _act();
    _catcher->before_step(dt);
}

void FarFriend::finish() {
    _match.enter(MatchPhase::finished);
    _match.field->stop();
    const GameState& game = _match.rules;
    // score[1] is written first: scores of {2, 5} read "5 : 2".
    _match.match_finished.emit({.score_text = format("%d : %d", game.score[1], game.score[0]), .innings = game.inning});
}

// --- the line

template <class Mine, class His>
bool FarFriend::Line<Mine, His>::advance(double clock, double delay, Mine& mine_at_relay, const His& his_at_relay) {
    // One round trip at a time; a negative left means that none is under way. With a delay of 0.1
    // s, a record sent at 1.00 is at the relay at 1.05, the answer is here at 1.10 and the next
    // may leave at 1.165. True comes once a trip, when the answer is fresh. What changes in newest
    // meanwhile waits for the next trip.
    if (left < 0) {
        if (clock < next) return false;
        sent = newest;
        left = clock;
        met = false;
    }
    if (!met && clock >= left + delay / 2) {
        mine_at_relay = sent;
        answer = his_at_relay;
        met = true;
    }
    if (clock < left + delay) return false;
    left = -1;
    next = clock + NEXT_EXCHANGE;
    return true;
}

void FarFriend::_exchange() {
    if (_clock - _pictured >= NEXT_PICTURE) {
        _host.newest = _sight();
        _pictured = _clock;
    }
    if (_host.advance(_clock, _habits.delay, _sight_at_relay, _hands_at_relay)) {
        _catcher->take(_host.answer.hands);
        if (_host.answer.call) _catcher->take(*_host.answer.call);
    }
    if (_guest.advance(_clock, _habits.delay, _hands_at_relay, _sight_at_relay))
        _noticed.push_back({_clock + _habits.reaction, _guest.answer});
}

FarFriend::Sight FarFriend::_sight() const {
    const FieldPlay& defence = _match.field->play;
    Sight now{.phase = _match.phase,
              .phase_age = _match.phase_age,
              .plate = _match.rules.play_serial,
              .self = _match.field->position(slots::CATCHER),
              .ball = _match.active_ball->world_position(),
              .has_ball = _match.phase == MatchPhase::live && _match.field->holds(slots::CATCHER),
              .acknowledged = _catcher->last_event()};
    // Loose: not batted, in nobody's hands and not on its way in a throw.
    now.got_away = _match.phase == MatchPhase::live && !_match.batted() && defence.possession < 0 && !defence.throwing;
    for (const auto& [id, man] : _match.rules.runners) {
        const auto where = _match.runners->where(id);
        if (!where || !man.running() || man.base < 1 || man.base >= HOME) continue;
        const Vec3 way = Vec3(BAGS[size_t(man.base) + 1] - BAGS[size_t(man.base)]);
        // Only speed along the line to the next bag counts, so a runner going back is no thief. Of
        // several, the one furthest on is kept: thieves from 1 and 2 give 3.
        if (glm::dot(where->velocity, glm::normalize(way)) > GOES) now.thief_to = std::max(now.thief_to, man.base + 1);
    }
    if (now.has_ball) {
        const ThrowChoice choice = _match.field->throws.choose();
        // When the best receiver is the catcher himself there is nothing to throw, and play_at
        // stays as it was.
        if (choice.receiver != slots::CATCHER) now.play_at = choice.base;
    }
    return now;
}

// --- what he does

void FarFriend::_act() {
    if (_match.user_team_bats()) return;
    while (_noticed.size() > 1 && _noticed[1].first <= _clock) _noticed.pop_front();
    // The newest picture whose time has come stays at the front after use, so he goes on acting on
    // it until another is due.
    if (_noticed.empty() || _noticed.front().first > _clock) return;
    const Sight& sight = _noticed.front().second;
    CatcherHands& hands = _guest.newest.hands;
    // Events go out again with each exchange until the host has confirmed their number.
    std::erase_if(hands.events, [&](const CatcherHands::Event& event) { return event.id <= sight.acknowledged; });
    hands.move = Vec2(0.0f);
    if (sight.phase == MatchPhase::ready) _call(sight);
    const bool pitched = sight.phase == MatchPhase::pitch;
    if ((pitched && sight.thief_to > 0 && sight.thief_to < HOME) || (sight.has_ball && sight.play_at > 0)) {
        // During the pitch he aims at the thief's base, and with the ball in hand at the base of
        // the best play. A thief for HOME gets no throw.
        _throw(pitched ? sight.thief_to : sight.play_at);
    }
    if (_holds_throw && _clock >= _pressed_at + _habits.holds) {
        _tell(Event::throw_release);
        _holds_throw = false;
    }
    if (sight.got_away && _habits.fetches) _go_for_ball(sight);
    else _place = sight.self;
    hands.place = Vec2(_place.x, _place.z);
}

void FarFriend::_call(const Sight& sight) {
    CatcherRecord& record = _guest.newest;
    record.hands.look = Vec2(0.0f);
    // One call for each plate, and not before the pictured phase is 0.5 s old.
    if (sight.phase_age < CALLS_AFTER || (record.call && record.call->plate == sight.plate)) return;
    const std::vector<int> kinds = _match.pitchcom->kinds();
    // The draws follow a fixed order, so a seed repeats its calls; another order, or one draw
    // more, would change what follows. A call in the dirt draws no height.
    PitchSign sign{.kind = kinds[size_t(_random.integer(0, int64_t(kinds.size()) - 1))]};
    sign.target = {_random.range(-0.2, 0.2), _habits.calls_dirt ? 0.25 : _random.range(0.6, 1.15)};
    record.call = CatcherCall{.serial = sight.plate, .confirmed = true, .sign = sign, .plate = sight.plate};
    const double off = _random.range(0, MITT_OFF), way = _random.range(0, 2 * PI);
    record.hands.aim = Vec2(sign.target) + float(off) * Vec2(std::cos(way), std::sin(way));
    record.hands.block = _habits.calls_dirt;
}

void FarFriend::_throw(int base) {
    if (_holds_throw || _clock < _pressed_at + AGAIN) return;
    const Vec3 way = Vec3(BAGS[size_t(base)]) - _match.field->position(slots::CATCHER);
    // He turns to the bag in the same record that begins the throw.
    _guest.newest.hands.look = Vec2(float(yaw_of(way.x, way.z)), 0);
    _tell(Event::throw_begin);
    _pressed_at = _clock;
    _holds_throw = true;
}

void FarFriend::_go_for_ball(const Sight& sight) {
    const Vec3 way = flat(sight.ball - sight.self);
    const Vec2 look = _guest.newest.hands.look.value_or(Vec2(0.0f));
    // The move is relative to where he looks, so the way to the ball is turned back by his yaw. On
    // the ball itself it is zero.
    const Vec3 ahead = turn_y(-look.x) * normalized_or(way, Vec3(0.0f));
    _guest.newest.hands.move = Vec2(ahead.x, ahead.z);
    _place = move_toward(_place, sight.ball, CatcherRole::RUN * _match.step);
    // Asked for within 1.2 m, and only with no event waiting, else it would be told anew in each
    // step.
    if (glm::length(way) < 1.2f && _guest.newest.hands.events.empty()) _tell(Event::recover);
}

// Numbers only rise, which lets one acknowledged number clear all events up to it.
void FarFriend::_tell(Event event) { _guest.newest.hands.events.push_back({++_events, event}); }
