/*
 * Walks or runs everybody to the bases the rules have given them once the ball is dead. begin
 * turns each man's record into a route, the list of bases still to touch, and advance moves the
 * computer's runners along it. touch strikes off one base at a time and tells the rules of the
 * last. After a walk or a hit by pitch the batter's route waits until his scene at the plate is
 * completed. The play ends when no route is left and no scene is active.
 */
#include "scripts/match/base_awards.h"

#include <algorithm>
#include <utility>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/runner_role.h"

using namespace engine;

namespace {

constexpr double WALK = 3.2;  // m/s, to a base that nobody contests

}  // namespace

void BaseAwards::begin(PlayResult result, const std::optional<Vec3>& touched) {
    routes.clear();
    _result = result;
    _match.field->stop();
    if (_match.field->play.possession < 0) _match.active_ball->hide_ball();  // who has it keeps it
    _match.enter(MatchPhase::award);
    const bool batter_waits = _present(touched);
    _waiting = batter_waits ? _match.plate.batter : -1;
    _pace = batter_waits ? WALK : INFINITY;
    // A copy, because _send calls touch_base on the same rules while the loop runs.
    const RunnerMap runners = _match.rules.runners;
    for (const auto& [id, man] : runners) {
        if (man.out || !man.live_runner || man.base == 0) continue;
        if (!man.scored) _match.runners->call_back(id);
        const std::vector<int> route = _route(man);
        if (id == _waiting) routes[id] = route;
        else _send(man, route);
    }
    const std::string words = words_for(result);
    const bool user_runs = routes.contains(_match.runners->human_runner_id);
    _match.say(batter_waits || touched || !user_runs ? words : words + "  베이스로!", 999);
    _end_if_done();
}

// Returns whether the batter has to wait for his scene, which is so when he is given first. A
// touch with another result shows body_contact but holds nobody up; with neither there is no
// scene.
bool BaseAwards::_present(const std::optional<Vec3>& touched) {
    using enum AwardPresentation::Kind;
    const bool to_first = _result == PlayResult::walk || _result == PlayResult::hit_by_pitch;
    if (!touched && !to_first) return false;
    _match.stage.batting.award->begin(!touched ? walk : to_first ? hit_by_pitch : body_contact, touched);
    return to_first;
}

// Counts from the last base he touched, or his start base if none is known: from 1 to 3 gives 2,
// 3, and from 3 back to 1 gives 2, 1. A man already there gets his own base, so the route is never
// empty and front() has something to give.
std::vector<int> BaseAwards::_route(const RunnerRecord& man) const {
    const auto known = _match.runners->physical_bases.find(man.id);
    int base = known == _match.runners->physical_bases.end() ? man.start_base : known->second;
    std::vector<int> route;
    while (base != man.base) route.push_back(base += base < man.base ? 1 : -1);
    if (route.empty()) route.push_back(man.base);
    return route;
}

void BaseAwards::_send(const RunnerRecord& man, const std::vector<int>& route) {
    MatchRunners& runners = *_match.runners;
    if (man.scored && !runners.where(man.id)) return;  // he is home already
    if (_match.own_runner(man) && runners.human_runner_id != man.id) {
        runners.stand_user(man);  // he had come home before the ball went foul
        _match.take_role(UserMode::running);
    }
    if (!runners.where(man.id)) {
        MatchRunner& body = *runners.spawn(man.id, Vec3(BAGS[size_t(man.start_base)])).body;
        if (man.start_base > 0) body.stand_on(man.start_base);  // he had come home, and is where he belongs
    }
    auto next = route.begin();
    const auto computer = runners.ai_runners.find(man.id);
    // Bags he already stands on are struck off as touched, unless he is a computer's runner with a
    // goal.
    const bool leaves = computer != runners.ai_runners.end() && computer->second.goal != 0;
    while (!leaves && next != route.end() && runners.on_bag(man.id, *next)) runners.physical_bases[man.id] = *next++;
    if (next == route.end()) {
        if (man.base < HOME) _match.rules.touch_base(man.id, man.base, _match.age);
        return;
    }
    routes[man.id] = {next, route.end()};
    _lead(man.id);
}

void BaseAwards::_lead(int id) {
    const auto runner = _match.runners->ai_runners.find(id);
    if (runner == _match.runners->ai_runners.end()) return;  // the user finds his way himself
    const std::vector<int>& route = routes.at(id);
    MatchRunner& body = *runner->second.body;
    runner->second.goal = route.front();
    body.threatened = false;
    body.pace = _pace;
    body.run_to(route.front(), false);
    body.rounds = route.size() > 1;
}

void BaseAwards::_release_batter() {
    // _waiting is cleared first, so he is released once. From here on he needs a body like the
    // others, or advance drops his route.
    const int id = std::exchange(_waiting, -1);
    if (_match.own_runner(*_match.rules.runner(id))) {
        _match.stage.batting.award->finish();
        return _match.runner->run();
    }
    BatterActor& batter = *_match.stage.batting.body;
    MatchRunner& body = *_match.runners->spawn(id, batter.world_position()).body;
    body.set_rotation({0, batter.rotation().y - float(PI), 0});
    body.loco.transition.begin(*batter.skeleton, 0.4);
    batter.visible = false;
    _match.stage.batting.award->finish();
    _lead(id);
}

// The pitch that hit him gave him no base; it may have been his third strike.
void BaseAwards::_dismiss_batter() {
    _match.stage.batting.award->finish();
    const RunnerRecord* man = _match.rules.runner(_match.plate.batter);
    if (man && man->out && _match.mode == UserMode::batting) _match.runner->walk_back();
}

void BaseAwards::advance(double dt) {
    AwardPresentation& scene = *_match.stage.batting.award;
    if (scene.active && scene.completed) {
        if (_waiting >= 0) _release_batter();
        else _dismiss_batter();
    }
    const auto limits = _match.baserunning->spacing(dt);
    // Touches are gathered first and handled after the loop, since touch may send a runner off and
    // so change the runners being gone through.
    std::vector<std::pair<int, int>> touched;
    for (auto& [id, runner] : _match.runners->ai_runners) {
        const auto limit = limits.find(id);
        const bool free = limit == limits.end();
        const auto at = runner.body->advance(dt, free ? INFINITY : limit->second.max_distance,
                                             free ? Vec3(0.0f) : Vec3(limit->second.lane_offset));
        if (at && routes.contains(id)) touched.emplace_back(id, routes.at(id).front());
    }
    for (const auto& [id, base] : touched) touch(id, base);
    _match.runners->advance_leaving(dt);
    if (const auto user = routes.find(_match.runners->human_runner_id); user != routes.end()) {
        const int next = user->second.front();
        const std::string words = words_for(_result);
        _match.say(words + " · " + (next == HOME ? "홈으로" : format("%d루로", next)), 0.25);
    }
    // A man whose body is gone can touch nothing more, and his route would keep the play from
    // ending. The waiting batter is spared: he gets his body only on release.
    std::erase_if(routes, [&](const auto& entry) {
        return entry.first != _waiting && !_match.runners->where(entry.first);
    });
    _end_if_done();
}

// Only the next base of the route counts; a touch of another is ignored. On the route 2, 3, second
// just leads him on, and third is reported to the rules. Home is not reported: there a computer's
// runner is sent off and the user comes home.
void BaseAwards::touch(int id, int base) {
    const auto route = routes.find(id);
    if (route == routes.end() || route->second.front() != base) return;
    _match.runners->physical_bases[id] = base;
    route->second.erase(route->second.begin());
    if (!route->second.empty()) return _lead(id);
    routes.erase(route);
    if (base < HOME) _match.rules.touch_base(id, base, _match.age);
    if (const auto runner = _match.runners->ai_runners.find(id); runner != _match.runners->ai_runners.end()) {
        runner->second.goal = 0;
        runner->second.body->pace = INFINITY;
        if (base == HOME) _match.runners->send_off(id);
    } else if (base == HOME) {
        _match.runner->come_home();
    } else {
        _match.runners->runner->begin_on_base(base);
    }
}

void BaseAwards::_end_if_done() {
    if (routes.empty() && !_match.stage.batting.award->active) _match.ending->end_play(_result);
}
