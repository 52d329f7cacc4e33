#include "scripts/defence/fielding_plan.h"

#include <algorithm>

#include "scripts/ball/flat.h"
#include "scripts/defence/defense_assignments.h"
#include "scripts/defence/match_field.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;           // s between the looks at the flight
constexpr double TOP_OF_REACH = 2.2;        // m above the ground, of a glove on a stretched arm
constexpr double EASY_HEIGHT = 1.9;         // m: above it he has to stretch
constexpr double FOOT_REACH = 0.16;         // m that he needs not run
constexpr double SETTLING = 0.08;           // s to set himself
constexpr double NEWCOMER = 0.1;            // s by which another must be sooner than the one who is after the ball
constexpr double EARLY_ENOUGH = -0.1;       // s
constexpr double ON_TIME = 0.3;             // s: later he lets it pass him, and cuts it off further out
constexpr double WITHIN_ARMS = 0.12;        // s that he may be late once his arms are on their way
constexpr double CATCHER_RANGE = 16;        // m from home plate
constexpr double LEFT_TO_PEOPLE = 3;        // s that a pitch which got away waits for a battery of two people
constexpr double FARTHEST_GLOVE = 0.75;     // m from his feet
constexpr double WALL_GLOVE = 2.5;          // at the wall, where he must stand inside

double height_of(const DVec3& p) { return p.y - ball_physics::ground_height(p.x, p.z); }
bool behind_plate(const DVec3& p, double front) { return p.z >= front && std::abs(p.x) <= 14; }

double horizon(const BallState& ball) {
    const double up = ball.v.y, height = std::max(0.0, height_of(ball.p));
    const double fall = (up + std::sqrt(up * up + 2 * ball_physics::GRAVITY * height)) / ball_physics::GRAVITY;
    return clamp(fall + 0.35, 5.0, 10.0);
}

}  // namespace

FieldingPlan::Choice FieldingPlan::choose(const BallState& ball, const Choice& before) const {
    if (ball.out_of_play) return {.planned = Vec3(ball.p)};
    Choice kept = before;
    if (_committed(ball, kept)) return kept;

    Search best;
    BallState ahead = ball;
    const int samples = int(std::ceil(horizon(ball) / STEP));
    for (int i = 0; i <= samples && !ahead.out_of_play; ++i, ball_physics::step(ahead, STEP)) {
        if (height_of(ahead.p) > TOP_OF_REACH) continue;
        const double time = i * STEP;
        best.near_wall = std::hypot(ahead.p.x, ahead.p.z) > ball_physics::wall_radius(ahead.p.x, ahead.p.z) - 2;
        for (int slot = 0; slot < slots::COUNT; ++slot) {
            if (!_field.person(slot)) _try_fielder(slot, ahead, time, before.selected, best);
        }
        for (int slot = 0; slot < slots::COUNT; ++slot) {
            if (_field.person(slot)) _try_person(slot, ahead, time, best);
        }
        const bool reaches = best.choice.selected >= 0 && best.choice.selected == before.selected && _reaching(before);
        if (best.score < (reaches ? WITHIN_ARMS : EARLY_ENOUGH)) break;
        const bool computer = best.choice.selected >= 0 && !_field.person(best.choice.selected);
        if (time >= 1.5 && computer && best.score < ON_TIME) break;
    }
    if (best.choice.selected < 0) best.choice.planned = Vec3(ball.p);
    _let_come_down(best);
    return best.choice;
}

// Nobody stretches for a fly that comes down to him.
void FieldingPlan::_let_come_down(Search& best) const {
    Choice& choice = best.choice;
    const double above = height_of(DVec3(choice.planned)) - EASY_HEIGHT, falls = -best.velocity.y;
    if (choice.selected < 0 || _field.person(choice.selected) || above <= 0 || falls < 4) return;
    const double wait = above / falls;
    const Vec3 way = Vec3(best.velocity) * float(wait);
    choice.planned += way;
    choice.feet += Vec3(way.x, 0, way.z);
    choice.planned_eta += wait;
}

bool FieldingPlan::_reaching(const Choice& choice) const {
    return choice.selected >= 0 && !_field.person(choice.selected) && _field.actors[size_t(choice.selected)]->receiving;
}

// The ball is all but there: he cannot be called off, only the moment is known better now.
bool FieldingPlan::_committed(const BallState& ball, Choice& choice) const {
    if (!_reaching(choice) || glm::length(ball.v) <= 1) return false;
    const DVec3 way = DVec3(choice.planned) - ball.p;
    const double time = glm::dot(way, ball.v) / glm::dot(ball.v, ball.v);
    if (time <= -0.1 || time >= 0.16 || glm::length(way) > 3.6) return false;
    choice.planned_eta = std::max(0.0, time);
    return true;
}

bool FieldingPlan::_may_go(int slot, const DVec3& point) const {
    if (_field.scene.play.origin == PlayFacts::Origin::pitch && behind_plate(point, -0.8)) {
        if (!_field.person(slots::CATCHER)) return slot == slots::CATCHER;
        if (!_field.person(slots::PITCHER)) return slot == slots::PITCHER;
        return _field.play.age > LEFT_TO_PEOPLE && (slot == slots::FIRST || slot == slots::THIRD);
    }
    return slot != slots::CATCHER || behind_plate(point, 0) || std::hypot(point.x, point.z) <= CATCHER_RANGE;
}

void FieldingPlan::_try_fielder(int slot, const BallState& ball, double time, int chasing, Search& best) const {
    if (!_may_go(slot, ball.p)) return;
    const MatchFielder& fielder = *_field.actors[size_t(slot)];
    const Vec3 at = fielder.world_position();
    const double fixed = SETTLING + std::max(0.0, _field.reaction - _field.play.age) - time +
                         (chasing >= 0 && chasing != slot ? NEWCOMER : 0);
    // Most are far too late: no need to know how they would stand.
    const double least = flat_distance(at, ball.p) - (best.near_wall ? WALL_GLOVE : FARTHEST_GLOVE) - FOOT_REACH;
    if (least / _field.top_speed + fixed >= best.score) return;

    const MatchFielder::Posture posture = fielder.posture(Vec3(ball.p), Vec3(ball.v));
    const double distance = std::max(0.0, flat_distance(at, DVec3(posture.feet)) - FOOT_REACH);
    const double score = fixed + defense_assignments::run_time(distance, fielder.speed(), _field.top_speed,
                                                               MatchFielder::ACCELERATION);
    if (score >= best.score) return;
    best.choice = {slot, Vec3(ball.p), time, posture.feet, posture.yaw};
    best.score = score;
    best.velocity = ball.v;
}

void FieldingPlan::_try_person(int slot, const BallState& ball, double time, Search& best) const {
    const HumanFielder& person = *_field.person(slot);
    if (!person.fields()) return;
    const double eta = person.time_to(Vec3(ball.p), _field.play.age), score = eta + 0.06 - time;
    if (eta > time + 0.1 || score > best.score + 0.06) return;
    const Vec3 to_ball = Vec3(ball.p) - person.position(), way = normalized_or({to_ball.x, 0, to_ball.z}, Vec3(0.0f));
    best.choice = {slot, Vec3(ball.p), time, Vec3(ball.p) - way * 0.6f, yaw_of(way.x, way.z)};
    best.score = score;
    best.choice.feet.y = float(ball_physics::ground_height(best.choice.feet.x, best.choice.feet.z));
}

bool FieldingPlan::infielder_can_catch_normally(const BallState& ball) const {
    constexpr double EASY_SPEED = 4.4, EASY_REACH = 2.1;  // m/s, m
    BallState ahead = ball;
    for (int i = 0; i < 90; ++i, ball_physics::step(ahead, STEP)) {
        if (ahead.bounces > ball.bounces) return false;
        if (height_of(ahead.p) > EASY_REACH) continue;
        for (int slot = 0; !slots::outfield(slot); ++slot) {
            const double distance = std::max(0.0, flat_distance(_field.position(slot), ahead.p) - 0.55);
            if (distance / EASY_SPEED + 0.12 <= i * STEP) return true;
        }
    }
    return false;
}
