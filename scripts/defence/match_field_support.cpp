/*
 * Sends the fielders who are not busy with the ball to where they can help. The state of the field
 * is gathered into one scene, support_plan::plan turns that into a duty for each slot, and the
 * duties stay in support_plan until the next plan. During play _renew_support makes the plan and
 * _move_others follows it, bending the goals around umpires, other men and runners. Before play is
 * active, advance_pitch plans anew on each call and moves the fielders itself.
 */
#include <algorithm>

#include "scripts/defence/match_field.h"
#include "scripts/referee/slots.h"

using namespace engine;

static constexpr double WATCHES_WITHIN = 5;  // m from where he goes
static Vec2 flat(const Vec3& v) { return {v.x, v.z}; }

std::vector<int> MatchField::_threatened() const {
    std::vector<int> bases;
    const auto add = [&bases](int base) {
        // Zero stands for no base, as with a runner who is not forced, and a base that two runners
        // threaten is listed once.
        if (base > 0 && std::ranges::find(bases, base) == bases.end()) bases.push_back(base);
    };
    const int holder = play.possession >= 0 ? play.possession : play.chase.selected;
    const int fetched_by = play.throwing ? play.last_thrower : holder;
    if (active && slots::outfield(fetched_by)) bases = {2, 3, HOME, 1};  // who runs may run on
    for (const auto& [id, runner] : scene.rules.runners) {
        if (runner.out || !runner.live_runner) continue;
        add(runner.force_target);
        if (!runner.on_base && runners.where(id)) {
            add(runners.heading_for(id));
            // A runner who is not forced can turn back, so the base he left counts too: between
            // first and second he adds 2, then 1.
            if (runner.force_target == 0 && runner.base < 4) add(runner.base);
        }
        if (runner.retouch_required) add(runner.tagup_base);
        for (const int base : runner.missed) add(base);
    }
    return bases;
}

SupportScene MatchField::_support_scene() {
    SupportScene around;
    for (int slot = 0; slot < slots::COUNT; ++slot) around.positions[size_t(slot)] = DVec3(position(slot));
    if (scene.active_ball) {
        around.ball = DVec3(scene.active_ball->world_position());
        around.velocity = scene.active_ball->velocity();
    }
    _people.clear();
    for (const MatchFielder* actor : actors) {
        if (!actor->person) continue;
        SupportScene::Person& someone = _people.emplace_back();
        someone.slot = actor->slot;
        someone.velocity = DVec3(actor->velocity);
        someone.trusted = !scene.half.spares_user;
        if (const int base = contacts.base_of(actor->slot)) someone.on_base[size_t(base)] = true;
    }
    around.people = _people;
    return around;
}

void MatchField::_renew_support() {
    play.support_age = 0;
    SupportScene around = _support_scene();
    const bool loose = play.possession < 0 && !play.throwing;
    // The others gather around the planned pickup, not around where the ball is now. This has to
    // come before loose_pitch, which measures the same point.
    if (loose) around.ball = DVec3(play.chase.planned);
    // The last plan is handed in by address and replaced only by the assignment at the end, so it
    // can still be read while the new one is made.
    around.before = &support_plan;
    around.primary = play.chase.selected;
    around.holder = play.possession;
    around.receiving = play.throwing ? play.receiver : -1;
    around.throw_origin = DVec3(play.release_at);
    around.loose_pitch = loose && scene.play.origin == PlayFacts::Origin::pitch && around.ball.z >= -0.8 &&
                         std::abs(around.ball.x) <= 14;
    const std::vector<int> bases = _threatened();
    around.threatened = bases;
    const auto far_out = [this](int slot) { return slots::outfield(slot) && !person(slot); };
    if (play.throwing) {
        around.throw_base = play.throw_base;
    } else if (far_out(play.possession)) {
        around.throw_base = throws.choose().base;
    } else if (far_out(play.chase.selected) && !bases.empty()) {
        around.throw_base = throws.base_ahead();
    }
    support_plan = support_plan::plan(around);
}

// He goes for the ball, has it or waits for it.
bool MatchField::_has_ball_to_do(int slot) const {
    return slot == play.chase.selected || slot == play.possession || (play.throwing && slot == play.receiver);
}

// How they pass each other if both go on: the one as the other sees him, at the nearest.
static Vec2 passes(const MatchFielder& actor, const Vec3& other, const Vec3& velocity) {
    // The nearest moment is -dot(gap, way) / dot(way, way), held between now and AHEAD. A gap of 4
    // m closing at 5 m/s gives 20 / 25 = 0.8 s and no gap; 9 m would give 1.8 s, so 0.9 s is taken
    // and 4.5 m remain. The floor of 0.01 prevents a division by zero when both move alike.
    constexpr float AHEAD = 0.9f;  // s
    const Vec2 gap = flat(actor.world_position() - other), way = flat(actor.velocity - velocity);
    return gap + way * clamp(-glm::dot(gap, way) / std::max(glm::dot(way, way), 0.01f), 0.0f, AHEAD);
}

// Nobody runs into the man with the ball or after it, before a person's eyes or in a runner's way, nor two others into
// each other.
Vec3 MatchField::_give_way(const MatchFielder& actor, const Vec3& goal) const {
    constexpr float ROOM = 1.0f, PERSONS_ROOM = 1.7f, RUNNERS_ROOM = 0.5f, STEP = 2.0f;  // m
    constexpr double RUNS = 1;                                                           // m/s
    for (const MatchFielder* other : actors) {
        const int slot = other->slot;
        // Of two computers without the ball only the higher slot gives way, so they do not both
        // step aside. A person or a man busy with the ball goes first whatever his slot.
        if (other == &actor || (!other->person && !_has_ball_to_do(slot) && slot > actor.slot)) continue;
        const Vec2 nearest = passes(actor, other->world_position(), other->velocity);
        if (glm::length(nearest) >= (other->person ? PERSONS_ROOM : ROOM)) continue;
        const Vec2 aside = glm::length(nearest) > 0.01f ? glm::normalize(nearest) : Vec2(1, 0);
        // The gap points from the other man to this one, so a step along it leads away from him.
        // The first man found in the way decides, before any runner is looked at.
        return actor.world_position() + Vec3(aside.x, 0, aside.y) * STEP;
    }
    for (const auto& [id, man] : scene.rules.runners) {
        const auto runner = runners.where(id);
        if (!runner || runner->speed < RUNS) continue;
        if (glm::length(passes(actor, runner->position, runner->velocity)) >= RUNNERS_ROOM) continue;
        // For a runner along -z, across is (1, 0, 0): a fielder 0.3 m to his +x side is sent 2 m
        // farther in +x, and so leaves the path without crossing it.
        const Vec3 way = normalized_or(runner->velocity, {0, 0, -1}), across(-way.z, 0, way.x);
        const float side = glm::dot(actor.world_position() - runner->position, across);
        return actor.world_position() + across * std::copysign(STEP, side);
    }
    return goal;
}

// Who only helps leaves the umpires their places.
static Vec3 beside_umpires(const Vec3& goal) {
    // A goal that is too near moves out on its own side: one 0.4 m from the umpire is shifted by
    // 0.8 m.
    constexpr float ROOM = 1.2f;  // m
    for (size_t base = 1; base < UMPIRE_STANDS.size(); ++base) {
        const Vec3 umpire(BAGS[base] + UMPIRE_STANDS[base]);
        const Vec2 gap = flat(goal - umpire);
        if (glm::length(gap) >= ROOM) continue;
        const Vec2 aside = glm::length(gap) > 0.01f ? glm::normalize(gap) : Vec2(1, 0);
        return umpire + Vec3(aside.x, 0, aside.y) * ROOM;
    }
    return goal;
}

void MatchField::_move_others(double dt) {
    const bool pickoff = scene.play.origin == PlayFacts::Origin::pickoff && (play.throwing || play.possession >= 0);
    const Vec3 ball = scene.active_ball->world_position();
    for (MatchFielder* actor : actors) {
        const int slot = actor->slot;
        if (actor->person || _has_ball_to_do(slot)) continue;
        const SupportPlan::Duty& duty = support_plan.duties[size_t(slot)];
        const bool stays = duty.task == SupportPlan::Task::none || duty.task == SupportPlan::Task::hold;
        const Vec3 goal = pickoff || stays ? _place(*actor) : beside_umpires(Vec3(duty.goal));
        // Far off he faces where he runs; near his goal he turns to the ball, which also holds him
        // to WATCHING_SPEED. A detour from _give_way does not count in this distance.
        const bool near = glm::length(flat(actor->world_position() - goal)) < WATCHES_WITHIN;
        actor->move(dt, {.goal = _give_way(*actor, goal),
                         .top_speed = top_speed,
                         .watched = near ? std::optional(ball) : std::nullopt});
    }
}

void MatchField::advance_pitch(double dt) {
    if (active) return;
    _follow_people(dt);
    SupportScene around = _support_scene();
    around.pitch_in_flight = true;
    around.primary = 1;
    around.velocity = around.throw_origin = DVec3(0.0);
    std::vector<int> targets;
    for (const auto& [id, steal] : scene.pitch.steals) {
        const RunnerRecord* runner = scene.rules.runner(id);
        // Only a runner who has left his base and is not out makes his steal's target a threatened
        // base.
        if (runner && !runner->out && !runner->on_base && std::ranges::find(targets, steal.target) == targets.end())
            targets.push_back(steal.target);
    }
    around.threatened = targets;
    support_plan = support_plan::plan(around);
    for (int slot = slots::FIRST; slot < slots::COUNT; ++slot) {
        MatchFielder& actor = *actors[size_t(slot)];
        if (actor.person) continue;
        const SupportPlan::Duty& duty = support_plan.duties[size_t(slot)];
        const bool covers = duty.task == SupportPlan::Task::cover;
        // Who covers a base faces the point x = 0, z = 0 even while he runs; without a yaw the
        // others turn with their running.
        const std::optional<double> home_plate =
            covers ? std::optional(yaw_of(-actor.world_position().x, -actor.world_position().z)) : std::nullopt;
        const bool posted = !covers && scene.mode != UserMode::pitching && posts.contains(slot);
        const Vec3 goal = covers ? Vec3(duty.goal) : actor.home();
        actor.move(dt, {.goal = posted ? _place(actor) : goal,
                        .top_speed = top_speed,
                        .stop = 0.06,
                        .yaw = home_plate});
    }
}
