#include "scripts/coop/shown_ball.h"

#include <algorithm>
#include <utility>

using namespace engine;

namespace {

constexpr double LONGEST_GUESS = 0.6;                    // s beyond the newest picture
constexpr double FARTHEST_BACK = 0.4;                    // s before the first one
constexpr double SLOWEST = 0.75, FASTEST = 1.35;         // of real time
constexpr double CATCHES_UP = 0.25;                      // s
constexpr double ANOTHER_WAY = 0.5;                      // cosine between two velocities of the same flight, at least
constexpr double FADES = 0.1, FASTEST_SHIFT = 12;        // s, m/s: of what it is shown beside where it is
constexpr double LIES = 1;                               // m/s, at most
constexpr double STOPPED = 0.25;                         // of its speed is left: somebody was in its way
constexpr double SLOWEST_GLIDE = 6;                      // m/s, into a hand
constexpr double INSTANT = 1.0 / 240;                    // s

}  // namespace

// Forward by the game's physics; back along the curve that it has there.
BallState ShownBall::_at(const Picture& picture, double time) {
    BallState ball = picture.ball;
    const double ahead = time - picture.age;
    if (ahead >= 0) {
        ball_physics::step(ball, ahead);
        return ball;
    }
    ball_physics::step(ball, INSTANT);
    const bool touched = ball.bounces != picture.ball.bounces || ball.rolling;
    const DVec3 bend = touched ? DVec3(0.0) : (ball.v - picture.ball.v) / INSTANT;
    ball = picture.ball;
    ball.p += ball.v * ahead + 0.5 * ahead * ahead * bend;
    ball.v += bend * ahead;
    ball.p.y = std::max(ball.p.y, ball_physics::ground_height(ball.p.x, ball.p.z) + ball_physics::RADIUS);
    return ball;
}

void ShownBall::fly(const Picture& newest) {
    const bool lay = _flight && glm::length(_flight->ball.v) < LIES;
    if (!_flight || (lay && glm::length(newest.ball.v) > LIES)) return _begin(newest);
    BallState seen = _at(newest, _time);
    const double both = glm::length(seen.v) * glm::length(_flight->ball.v);
    if (both > 1 && glm::dot(seen.v, _flight->ball.v) < ANOTHER_WAY * both) return _begin(newest);
    _off += _flight->ball.p - seen.p;
    _flight = {.ball = seen, .newest = newest};
}

// It left from about where it is shown: from there it comes after. What was stopped flies there as fast as it came.
void ShownBall::_begin(const Picture& newest) {
    const double came = _flight ? glm::length(_flight->ball.v) : 0;
    _pace = glm::length(newest.ball.v) < STOPPED * came ? came : 0;
    const DVec3 shown = _state.p, v = newest.ball.v;
    const double speed = glm::length(v);
    const double behind = speed > 1 ? glm::dot(newest.ball.p - shown, v) / (speed * speed) : 0;
    _time = newest.age - clamp(behind, 0.0, FARTHEST_BACK);
    _flight = {.ball = _at(newest, _time), .newest = newest};
    _off = shown - _flight->ball.p;
    _state.v = _flight->ball.v;
}

void ShownBall::rest(const Vec3& at) {
    const double within = std::exchange(_passes, 0);
    if (!_flight && within > 0) {
        _off = _state.p - DVec3(at);
        _pace = glm::length(_off) / within;
    }
    if (_flight) {
        _pace = std::max({_pace, glm::length(_flight->ball.v), SLOWEST_GLIDE});
        _off = _state.p - DVec3(at);
        _flight.reset();
    }
    _state = {.p = DVec3(at) + _off};
}

void ShownBall::put(const Vec3& at) {
    _flight.reset();
    _off = DVec3(0.0);
    _state = {.p = DVec3(at)};
}

void ShownBall::advance(double dt) {
    if (!_flight) {
        const double left = glm::length(_off);
        _off *= left > _pace * dt ? 1 - _pace * dt / left : 0;
        return;
    }
    Flight& flight = *_flight;
    flight.since += dt;
    const double now = flight.newest.age - flight.newest.late + std::min(flight.since, LONGEST_GUESS);
    const double pace = clamp(1 + (now - _time) / CATCHES_UP, SLOWEST, FASTEST);
    const bool stalled = flight.since > LONGEST_GUESS;
    const double step = stalled ? clamp(now - _time, 0.0, pace * dt) : pace * dt;
    ball_physics::step(flight.ball, step);
    _time += step;
    const double off = glm::length(_off), fades = off * (1 - std::exp(-dt / FADES));
    if (off > 0) _off *= 1 - std::min(fades, std::max(FASTEST_SHIFT, _pace) * dt) / off;
    _state = flight.ball;
    _state.p += _off;
}
