#include "scripts/defence/field_throws.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/defence/baserunning_read.h"
#include "scripts/defence/defense_assignments.h"
#include "scripts/defence/match_field.h"
#include "scripts/referee/slots.h"

using engine::DVec3, engine::Vec3;

namespace {

const DVec3& bag(int base) { return BAGS[size_t(base)]; }

constexpr double LOST = -0.2;      // s: the runner is safe there by so much
constexpr double HOPES = 0.8, HOPES_FAR_OUT = 1.2;  // s that the ball may be late, and is thrown there all the same
constexpr double KEPT = 0.35;      // of the score: a throw that has begun is worth that much more
constexpr double SURE = 0.4;       // s before the runner
constexpr double LEADS = 0.25, FOR_TWO = 0.5;  // of the score: somebody is kept from the next base; another out follows
constexpr double SHORT_OF_BASE = 8; // m: there a throw to it is for a relay man
constexpr double TURNS = 0.58;     // s from his glove until the ball leaves for a second out
constexpr double SURE_TAG = 0.22;  // s that a tag takes longer than a foot on the bag

}  // namespace

void FieldThrows::begin() {
    _wind_up = {};
    _request = {};
    _next_request = -INFINITY;
}

MatchFielder& FieldThrows::_actor(int slot) const { return *_field.actors[size_t(slot)]; }

int FieldThrows::_user() const {
    const int slot = _field.scene.user_position;
    const HumanFielder* person = _field.scene.is_user_defender(slot) ? _field.person(slot) : nullptr;
    return person && person->fields() ? slot : -1;
}

// --- who takes it

int FieldThrows::receiver_for(int base) const {
    const int holder = _field.play.possession, user = _user();
    const bool computer = holder >= 0 && !_field.person(holder);
    if (computer && flat_distance(_field.position(holder), bag(base)) <= 1.65) return holder;

    // A friend far from the plate is nobody to throw to: his own machine moves him.
    const auto strayed = [&](int slot) {
        return slot != user && _field.person(slot) && flat_distance(_field.position(slot), bag(base)) > 3.0;
    };
    const int own = support_plan::keeper(base, holder), cover = _field.support_plan.covers[size_t(base)];
    if (user >= 0 && cover == user) return user;
    if (own == holder && holder != user && !strayed(holder)) return holder;

    const int receiver = cover >= 0 ? cover : own;
    if (receiver == user) return _field.contacts.base_of(user) == base ? user : -1;
    if (!strayed(receiver)) return receiver;
    int nearest = -1;
    for (int slot = slots::FIRST; slot < slots::COUNT; ++slot) {
        if (_field.person(slot)) continue;
        const double distance = flat_distance(_field.position(slot), bag(base));
        if (nearest < 0 || distance < flat_distance(_field.position(nearest), bag(base))) nearest = slot;
    }
    return nearest;
}

// --- which out is worth it

bool FieldThrows::short_lead(int id) const {
    const RunnerRecord* runner = _field.scene.rules.runner(id);
    if (!runner || runner->on_base || runner->out || runner->base < 1 || runner->base > 3 || runner->retouch_required ||
        !runner->missed.empty() || runner->force_target > 0) return false;
    const auto where = _field.runners.where(id);
    return where && flat_distance(where->position, bag(runner->base)) <= 3.25;
}

ThrowChoice FieldThrows::choose() const {
    const MatchScene& scene = _field.scene;
    const int holder = _field.play.possession;
    // After the third out an appeal is only worth a run that it takes back.
    const bool over = scene.rules.outs >= 3 && scene.rules.projected_score() == scene.rules.score;
    if (holder < 0 || over) return {};
    const bool computer = !_field.person(holder);
    if (computer && scene.play.origin == PlayFacts::Origin::pickoff) {
        const int runner = _field.runners.nearest_exposed(_field.position(holder));
        if (runner < 0) return {};
        return {.base = scene.rules.runner(runner)->base, .receiver = holder, .runner = runner};
    }
    if (const auto steal = _steal()) return *steal;

    std::optional<ThrowChoice> best, begun;
    const auto value = [&](const ThrowChoice& play) { return worth(play, scene.rules.outs); };
    for (const auto& [id, runner] : scene.rules.runners) {
        const std::optional<ThrowChoice> play = _play_on(runner);
        if (!play) continue;
        if (!best || value(*play) > value(*best)) best = play;
        if (_wind_up.holder == holder && _wind_up.base == play->base && play->margin >= LOST) begun = play;
    }
    if (begun && value(*begun) >= value(*best) - KEPT) best = begun;
    ThrowChoice choice = best.value_or(ThrowChoice{});
    if (!best && slots::outfield(holder)) {
        choice.base = base_ahead();
        choice.receiver = receiver_for(choice.base);
    }
    if (computer && choice.base > 0 && !choice.appeal) _keep_from_going_back(choice);
    return choice;
}

void FieldThrows::_keep_from_going_back(ThrowChoice& choice) const {
    const FieldPlay& play = _field.play;
    const auto where = choice.forced ? std::nullopt : _field.runners.where(choice.runner);
    if (where) {
        choice.rundown = true;
        const Vec3 own = _field.position(play.possession);
        // Who stands behind him, seen from the base, has come too far: the ball would fly past both.
        const bool behind = choice.receiver >= 0 && flat_distance(_field.position(choice.receiver), bag(choice.base)) >
                                                        flat_distance(own, bag(choice.base));
        if (behind || flat_distance(own, where->position) < 4.0) choice.receiver = play.possession;
    }
    if (choice.receiver == play.last_thrower && choice.base == play.last_throw_base) choice.receiver = play.possession;
}

// Long before a person has come so far that he can only mean that base.
static bool runs_towards(const MatchRunners::Where& runner, const DVec3& goal) {
    constexpr double RUNS = 2;  // m/s
    return glm::dot(DVec3(runner.velocity), glm::normalize(flat(goal - DVec3(runner.position)))) > RUNS;
}

// The catcher has a pitch on which somebody runs.
std::optional<ThrowChoice> FieldThrows::_steal() const {
    const MatchScene& scene = _field.scene;
    if (_field.play.possession != 1 || scene.batted()) return std::nullopt;
    ThrowChoice choice;
    for (const auto& [id, attempt] : scene.pitch.steals) {
        const RunnerRecord* runner = scene.rules.runner(id);
        const auto where = _field.runners.where(id);
        if (!runner || runner->out || runner->on_base || short_lead(id) || !where ||
            !runs_towards(*where, bag(attempt.target)) || attempt.target <= choice.base) continue;
        choice = {.base = attempt.target, .runner = id};
    }
    if (choice.base < 2) return std::nullopt;
    choice.receiver = receiver_for(choice.base);
    return choice.receiver >= 0 ? std::optional(choice) : std::nullopt;
}

// A person may walk any way: who leaves first towards home goes back, if anywhere.
static int goal_of(const RunnerRecord& runner, int heading) {
    return heading == 0 || heading == runner.base + 1 ? heading : runner.base;
}

std::optional<ThrowChoice> FieldThrows::_play_on(const RunnerRecord& runner) const {
    if (runner.out || !runner.live_runner || short_lead(runner.id)) return std::nullopt;
    const int appeal = runner.retouch_required ? runner.tagup_base : runner.missed.empty() ? 0 : runner.missed.front();
    if (runner.scored && !appeal) return std::nullopt;
    const MatchScene& scene = _field.scene;
    const int holder = _field.play.possession;
    const auto where = _field.runners.where(runner.id);

    ThrowChoice choice{.runner = runner.id, .appeal = appeal > 0};
    choice.forced = !appeal && runner.force_target > 0;
    if (appeal) choice.base = appeal;
    else if (choice.forced) choice.base = runner.force_target;
    else if (!runner.on_base) choice.base = goal_of(runner, _field.runners.heading_for(runner.id));
    else if (!scene.rules.entitled_to_base(runner.id)) choice.base = runner.base;
    if (choice.base < 1 || (!where && !choice.appeal)) return std::nullopt;
    choice.receiver = receiver_for(choice.base);
    if (choice.receiver < 0) return std::nullopt;

    const DVec3& goal = bag(choice.base);
    const bool tag = !choice.forced && !choice.appeal;
    const double play_time = _play_time(choice) + (tag ? SURE_TAG : 0.0);
    const double runner_time =
        where ? baserunning_read::runner_eta(where->position, where->speed, goal, where->top_speed) : 4.0;
    choice.margin = runner_time - play_time;
    const bool goes_back = where && !choice.forced && choice.base <= runner.base &&
                           glm::dot(where->velocity, flat(Vec3(goal) - where->position)) > 0;
    const bool lost = choice.margin < LOST, hopeless = tag && choice.margin < -HOPES;
    if (((lost && goes_back) || hopeless) && choice.receiver != holder) return std::nullopt;
    if (!choice.appeal) {
        if (choice.receiver != holder && runner_time < 0.4 && choice.margin < -0.7) return std::nullopt;
        if (slots::outfield(holder) && lost) return std::nullopt;
    }
    choice.for_two = choice.forced && scene.rules.outs < 2 && _batter_follows(choice, play_time);
    return choice;
}

// s until he who makes the out there has the ball and a foot on the bag.
double FieldThrows::_play_time(const ThrowChoice& choice) const {
    const DVec3& goal = bag(choice.base);
    const double way = flat_distance(_field.position(choice.receiver), goal);
    if (choice.receiver == _field.play.possession) {
        return defense_assignments::run_time(way, 0, _field.top_speed, MatchFielder::ACCELERATION);
    }
    return std::max(_ball_time(goal), way / _field.top_speed + 0.1);
}

double FieldThrows::worth(const ThrowChoice& choice, int outs) {
    // With another out to come the leading runner goes first, if only he is out for sure.
    const bool leading = choice.forced && outs < 2;
    const double sure = engine::clamp(choice.margin / SURE, 0.0, 1.0);
    const int base = leading && choice.base == 3 ? 1 : choice.base;  // two are turned by way of second
    double value = (choice.appeal ? 2.5 : choice.forced ? 1.5 : 0.1) + 0.15 * base +
                   engine::clamp(choice.margin, -2.0, leading ? SURE : 2.0);
    if (leading && choice.base > 1) value += (choice.for_two ? FOR_TWO : LEADS) * sure;
    if (choice.margin < LOST && !choice.appeal) value -= std::min(2.5, -1.3 * choice.margin);
    if (choice.forced && outs >= 2) value += 0.35;
    return value;
}

// One out is made after so many seconds: whether the ball is at first before the batter, too.
bool FieldThrows::_batter_follows(const ThrowChoice& first_out, double made) const {
    const RunnerRecord* batter = _field.scene.rules.runner(_field.scene.plate.batter);
    if (!batter || !batter->running() || batter->force_target != 1 || first_out.base == 1) return false;
    const double far = flat_distance(bag(first_out.base), bag(1));
    const bool himself = first_out.receiver == _field.play.possession;
    const double thrown = (himself ? baserunning_read::windup(false) : TURNS) +
                          far / baserunning_read::throw_speed(far, false);
    return made + thrown < _run_time(*batter, 1);
}

int FieldThrows::base_ahead() const {
    const auto stays_away = [this](const RunnerRecord& runner, int base) {  // though the ball comes to second first
        const double far = flat_distance(bag(2), bag(base));
        return arrival_time(2) + baserunning_read::throw_time(far, false) < _run_time(runner, base);
    };
    int ahead = 2;
    for (const auto& [id, runner] : _field.scene.rules.runners) {
        if (!runner.running()) continue;
        const bool waits_for_catch = runner.base == 3 && _field.in_flight() && _field.scene.rules.outs < 2;
        if (waits_for_catch) return HOME;
        const int heading = _field.runners.heading_for(id);
        if (runner.on_base || heading <= runner.base) continue;
        int next = heading;
        const auto has_it = [&](int base) {
            const double hopes = base == 3 && runner.start_base == 0 ? baserunning_read::THIRD_IS_SURE : HOPES_FAR_OUT;
            return arrival_time(base) > _run_time(runner, base) + hopes;
        };
        while (next <= HOME && has_it(next)) ++next;
        if (next > ahead && next <= HOME && !stays_away(runner, next)) ahead = next;
    }
    return ahead;
}

// s until he can be at a base, over those before it.
double FieldThrows::_run_time(const RunnerRecord& runner, int base) const {
    const auto where = _field.runners.where(runner.id);
    if (!where) return INFINITY;
    const int next = std::min(base, std::max(runner.base + 1, _field.runners.heading_for(runner.id)));
    return baserunning_read::runner_eta(where->position, where->speed, bag(next), where->top_speed) +
           (base - next) * BASE_DISTANCE / where->top_speed;
}

// From the holder's glove, with the time that he needs to throw.
double FieldThrows::_ball_time(const DVec3& goal) const {
    const int holder = _field.play.possession;
    const bool outfield = slots::outfield(holder);
    return baserunning_read::throw_time(glm::length(DVec3(_field.pocket(holder)) - goal), outfield);
}

double FieldThrows::arrival_time(int base) const {
    constexpr double LAST_MOMENT = 0.15;  // s before the ball leaves
    const FieldPlay& play = _field.play;
    if (play.throwing) {
        // The man in between may have it first.
        const DVec3 taken(play.throw_target);
        const bool at_base = play.throw_base > 0 && flat_distance(taken, bag(play.throw_base)) < SHORT_OF_BASE;
        const double arrives = std::max(0.0, play.throw_duration - play.throw_time);
        if (at_base && play.throw_base == base) return arrives + 0.25;
        const double far = flat_distance(at_base ? bag(play.throw_base) : taken, bag(base));
        if (play.throw_base != base) return arrives + baserunning_read::throw_time(far, false);
        return arrives + baserunning_read::PASSES_ON + far / baserunning_read::throw_speed(far, false);
    }
    const bool held = play.possession >= 0;
    const int thrower = held ? play.possession : play.chase.selected;
    const bool outfield = slots::outfield(thrower) && !_field.person(thrower);
    DVec3 source = _field.scene.active_ball->state.p;
    const double wait = held ? -std::min(play.gather, baserunning_read::windup(outfield) - LAST_MOMENT)
                             : std::max(0.1, _pickup_time(source));
    return wait + baserunning_read::throw_time(glm::length(source - bag(base)), outfield);
}

// Until somebody has the loose ball, and where.
double FieldThrows::_pickup_time(DVec3& source) const {
    const FieldPlay& play = _field.play;
    const auto run = [&](int slot, const DVec3& to) {
        return flat_distance(_field.position(slot), to) / (_field.person(slot) ? 6.5 : _field.top_speed);
    };
    if (play.chase.selected >= 0) {
        source = play.chase.planned;
        return std::max(play.chase.planned_eta - play.plan_age, run(play.chase.selected, play.chase.feet));
    }
    double soonest = INFINITY;
    for (int slot = 0; slot < slots::COUNT; ++slot) soonest = std::min(soonest, run(slot, source));
    return soonest;
}
