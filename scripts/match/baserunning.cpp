#include "scripts/match/baserunning.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/defence/baserunning_read.h"
#include "scripts/defence/defense_assignments.h"
#include "scripts/defence/match_field.h"
#include "scripts/defence/match_runners.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double STEAL_FROM_FIRST = 0.18, STEAL_FROM_SECOND = 0.08;  // chance a pitch, where he can make it
constexpr double STEAL_AT = 0.35, AGAINST_PERSON = 0.65;  // s of the windup: a person has to see him first
constexpr double PITCH_AND_GRIP = 2.27;             // s until the catcher's throw leaves
constexpr double FARTHER_OFF_SECOND = 1.4;          // of a lead: nobody holds him there
constexpr double WIDENS_AT = 0.75, WIDENED_BY = 4.2;  // s of the windup, m: everybody's lead, ready to run
constexpr double START = 7.2, ON_HIS_WAY = 5.6;  // m/s²: of a batter or thief, of one who only now makes up his mind
constexpr double BAT_GONE = 0.15;                    // s after the hit
constexpr double READ_AGAIN = 0.15;                  // s
constexpr double SEES_A_FLY = 0.6;                   // s
constexpr double HIGH = 8;                           // m/s upwards, of a fly
constexpr double SWING_ENDS = 0.2;                   // s after the hit: then the batter runs
constexpr double SHORTEST_LEAD = 1.3, LONGEST_LEAD = 3.1;  // m
constexpr double AT_CONTACT = 1;                     // s: with two out nobody waits to see where the ball goes
// s before the ball: on his way or ready to run, from his bag; home, where an out costs most, but with two out.
constexpr double SPARES = -0.1, CAREFUL = 0.65, SAFE_HOME = 0.2, SENT_HOME = -0.3;
constexpr double MAKES_TWO = 0.05;                   // so of a batter, to second
constexpr double CATCHES_BREATH = 0.8;               // s after a play
constexpr double JOGS_BACK = 4.5;                    // m/s
constexpr double TAG_NEAR = 8;                       // m from a glove with the ball
constexpr int NOBODY = -1;                           // no runner has this id or one below
constexpr double LOOKS_ON = 3;                       // s beyond first, while an outfielder has the ball in his hands
constexpr double TURNS_BACK_WITHIN = 0.34;           // of his way

double spares(const RunnerRecord& man, int next, int outs) {
    if (next == HOME) return outs >= 2 ? SENT_HOME : SAFE_HOME;
    if (man.start_base != 0) return SPARES;
    return next == 3 ? baserunning_read::THIRD_IS_SURE : MAKES_TWO;
}

double from_bag(const Vec3& at, int base) { return flat_distance(at, Vec3(BAGS[size_t(base)])); }

}  // namespace

void Baserunning::plan_steals() {
    _scene.pitch.steal_goals.clear();
    for (const auto& [id, man] : _scene.rules.runners) {
        if (!_runners.ai_runners.contains(id) || !man.running() || !man.on_base || man.base < 1 || man.base > 2)
            continue;
        if (_scene.rules.bases[size_t(man.base)] >= 0) continue;
        const double chance = (man.base == 1 ? STEAL_FROM_FIRST : STEAL_FROM_SECOND) * steal_factor;
        if (_scene.rng.uniform() < chance && _may_steal(id, man.base + 1)) _scene.pitch.steal_goals[id] = man.base + 1;
    }
}

// Against a pitch and the throw to that base: only a fast man with a good lead is there in time.
bool Baserunning::_may_steal(int id, int base) const {
    const auto at = _runners.where(id);
    const double way = from_bag(at->position, base) - 0.25;
    const double thrown = flat_distance(BAGS[HOME], BAGS[size_t(base)]);
    const double ball = PITCH_AND_GRIP + thrown / baserunning_read::throw_speed(thrown, false);
    return defense_assignments::run_time(way, 0, at->top_speed, START) < ball;
}

// Until now nobody minded where they stood.
void Baserunning::begin_play() {
    _read = {};
    if (_scene.play.origin == PlayFacts::Origin::pickoff) return;
    for (const int id : _in_order()) {
        const RunnerRecord& man = *_scene.rules.runner(id);
        if (!man.on_base || _runners.on_bag(id, man.base)) continue;
        _scene.facts.report({.kind = FieldFact::Kind::leave, .time = _scene.age, .runner = id});
    }
}

// --- the batter becomes a runner

void Baserunning::start_batter(const Vec3& box) {
    const int id = _scene.plate.batter;
    MatchRunner& body = *_runners.spawn(id, box).body;
    body.accel = START;
    body.top_speed = std::min(body.top_speed, slow_batter);
    body.face(Vec3(BAGS[1]));
    body.visible = false;
    _blend = {id, _scene.age, _batting.body->rotation().y};
}

void Baserunning::_blend_batter() {
    if (_blend.runner < 0) return;
    BatterActor& batter = *_batting.body;
    const auto found = _runners.ai_runners.find(_blend.runner);
    const double age = _scene.age - _blend.began, share = BatterActor::into_run(age);
    if (found == _runners.ai_runners.end() || share >= 1) {
        batter.visible = false;
        if (found != _runners.ai_runners.end()) found->second.body->visible = true;
        _blend.runner = -1;
        return;
    }
    const MatchRunner& runner = *found->second.body;
    batter.set_world_position(runner.world_position());
    batter.set_rotation({0, lerp_angle(_blend.yaw, runner.rotation().y + PI, share), 0});
    std::vector<BonePose> poses = runner.skeleton->poses();
    blend_from(batter.skeleton->poses(), poses, share);
    batter.skeleton->set_poses(poses);
    if (batter.bat && age > BAT_GONE) batter.bat->visible = false;
}

// --- what to do

void Baserunning::_read_fly() {
    if (_scene.play.ground_touched || _scene.play.fly_caught) return;
    if (_scene.phase_age < _read.next) return;
    _read.next += READ_AGAIN;
    std::vector<DVec3> at, velocities;
    for (int slot = 0; slot < 9; ++slot) {
        at.emplace_back(_field.position(slot));
        velocities.emplace_back(_field.person(slot) ? Vec3(0.0f) : _field.actors[size_t(slot)]->velocity);
    }
    const BallState& ball = _scene.active_ball->state;
    _read.may_break = baserunning_read::safe_to_break(ball, at, velocities, _field.top_speed);
    if (std::exchange(_read.seen, true)) return;
    for (int base = 1; base <= 2; ++base) _read.leads[size_t(base)] = baserunning_read::safe_lead(ball, base);
    _read.third_after_catch = baserunning_read::third_after_catch(ball);
    if (ball.v.y < HIGH && !_field.plan.infielder_can_catch_normally(ball)) return;
    for (auto& [id, runner] : _runners.ai_runners) runner.body->widen_lead(0);
}

bool Baserunning::_past_infield() const {
    const FieldPlay& play = _field.play;
    const int fetched_by = play.possession >= 0 ? play.possession : play.chase.selected;
    return _scene.batted() && !play.throwing && slots::outfield(fetched_by);
}

// A batter who has come to first with a hit makes his turn, and sees whether there is more in it.
bool Baserunning::_looks_to_second(const RunnerRecord& man) const {
    return man.start_base == 0 && man.base == 1 && _runners.heading_for(man.id) <= 1 &&
           _scene.phase == MatchPhase::live && !_scene.play.fly_caught && _past_infield() &&
           _field.play.gather < LOOKS_ON;
}

// He waits on his bag for the catch, and goes on after it.
bool Baserunning::_tags_up(const RunnerRecord& man) const {
    return man.base == 3 || (man.base == 2 && _read.third_after_catch);
}

// Under a fly that may fall: as far as he can come back from, but who tags up.
bool Baserunning::_goes_part_way(const RunnerRecord& man) const {
    if (_looks_to_second(man)) {
        const int next = _next_target(man);
        return next == 0 || (next > man.base && _taken(next, man.id));
    }
    const bool flies = _scene.phase == MatchPhase::live && _scene.batted() && !_scene.play.ground_touched &&
                       !_scene.play.fly_caught;
    if (!flies || _scene.rules.outs >= 2 || man.base < 1 || _tags_up(man) || man.base != man.start_base) return false;
    if (man.retouch_required || _scene.pitch.steals.contains(man.id)) return false;
    return _read.leads[size_t(man.base)] > 0 && !_read.may_break;
}

// Ready to go either way while nobody has the ball. Under a fly who tags up goes back.
bool Baserunning::_keeps_lead(const RunnerRecord& man) const {
    const bool live = _scene.phase == MatchPhase::live && _scene.batted();
    const bool loose = _field.play.possession < 0 && !_field.play.throwing;
    return live && loose && !man.retouch_required && _runners.ai_runners.at(man.id).body->leads() &&
           (!_tags_up(man) || _scene.play.ground_touched);
}

void Baserunning::_go_part_way(const RunnerRecord& man) {
    constexpr double JOGS = 6.5, SLOWS = 2, THERE = 0.2, GOES_ON = 1;  // m/s, 1/s, m, m
    constexpr double TURN = 6;                                         // m that a batter runs on from first
    MatchRunners::Computer& runner = _runners.ai_runners.at(man.id);
    MatchRunner& body = *runner.body;
    const double lead = man.start_base == 0 ? TURN : _read.leads[size_t(man.base)];
    const double left = lead - from_bag(body.world_position(), man.base);
    const bool runs = body.running && body.bag() == man.base + 1;
    runner.goal = 0;
    if (!runs && left > GOES_ON) {
        const double start = _scene.instant(0);
        if (man.on_base) _scene.facts.report({.kind = FieldFact::Kind::leave, .time = start, .runner = man.id});
        _scene.facts.report({.kind = FieldFact::Kind::protection, .time = start, .runner = man.id});
        body.accel = ON_HIS_WAY;
        body.run_to(man.base + 1, false);
    } else if (body.running && left < THERE) {
        body.stop();
    }
    body.pace = clamp(SLOWS * left, 0.3, JOGS);
}

std::vector<int> Baserunning::_in_order() const {
    std::vector<const RunnerRecord*> men;
    for (const auto& [id, computer] : _runners.ai_runners) {
        if (const RunnerRecord* man = _scene.rules.runner(id); man && man->running()) men.push_back(man);
    }
    std::ranges::sort(men, {}, [](const RunnerRecord* man) { return std::pair(-man->start_base, man->id); });
    std::vector<int> ids;
    for (const RunnerRecord* man : men) ids.push_back(man->id);
    return ids;
}

bool Baserunning::_taken(int base, int by_other_than) const {
    if (base < 1 || base > 3) return false;
    return std::ranges::any_of(_scene.rules.runners, [&](const auto& entry) {
        const auto& [id, man] = entry;
        if (id == by_other_than || !man.running()) return false;
        const int goal = _runners.heading_for(id);
        return goal == base || (man.base == base && goal <= base);
    });
}

int Baserunning::_next_target(const RunnerRecord& man) const {
    const int goal = _runners.heading_for(man.id);
    if (man.retouch_required) return std::max(man.tagup_base, man.base - 1);
    if (_scene.play.ground_touched && man.force_target > 0 && man.base > 0) return man.force_target;
    if (!man.on_base && man.base > 0 && goal == man.base) return goal;
    if (!_scene.batted() || _scene.phase != MatchPhase::live) {
        const auto steal = _scene.pitch.steal_goals.find(man.id);
        const bool steals = steal != _scene.pitch.steal_goals.end() && steal->second > man.base;
        const double starts = _field.person(slots::CATCHER) ? AGAINST_PERSON : STEAL_AT;
        if (steals && _batting.clock > starts) return steal->second;
        if (_scene.phase != MatchPhase::live) return 0;
    }
    if (man.base == 0) return _scene.phase_age < SWING_ENDS ? 0 : 1;
    if (_scene.play.ground_touched) {
        if (goes_on_contact && man.base == 3) return HOME;
        const bool on_contact = _scene.batted() && _scene.rules.outs >= 2 && man.base == man.start_base;
        if (on_contact && _scene.phase_age < AT_CONTACT) return man.base + 1;
        if (_goes_with_grounder(man)) return man.base + 1;
    } else if (!_scene.play.fly_caught && _scene.batted()) {
        if (_scene.rules.outs >= 2) return std::min(man.base + 1, HOME);
        if (_read.may_break) return man.base + 1;
        const bool stole = _scene.pitch.steals.contains(man.id) && !man.on_base;
        return stole && _scene.phase_age > SEES_A_FLY ? man.base : 0;
    }
    // By himself: only from where he stands or waited for a fly, and when the ball will be later.
    const MatchRunner& body = *_runners.ai_runners.at(man.id).body;
    if ((!man.on_base && goal != 0) || body.lies()) return 0;
    const int next = man.base + 1;
    const DVec3 at(body.world_position());
    const double run = baserunning_read::runner_eta(at, body.speed, BAGS[size_t(next)], body.top_speed) + 0.18;
    const bool waited = next == HOME && _scene.play.fly_caught;
    const bool ready = _scene.batted() && (!man.on_base || waited);
    const double spare = spares(man, next, _scene.rules.outs);
    return run + (ready ? spare : std::max(spare, CAREFUL)) < _field.throws.arrival_time(next) ? next : 0;
}

// The out is made at first, and from there the ball is too late for him: from second when it goes to the right side,
// from third when it goes up the middle.
bool Baserunning::_goes_with_grounder(const RunnerRecord& man) const {
    const FieldPlay& play = _field.play;
    if (!_scene.batted() || play.touched || man.base != man.start_base || _scene.rules.outs >= 2) return false;
    const int after = play.chase.selected;
    return man.base == 2 ? after == slots::FIRST || after == slots::SECOND
                         : man.base == 3 && (after == slots::SECOND || after == slots::SHORT);
}

bool Baserunning::_should_retreat(const RunnerRecord& man) const {
    const int goal = _runners.heading_for(man.id);
    if (goes_on_contact && man.base == 3) return false;
    if (goal <= man.base || man.base == 0 || man.on_base || man.force_target > 0 || man.retouch_required) return false;
    const FieldPlay& play = _field.play;
    if (play.possession < 0 && !(play.throwing && play.throw_base == goal)) return false;
    if (_taken(man.base, man.id)) return false;
    const auto at = _runners.where(man.id);
    const double run = from_bag(at->position, man.base), left = from_bag(at->position, goal);
    if (run > TURNS_BACK_WITHIN * (run + left)) return false;
    return _field.throws.arrival_time(goal) < left / at->top_speed - 0.45 &&
           run / at->top_speed + 0.35 + 0.2 < _field.throws.arrival_time(man.base);
}

// Whether he goes on from a base that he reaches now or in a moment.
bool Baserunning::_extra_base(const RunnerRecord& man, int reached) const {
    if (!_scene.batted() || _scene.play.fly_caught || reached < 1 || reached > 3) return false;
    if (man.out || man.retouch_required) return false;
    if (!_scene.play.ground_touched && _scene.rules.outs < 2) return false;
    const int next = reached + 1;
    if (_field.play.throwing && _field.play.throw_base == next) return false;
    if (_taken(next, man.id)) return false;
    const auto at = _runners.where(man.id);
    const double until_there = from_bag(at->position, reached) / std::max(at->speed, 1.0);
    const DVec3 &from = BAGS[size_t(reached)], &to = BAGS[size_t(next)];
    const double run = baserunning_read::runner_eta(from, at->speed, to, at->top_speed) + 0.12;
    return until_there + run + spares(man, next, _scene.rules.outs) < _field.throws.arrival_time(next);
}

void Baserunning::_decide(int id) {
    const RunnerRecord& man = *_scene.rules.runner(id);
    if (_goes_part_way(man)) return _go_part_way(man);
    const int goal = _runners.ai_runners.at(id).goal;
    int target = _next_target(man);
    if (target == 0) target = goal;
    if (_should_retreat(man)) target = man.base;
    if (!man.retouch_required && target != man.force_target && target != man.base && _taken(target, id)) target = 0;
    const bool waits_to_steal = _scene.phase == MatchPhase::pitch && _scene.pitch.steal_goals.contains(id);
    const bool stays = waits_to_steal || _keeps_lead(man);
    if (target == 0 && !man.on_base && man.base > 0 && !stays) target = man.base;  // nobody stays between two
    if (target != 0 && target != goal) run_to(id, target);
    else if (target == 0 && goal != 0) _runners.ai_runners.at(id).goal = 0;
    const bool turned = man.start_base == 0 && man.base > 0 && target == man.base && !man.on_base;
    if (turned) _runners.ai_runners.at(id).body->pace = _tag_comes(id) ? INFINITY : JOGS_BACK;
}

void Baserunning::run_to(int id, int base) {
    const RunnerRecord& man = *_scene.rules.runner(id);
    MatchRunners::Computer& runner = _runners.ai_runners.at(id);
    const double start = _scene.instant(0);
    if (!_scene.batted() && base <= man.base) _scene.pitch.steal_goals.erase(id);
    if (_scene.phase == MatchPhase::pitch && base > man.base) _scene.pitch.steals[id] = {man.base, base};
    runner.goal = base;
    runner.body->pace = INFINITY;
    runner.body->accel = man.base == 0 || _scene.pitch.steals.contains(id) ? START : ON_HIS_WAY;
    runner.body->run_to(base, man.base > 0);  // through first runs only who comes from home
    if (man.on_base) _scene.facts.report({.kind = FieldFact::Kind::leave, .time = start, .runner = id});
    if (base >= 2) _scene.facts.report({.kind = FieldFact::Kind::protection, .time = start, .runner = id});
}

// --- and doing it

std::map<int, SpacingLimit> Baserunning::spacing(double dt) const {
    std::vector<SpacingRow> rows;
    for (const auto& [id, man] : _scene.rules.runners) {
        const auto at = _runners.where(id);
        if (!at || man.out || !man.live_runner) continue;
        const bool human = id == _runners.human_runner_id;
        const int goal = _runners.heading_for(id);
        if (man.scored && goal == 0) continue;
        rows.push_back({.id = id, .position = DVec3(at->position), .direction = DVec3(at->velocity),
                        .velocity = DVec3(at->velocity), .top_speed = at->top_speed, .goal = goal, .base = man.base,
                        .start_base = man.start_base, .on_base = man.on_base, .force = man.force_target,
                        .retouch = man.retouch_required, .human = human,
                        .moving = !human && _runners.ai_runners.at(id).body->running, .scored = man.scored,
                        .lane = human ? DVec3(0.0) : DVec3(_runners.ai_runners.at(id).body->lane())});
    }
    for (const MatchFielder* fielder : _field.actors) {
        if (!fielder->person) continue;
        rows.push_back({.id = NOBODY - fielder->slot, .position = DVec3(_field.position(fielder->slot)),
                        .fielder = true});
    }
    return runner_spacing::solve(rows, dt);
}

void Baserunning::advance(double dt) {
    const bool live = _scene.phase == MatchPhase::live;
    if (live && _scene.batted()) _read_fly();
    const std::vector<int> ids = _in_order();
    if (_scene.phase == MatchPhase::pitch && _batting.clock > WIDENS_AT) {
        for (const int id : ids) _runners.ai_runners.at(id).body->widen_lead(WIDENED_BY);
    }
    if (_scene.play.origin != PlayFacts::Origin::pickoff) {
        for (const int id : ids) _decide(id);
    }
    const auto limits = spacing(dt);
    for (const int id : ids) {
        // A touch that is ruled on at once may take a body away.
        if (_runners.ai_runners.contains(id) && limits.contains(id)) _move(id, dt, limits.at(id));
    }
    _blend_batter();
    _runners.advance_leaving(dt);
}

bool Baserunning::_tag_comes(int id) const {
    if (_scene.play.origin == PlayFacts::Origin::pickoff) return true;  // he dives back as soon as he sees it
    const FieldPlay& play = _field.play;
    const MatchRunners::Computer& runner = _runners.ai_runners.at(id);
    if (play.throwing && play.throw_base == runner.goal) return true;
    if (play.possession < 0) return false;
    return flat_distance(_field.position(play.possession), runner.body->world_position()) < TAG_NEAR;
}

void Baserunning::_move(int id, double dt, const SpacingLimit& limit) {
    MatchRunners::Computer& runner = _runners.ai_runners.at(id);
    MatchRunner& body = *runner.body;
    const RunnerRecord& man = *_scene.rules.runner(id);
    body.threatened = runner.goal != 0 && _tag_comes(id);
    body.shares = std::ranges::any_of(_scene.rules.runners, [&](const auto& other) {
        return other.first != id && other.second.running() && other.second.on_base && other.second.base == runner.goal;
    });
    // Too late to brake: he makes up his mind now.
    const double left = body.bag_distance - body.travelled;
    if (runner.goal > man.base && !body.rounds && !body.lies() && left < body.speed * body.speed / 13 + 0.3) {
        body.rounds = _extra_base(man, runner.goal);
    }
    if (man.base == 0 && runner.goal == 1 && _past_infield()) body.swing_wide();
    const std::optional<double> touched = body.advance(dt, limit.max_distance, Vec3(limit.lane_offset));
    if (!touched || runner.goal == 0) return;
    const int base = std::exchange(runner.goal, 0);
    const bool goes_on = body.rounds && !_taken(base + 1, id);
    _runners.physical_bases[id] = base;
    _scene.facts.report({.kind = FieldFact::Kind::touch,
                         .time = _scene.instant(0) + *touched,
                         .runner = id,
                         .base = base,
                         .is_protected = base == 1 && man.base == 0});
    if (!goes_on || !_runners.ai_runners.contains(id)) return;
    runner.goal = base + 1;
    body.run_to(base + 1, true);
    _scene.facts.report({.kind = FieldFact::Kind::leave, .time = _scene.age, .runner = id});
    _scene.facts.report({.kind = FieldFact::Kind::protection, .time = _scene.age, .runner = id});
}

// Back to their bases, should a play have ended before they were there; then a lead for the next pitch.
void Baserunning::idle(double dt) {
    for (auto& [id, runner] : _runners.ai_runners) {
        const RunnerRecord* man = _scene.rules.runner(id);
        const bool there = man && runner.body->bag() == man->base && runner.body->reached_bag;
        if (man && man->base > 0 && !there && !runner.body->running) runner.body->run_to(man->base, false);
        runner.body->widen_lead(0);
        runner.goal = 0;
        runner.body->threatened = false;
        if (_scene.phase == MatchPhase::between && _scene.phase_age < CATCHES_BREATH) runner.body->settle();
        else if (runner.body->waits()) {
            const double lead = _scene.rng.range(SHORTEST_LEAD, LONGEST_LEAD);
            runner.body->lead_off(runner.body->bag() == 2 ? FARTHER_OFF_SECOND * lead : lead);
        }
        runner.body->advance(dt);
    }
    _runners.advance_leaving(dt);
}
