#include "scripts/match/match_pickoff.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/player.h"
#include "scripts/defence/cover_places.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/play_ending.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double STEPS_OFF = 0.24, TO_RELEASE = 0.52;     // s
constexpr Vec2 STEP_BACK{0, 0.38f};                       // of the stick
constexpr double OFF_BAG = 0.35;                          // m
constexpr double SEES_IT = 0.16, SLOWER = 0.2;            // s, and up to that much more
constexpr double LEANS = 0.13;                            // m/s away from his bag: he is on the wrong foot
constexpr double SPEED = 29;                              // m/s
constexpr double SETTLED = 0.65;                          // s that the ball is held and nobody is in danger
constexpr Vec3 BEFORE_FIRST{-1.45f, 0, 0.65f};            // who stands on the bag sees past him to pitcher and batter

Vec3 bag(int base) { return Vec3(BAGS[size_t(base)]); }

}  // namespace

bool MatchPickoff::available(int base) const {
    return base >= 1 && base <= 3 && _match.active && !_match.frozen && !active() &&
           _match.mode == UserMode::pitching && _match.phase == MatchPhase::ready &&
           _match.plate_cycle->play_ball_ready() && _match.rules.bases[size_t(base) - 1] >= 0 &&
           _match.stage.pitching.phase == Pitching::Phase::ready;
}

void MatchPickoff::advance_ready() {
    std::map<int, Vec3>& posts = _match.field->posts;
    posts.clear();
    if (_match.mode == UserMode::running) {
        const RunnerRecord* man = _match.rules.runner(_match.runners->human_runner_id);
        if (man && man->base == 1) posts[slots::FIRST] = bag(1) + BEFORE_FIRST;
        if (man && man->base == 3) posts[slots::THIRD] = bag(3) + BEFORE_FIRST * Vec3(-1, 1, 1);
    }
    if (_match.mode != UserMode::pitching) return;
    for (int base = 1; base <= 3; ++base) {
        if (!_match.runners->ai_runners.contains(_match.rules.bases[size_t(base) - 1])) continue;
        const int slot = _match.field->throws.receiver_for(base);
        if (slot > slots::PITCHER) posts[slot] = cover_places::feet(base);
    }
}

bool MatchPickoff::start(int base) {
    if (!available(base) || !_match.rules.begin_pickoff()) return false;
    _match.controls->clear(true);
    _match.pitch = {};
    _attempt = {.base = base, .receiver = _match.field->throws.receiver_for(base), .startled = {}};
    stage = Stage::step;
    _match.stage.batting.moves_ball = false;
    _match.begin_play({.origin = PlayFacts::Origin::pickoff, .outs_before = _match.rules.outs, .fair = true},
                      slots::PITCHER);
    _match.field->posts = {{_attempt.receiver, cover_places::feet(base)}};
    _match.stage.walker.keep_ball();
    for (auto& [id, runner] : _match.runners->ai_runners) {
        const RunnerRecord* man = _match.rules.runner(id);
        if (!man || !man->running() || man->base < 1) continue;
        const Vec3 off = runner.body->world_position() - bag(man->base);
        const bool leans = glm::dot(runner.body->velocity(), normalized_or(off, Vec3(0.0f))) > LEANS;
        runner.body->stop();
        runner.goal = 0;
        if (std::hypot(off.x, off.z) <= OFF_BAG) continue;
        _match.facts.report({.kind = FieldFact::Kind::leave, .time = _match.age, .runner = id});
        _attempt.startled[id] = {_match.rng.range(SEES_IT, SEES_IT + SLOWER), leans};
    }
    _match.say(format("%d루 견제", base), 0.7);
    return true;
}

void MatchPickoff::advance(double dt) {
    if (!active()) return;
    _attempt.clock += dt;
    _send_runners_back();
    if (stage != Stage::step) return;
    _match.stage.walker.guide(_attempt.clock < STEPS_OFF ? STEP_BACK : Vec2(0.0f));
    if (_attempt.clock >= STEPS_OFF) _throw();
}

// As soon as his body can: he may still be getting off the rubber.
void MatchPickoff::_throw() {
    Player& body = _match.stage.walker;
    body.clear_input();
    if (body.play_throw(bag(_attempt.base) + Vec3(0, 1.1f, 0), {.release_in = TO_RELEASE})) stage = Stage::throwing;
}

void MatchPickoff::_send_runners_back() {
    for (auto& [id, runner] : _match.runners->ai_runners) {
        const RunnerRecord* man = _match.rules.runner(id);
        const auto found = _attempt.startled.find(id);
        if (found == _attempt.startled.end() || _attempt.clock < found->second.until || !man || !man->running())
            continue;
        runner.goal = man->base;
        runner.body->run_to(man->base, true);
        runner.body->startled = found->second.leans;
        _attempt.startled.erase(found);
    }
}

bool MatchPickoff::released(const Vec3& hand) {
    if (stage != Stage::throwing) return false;
    stage = Stage::flight;
    _match.stage.walker.walk_out_of_throw();
    _match.field->throws.launch_throw({.from = hand, .receiver = _attempt.receiver, .base = _attempt.base,
                                       .speed = SPEED * _match.stats.arm, .target = {}, .feet = {}});
    return true;
}

void MatchPickoff::settle(double dt) {
    const FieldPlay& defence = _match.field->play;
    const bool over = stage == Stage::flight && defence.possession >= 0 && !_match.facts.danger();
    _attempt.settled = over ? _attempt.settled + dt : 0;
    if (_attempt.settled < SETTLED) return;
    const bool out = _match.rules.outs > _match.play.outs_before;
    _match.ending->end_play(out ? PlayResult::picked_off : PlayResult::back_in_time);
}

void MatchPickoff::finish() {
    if (!active()) return;
    stage = Stage::none;
    _match.stage.walker.guide(Vec2(0.0f));
}
