// Which ball the coach hits next, and how he hits it: each kind is aimed at the fielder and solved against the true
// flight.
#include "scripts/ball/flat.h"
#include "scripts/fielding/fungo.h"

using namespace engine;

std::string Fungo::_choose_type() {
    _dive_side = 0;
    if (!scripted.empty()) {
        std::string key = scripted.front();
        scripted.erase(scripted.begin());
        if (key.ends_with("_g")) _dive_side = 1;
        if (key.ends_with("_b")) _dive_side = -1;
        return _dive_side ? key.substr(0, key.size() - 2) : key;
    }
    // A kind's chance is its weight over the sum, so the weights need not add up to 1. With
    // weights 3 and 1 and a draw of 0.8, left starts at 3.2, falls to 0.2 after the first kind and
    // below zero at the second, which is picked.
    double sum = 0;
    for (const Type& kind : TYPES) sum += kind.weight;
    double left = rng.uniform() * sum;
    for (const Type& kind : TYPES) {
        left -= kind.weight;
        if (left <= 0) return std::string(kind.key);
    }
    // Catches a remainder that rounding leaves above zero after the last kind.
    return "grounder";
}

static DVec3 at_height(const DVec3& v, double height) { return {v.x, height, v.z}; }

// The velocity of a ball from the bat that bounces so far out, on the way to the aim.
static DVec3 bounce_towards(const DVec3& from, const DVec3& aim, double distance, double speed) {
    // The bounce lies on the level line from the bat to the aim, so the two must differ in plan: a
    // zero vector has no direction. Flight time is distance over speed, so a bounce 10 m out at 25
    // m/s is solved for 0.4 s.
    const DVec3 bounce = flat(from) + glm::normalize(flat(aim - from)) * distance;
    return ball_physics::solve_launch(from, at_height(bounce, ball_physics::RADIUS), distance / speed);
}

DVec3 Fungo::_plan(std::string_view kind, const Vec3& contact) {
    const DVec3 from(contact), feet(fielder->world_position());
    const double distance = glm::length(flat(feet - from));
    const DVec3 forward = distance > 0.001 ? flat(feet - from) / distance : DVec3(0, 0, -1);
    // A forward of (0, 0, -1) gives (1, 0, 0).
    const DVec3 side = glm::cross(forward, DVec3(0, 1, 0));  // to the glove of who faces the plate
    const auto solve = [&](const DVec3& aim, double seconds) { return ball_physics::solve_launch(from, aim, seconds); };
    const auto dive_sign = [&] { return _dive_side ? _dive_side : rng.uniform() < 0.55 ? 1 : -1; };

    if (kind == "grounder") return _plan_grounder(from, feet + side * (rng.range(-2.4, 2.4) * difficulty));
    if (kind == "liner") {
        const DVec3 aim = feet + side * (rng.range(-0.9, 0.9) * difficulty);
        // Drawn in a statement of its own: C++ leaves the order of call arguments open, and two
        // draws within one call could come out of the generator in either order.
        const double height = rng.range(0.95, 1.45);
        return solve(at_height(aim, height), distance / rng.range(27, 31));
    }
    if (kind == "high_liner") {
        const DVec3 aim = feet + side * rng.range(-0.45, 0.45);
        const double height = rng.range(2.3, 2.55);
        return solve(at_height(aim, height), distance / rng.range(25, 28));
    }
    if (kind == "fly") {
        const DVec3 across = side * (rng.range(-4.5, 4.5) * difficulty);
        // Forward points away from the bat, so a negative draw drops the fly in front of the
        // fielder and a positive one behind him.
        const DVec3 along = forward * rng.range(-3.5, 3.0);
        return solve(at_height(feet + across + along, 1.3), rng.range(3.3, 4.1));
    }
    if (kind == "dive_liner") {
        const double sign = dive_sign();
        const DVec3 across = side * (sign * rng.range(5.4, 5.9));
        const DVec3 aim = feet + across + forward * rng.range(-0.2, 0.3);
        const double height = rng.range(0.55, 0.95);
        return solve(at_height(aim, height), distance / rng.range(28, 31));
    }
    if (kind == "dive_grounder") {
        const bool glove_side = dive_sign() > 0;
        // The glove side is given the longer reach, up to 6.5 m against 5.8 m. Difficulty does not
        // scale the dives.
        const double lateral = glove_side ? rng.range(5.9, 6.5) : -rng.range(5.2, 5.8);
        const double bounce = rng.range(7, 11);
        return bounce_towards(from, feet + side * lateral, bounce, rng.range(37, 40));
    }
    if (kind == "sinker") {
        const DVec3 short_of = feet - forward * rng.range(6.5, 7.2);
        const DVec3 aim = short_of + side * rng.range(-0.3, 0.3);
        return solve(at_height(aim, ball_physics::RADIUS), rng.range(1.12, 1.22));
    }
    return DVec3(0.0);
}

// Speed (m/s) with which a ball comes past so far out; 0 where it never does.
static double arrival_speed(const DVec3& from, const DVec3& velocity, double distance) {
    constexpr double INTERVAL = 1.0 / 60;
    const std::vector<DVec3> path = ball_physics::simulate(from, velocity, 4, INTERVAL);
    for (size_t i = 1; i < path.size(); ++i) {
        // The step between two samples over its duration: 0.5 m in 1/60 s is 30 m/s.
        if (glm::length(flat(path[i] - from)) >= distance) return glm::distance(path[i], path[i - 1]) / INTERVAL;
    }
    return 0;
}

DVec3 Fungo::_plan_grounder(const DVec3& from, const DVec3& aim) {
    const double distance = glm::length(flat(DVec3(fielder->world_position()) - from));
    const double bounce = rng.range(5, 12);
    DVec3 velocity = bounce_towards(from, aim, bounce, rng.range(25, 31));
    // Raises a slow ball by 8% up to six times, at most 1.59 times in all; one that never arrives
    // counts as 0 and is raised too. The direction stays, but the first bounce moves further out.
    for (int tries = 0; tries < 6 && arrival_speed(from, velocity, distance) <= 9; ++tries) velocity *= 1.08;
    return velocity;
}
