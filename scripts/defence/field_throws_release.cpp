#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/defence/baserunning_read.h"
#include "scripts/defence/cover_places.h"
#include "scripts/defence/defense_assignments.h"
#include "scripts/defence/field_throws.h"
#include "scripts/defence/match_field.h"
#include "scripts/referee/slots.h"

using engine::DVec3, engine::Vec3;

namespace {

constexpr float AT_CHEST = 1.34f, AHEAD = 0.46f, GLOVE_SIDE = 0.08f;  // m from his feet: where a glove takes a throw
constexpr double BY_THE_BAG = 1.8, COMES = 2.5;                       // m, m/s
constexpr double WEAK_ARM = 24, STRONG_ARM = 29;                      // m/s of a catcher's throw at a thief
constexpr double TURNS_TWO = 2.6, PASSES_ON = 3.2;                    // least pace of the throwing motion
constexpr double GATHER = 0.14;                                       // s with the ball before it can leave

Vec3 bag(int base) { return Vec3(BAGS[size_t(base)]); }
Vec3 towards(const Vec3& from, const Vec3& to) { return engine::normalized_or(flat(to - from), {0, 0, 1}); }

double yaw_to(const Vec3& from, const Vec3& to) { return engine::yaw_of(to.x - from.x, to.z - from.z); }

double flight_time(const Vec3& from, const Vec3& to, double speed) {
    return engine::clamp(glm::distance(from, to) / std::max(speed, 8.0), 0.16, 4.0);
}

// A person who is still on his way to the bag when the ball comes gets it there, so far before the bag.
Vec3 short_of(const Vec3& over, const Vec3& self, const Vec3& velocity, double time) {
    constexpr float RUNS = 2;  // m/s
    const Vec3 way = towards(self, over);
    const float speed = glm::dot(velocity, way), left = float(flat_distance(self, over)) - speed * float(time);
    return speed > RUNS && left > 0 ? way * -left : Vec3(0.0f);
}

}  // namespace

// --- the holder

void FieldThrows::advance_holder(double dt) {
    const int holder = _field.play.possession;
    ThrowChoice choice = _with_request(choose());
    // An outfielder ends what he has begun: else he winds up for ever while two bases are worth about the same.
    const int begun = _wind_up.holder == holder && slots::outfield(holder) ? _wind_up.base : 0;
    if (begun > 0 && choice.base != begun && !choice.request && _actor(holder).throws()) {
        choice = {.base = begun, .receiver = receiver_for(begun)};
    }
    if (choice.request || (choice.base > 0 && choice.receiver >= 0 && choice.receiver != holder)) {
        return _throw(choice, dt);
    }
    if (_wind_up.holder == holder) {
        _actor(holder).drop_throw();
        _wind_up = {};
    }
    if (choice.base > 0) _run_himself(choice, dt);
    else _chase_anybody(dt);
}

void FieldThrows::_run_himself(const ThrowChoice& choice, double dt) {
    const int holder = _field.play.possession;
    const auto runner = _field.runners.where(choice.runner);
    if (choice.forced || choice.appeal || !runner) {
        MatchFielder& actor = _actor(holder);
        actor.move(dt, {.goal = cover_places::feet(choice.base), .top_speed = _field.top_speed, .stop = 0.08});
        actor.set_foot(cover_places::edge(choice.base), dt);
        _field.contacts.check_base(holder, choice.base);
    } else if (flat_distance(_field.position(holder), bag(choice.base)) < BY_THE_BAG &&
               glm::dot(runner->velocity, towards(runner->position, bag(choice.base))) > COMES) {
        // He comes by himself, and the glove waits there.
        _actor(holder).move(dt, {.goal = cover_places::feet(choice.base), .top_speed = _field.top_speed, .stop = 0.08,
                                 .yaw = yaw_to(_field.position(holder), runner->position)});
    } else {
        _run_to_tag(*runner, dt);
    }
    _field.contacts.try_tag(holder, dt);
}

// Beside the runner's way: the glove goes to him, not the body.
void FieldThrows::_run_to_tag(const MatchRunners::Where& runner, double dt) {
    constexpr float ASIDE = 0.62f, RUNS = 1;  // m, m/s
    const int holder = _field.play.possession;
    const Vec3 from_him = towards(runner.position, _field.position(holder)), way = flat(runner.velocity);
    const Vec3 across = from_him - way * (glm::dot(from_him, way) / std::max(glm::dot(way, way), 0.01f));
    const Vec3 side = glm::length(way) > RUNS ? engine::normalized_or(across, from_him) : from_him;
    _actor(holder).move(dt, {.goal = runner.position + side * ASIDE, .top_speed = _field.top_speed, .stop = 0.05});
}

void FieldThrows::_chase_anybody(double dt) {
    const int holder = _field.play.possession;
    const Vec3 own = _field.position(holder);
    const int id = _field.runners.nearest_exposed(own);
    const auto runner = _field.runners.where(id);
    if (runner && !(short_lead(id) && flat_distance(own, runner->position) > 1.2)) {
        _run_to_tag(*runner, dt);
    } else {
        _actor(holder).stand(dt);
    }
    _field.contacts.try_tag(holder, dt);
}

void FieldThrows::_throw(const ThrowChoice& choice, double dt) {
    FieldPlay& play = _field.play;
    const int slot = play.possession;
    MatchFielder& holder = _actor(slot);
    const Vec3 target = choice.request ? _field.position(choice.receiver) : bag(choice.base);
    const bool ready = _receiver_ready(choice);
    holder.turn_to(target, dt);
    const bool begun = _wind_up.holder == slot && _wind_up.base == choice.base;
    if (!begun && ready && play.gather >= (holder.outfielder() ? 0.32 : GATHER)) {
        _wind_up = {slot, choice.base};
        play.gather = GATHER;
        holder.wind_up();
    }
    bool leaves = false;
    // One is out already, and another will be if it goes quickly; or he stands between an outfielder and the base.
    const bool turns_two = choice.forced && _field.scene.rules.outs > _field.scene.play.outs_before;
    const bool passes_on = slots::outfield(play.last_thrower) && choice.base == play.last_throw_base;
    const double least_pace = passes_on ? PASSES_ON : turns_two ? TURNS_TWO : 0;
    if (_wind_up.holder == slot) leaves = holder.advance_throw(dt, target, least_pace);
    else holder.stand(dt);
    if (_field.contacts.try_tag(slot, dt)) play.gather = 0;
    else if (leaves && ready && play.gather >= GATHER) _release(choice);
}

// A person goes where he likes: the throw waits until he can be there with the ball.
bool FieldThrows::_receiver_ready(const ThrowChoice& choice) const {
    if (choice.request || !_field.person(choice.receiver) || choice.receiver != _user()) return true;
    if (_field.contacts.base_of(choice.receiver) == choice.base) return true;
    const Vec3 goal = bag(choice.base);
    const double flight = glm::distance(_field.pocket(_field.play.possession), goal + Vec3(0, 1.32f, 0)) / 27.0;
    const double arrival = defense_assignments::arrival_time(
        _field.position(choice.receiver), _actor(choice.receiver).velocity, goal);
    return arrival <= flight + 0.45;
}

// --- the ball leaves the hand

void FieldThrows::_release(const ThrowChoice& choice) {
    const int slot = _field.play.possession, receiver = choice.receiver;
    const Vec3 from = _actor(slot).ball_point();
    if (choice.request) {
        const Vec3 target = _field.pocket(receiver);
        const double speed = engine::clamp(1.2 * glm::distance(from, target), 12.0, 27.0);
        cancel_request();
        _next_request = _field.scene.age + 1.0;
        _field.message.emit("송구 온다!", 1.0);
        return launch_throw({from, receiver, 0, speed, target, _field.position(receiver)});
    }
    if (_release_to_relay(choice, from)) return;
    const Vec3 goal = bag(choice.base);
    const double distance = glm::distance(from, goal);
    const bool at_thief = slot == slots::CATCHER && !_field.scene.batted() && !choice.rundown;
    const double speed = at_thief ? _field.scene.rng.range(WEAK_ARM, STRONG_ARM)
                                  : baserunning_read::throw_speed(distance, slots::outfield(slot));
    const auto runner = _field.runners.where(choice.runner);
    if (!choice.rundown || !runner || choice.base == HOME || _field.person(receiver)) {
        return launch_throw({from, receiver, choice.base, speed, {}, {}});
    }
    // Towards the runner, to shorten his way out: as far as he will still be away when the ball comes. To home he comes
    // by himself.
    const double closer = glm::dot(runner->velocity, towards(runner->position, goal)) * distance / speed;
    const double step = engine::clamp(flat_distance(goal, runner->position) - std::max(closer, 0.0) - 3.0, 0.0, 6.0);
    const Vec3 feet = cover_places::feet(choice.base) + towards(goal, runner->position) * float(step);
    launch_throw({from, receiver, choice.base, speed, _meeting(receiver, feet, from, speed), feet});
}

// An outfielder's long throw goes to the man in between, when that saves it from dying on the way.
bool FieldThrows::_release_to_relay(const ThrowChoice& choice, const Vec3& from) {
    const int relay = _field.support_plan.relay;
    if (!slots::outfield(_field.play.possession) || relay < 0 || relay == choice.receiver) return false;
    const SupportPlan::Duty& duty = _field.support_plan.duties[size_t(relay)];
    const bool runs = !_field.person(relay) && duty.task == SupportPlan::Task::relay;
    const Vec3 goal = bag(choice.base), feet = runs ? Vec3(duty.goal) : _field.position(relay);
    const double distance = flat_distance(from, goal);
    if (distance <= baserunning_read::RELAYED_FROM || flat_distance(feet, goal) <= 8.0 ||
        flat_distance(from, feet) >= 0.82 * distance)
        return false;
    const double speed = baserunning_read::throw_speed(glm::distance(from, feet), true);
    const Vec3 still = feet + Vec3(0, AT_CHEST, 0) + towards(feet, from) * AHEAD;
    launch_throw({from, relay, choice.base, speed, runs ? _meeting(relay, feet, from, speed) : still, feet});
    return true;
}

// Where a receiver on his way to the goal can take a ball thrown now: both are there at the same time.
Vec3 FieldThrows::_meeting(int receiver, const Vec3& goal, const Vec3& from, double speed) const {
    Vec3 target = goal + Vec3(0, AT_CHEST, 0);
    for (int i = 0; i < 4; ++i) {
        const Vec3 feet = _actor(receiver).place_after(flight_time(from, target, speed),
                                                       {.goal = goal, .top_speed = _field.top_speed, .stop = 0.06});
        const Vec3 ahead = towards(feet, from), right(-ahead.z, 0, ahead.x);
        target = feet + Vec3(0, AT_CHEST, 0) + ahead * AHEAD - right * GLOVE_SIDE;
    }
    return target;
}

void FieldThrows::launch_throw(const Throw& thrown) {
    FieldPlay& play = _field.play;
    _note_bases();
    const Vec3 over = bag(thrown.base), feet = thrown.feet.value_or(cover_places::feet(thrown.base));
    Vec3 target = over + Vec3(0.1f, 1.32f, -0.25f);
    if (thrown.target) {
        target = *thrown.target;
    } else if (_field.person(thrown.receiver)) {
        target += short_of(over, _field.position(thrown.receiver), _actor(thrown.receiver).velocity,
                           flight_time(thrown.from, target, thrown.speed));
    } else if (thrown.receiver >= 0) {
        target = _meeting(thrown.receiver, feet, thrown.from, thrown.speed) + thrown.off;
    }
    if (thrown.receiver >= 0) _actor(thrown.receiver).drop_throw();  // he is wanted again
    ++play.throw_count;
    play.last_thrower = play.possession;
    play.last_throw_base = play.throw_base = thrown.base;
    play.receiver = thrown.receiver;
    play.release_at = thrown.from;
    play.throw_target = target;
    play.receiver_feet = feet;
    play.throw_time = play.gather = 0;
    play.throw_duration = flight_time(thrown.from, target, thrown.speed);
    play.throwing = true;
    play.possession = -1;
    play.support_age = INFINITY;
    _wind_up = {};
    const DVec3 velocity = ball_physics::solve_launch(thrown.from, target, play.throw_duration, 12);
    _field.scene.active_ball->launch(thrown.from, velocity);
}

// What the runners would be given should this ball end in the stands: by the bases that they had at the pitch if it is
// an infielder's first throw and nobody has come further, else by those that they have now.
void FieldThrows::_note_bases() {
    FieldPlay& play = _field.play;
    bool all_advanced = true;
    for (const auto& [id, runner] : _field.scene.rules.runners) {
        if (runner.live_runner && !runner.out && runner.base <= runner.start_base) all_advanced = false;
    }
    const bool from_pitch = play.throw_count == 0 && play.possession < 6 && !all_advanced;
    play.throw_origin_bases.clear();
    for (const auto& [id, runner] : _field.scene.rules.runners) {
        if (runner.live_runner && !runner.out) {
            play.throw_origin_bases[id] = from_pitch ? runner.start_base : runner.base;
        }
    }
}

// --- the user calls for the ball

bool FieldThrows::requested() const { return _user() >= 0 && _field.scene.age < _request.until; }

bool FieldThrows::can_request_ball() const {
    const MatchScene& scene = _field.scene;
    const int user = _user();
    const bool on_its_way = _field.play.throwing && _field.play.receiver == user;
    return _field.active && user >= 0 && !scene.frozen && !_field.holds(user) && !requested() &&
           scene.age >= _next_request && !on_its_way;
}

bool FieldThrows::request_ball() {
    if (!can_request_ball()) return false;
    _request = {.until = _field.scene.age + 3.0};
    _next_request = _field.scene.age + 1.0;
    _field.message.emit("공 줘!", 1.3);
    return true;
}

// Outs go first, and it must be a throw that makes sense.
ThrowChoice FieldThrows::_with_request(const ThrowChoice& choice) {
    if (!requested()) return choice;
    const Vec3 own = _field.position(_field.play.possession);
    const auto exposed = _field.runners.where(_field.runners.nearest_exposed(own));
    const bool urgent = choice.appeal || (choice.base > 0 && choice.margin >= -0.2) ||
                        (exposed && flat_distance(own, exposed->position) < 3.0);
    const double distance = flat_distance(own, _field.position(_user()));
    if (!urgent && distance >= 2.0 && distance <= 60.0) return {.receiver = _user(), .request = true};
    if (!_request.refused) _field.message.emit(urgent ? "아웃 플레이 우선" : "송구받을 거리로 이동하세요", 1.2);
    _request.refused = true;
    return choice;
}
