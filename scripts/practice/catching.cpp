#include "scripts/practice/catching.h"

#include "scripts/ball/baseball.h"
#include "scripts/ball/batting_physics.h"
#include "scripts/ball/field_boundary.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/catcher_actions.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/impact_feel.h"

using namespace engine;
using namespace catcher_actions;

namespace {

constexpr double POCKET = 0.155, DEPTH = 0.22;         // m: from the pocket to a caught ball; the same along z
constexpr double BLOCK_AHEAD = 0.3, BEHIND = 0.28;     // m before and behind him
constexpr double BLOCK_WIDTH = 0.43, BLOCK_HEIGHT = 0.66, ON_HIS_KNEES = 0.65;
constexpr double PICK_UP_WITHIN = 1.25, PICK_UP_BELOW = 0.9, ROLLS = 8;  // m, m, m/s: a faster ball is gone
constexpr double BENT = 0.38;                          // s until the mitt is at a ball on the ground
constexpr double BESIDE_BALL = 0.55;                   // m from it he bends
constexpr double SETTLED = 3.0, AT_REST = 0.25;        // m/s
constexpr float WAIST = 1.1f;                          // m: a ball above it is not lying there
constexpr double TOO_FAR = 9, TOO_LONG = 2;            // m, s: a ball that got away
constexpr double FOLLOW_THROUGH = 1.45;                // s of throw time, then he is free
constexpr double ACCELERATION = 12;                    // m/s²
constexpr double AT_HIS_EAR = -12;                     // dB: one pop is two sounds there, and they add up

}  // namespace

// --- hosts

void Catching::start(Baseball& ball, const Vec3& place) {
    _ball = &ball;
    active = visible = true;
    frozen = false;
    body->set_transform({turn_y(PI), place});
    body->reset_reaction();
    body->model->set_rotation(Vec3(0.0f));
    _gait.begin_anew();
    _fade.clear();
    _arm_pace = {};
    home_tag.reset();
    velocity = Vec3(0.0f);
    up = _reach = clock = return_time = 0;
    hurry = 1;
    drawn = Vec2(0.0f);
    standing = block_pressed = false;
    snap = {};
    coming.reset();
    aim = {0, 0.84f};
    _stick = body->stance = Vec2(0.0f);
    view = {0, -0.025f};
    enter_phase(Phase::ready);
    body->target = body->skeleton->to_local(_mitt_target());
    _pose(0);
    _pocket_before = body->pocket_world();
    if (!_whole) camera->make_current();
}

void Catching::stop() {
    active = visible = false;
    home_tag.reset();
    snap = {};
    _ball = nullptr;
}

void Catching::enter_phase(Phase next) {
    phase = next;
    phase_time = 0;
}

void Catching::new_pitch() {
    body->reset_reaction();
    snap = {};
    clock = pop_time = 0;
    coming.reset();
}

std::optional<Vec3> Catching::advance(double dt) {
    if (!active || frozen) return {};
    clock += dt;
    phase_time += dt;
    _pocket_before = body->pocket_world();
    if (phase == Phase::recover) _go_for_ball(dt);
    if (!_walked) walk(Vec3(0.0f), dt);
    _walked = false;
    _run_throw(dt);
    _turn(dt);
    const std::optional<Vec3> thrown = _pass_on();
    _pose(dt);
    if (phase == Phase::recover) _pick_up();
    if (!_ball->live && _ball->holder) _ball->advance(dt);
    return thrown;
}

// --- the pitch

// In the frame that moves with the mitt: what it crosses between two steps is in it, too.
std::optional<double> Catching::_sweeps(const Vec3& ball_before) const {
    const Vec3 ball = _ball->world_position(), pocket = body->pocket_world();
    if (body->blocking || ball.z < pocket.z - DEPTH || ball_before.z > pocket.z + DEPTH) return {};
    const DVec3 from(ball_before - _pocket_before), to(ball - pocket);
    const auto [nearest, share] = batting_physics::closest(DVec3(0.0), from, to);
    return glm::length(nearest) < POCKET ? std::optional(share) : std::nullopt;
}

Catching::Meeting Catching::meet(const Vec3& ball_before) {
    if (phase != Phase::incoming || !_ball->live) return Meeting::none;
    if (const auto share = _sweeps(ball_before)) {
        _ball->set_world_position(lerp(ball_before, _ball->world_position(), *share));
        receive();
        return Meeting::caught;
    }
    if (_block(ball_before)) return Meeting::blocked;
    if (_ball->world_position().z <= body->world_position().z + BEHIND) return Meeting::none;
    enter_phase(Phase::loose);
    ++missed;
    hint = "빠졌다! 빨리 주워";
    return Meeting::passed;
}

std::optional<BallState> Catching::blocks(const Vec3& ball_before, const BallState& ball) const {
    const Vec3 now(ball.p), at = body->world_position();
    const double plane = at.z - BLOCK_AHEAD;
    if (ball_before.z > plane || now.z < plane) return {};
    const double share = (plane - ball_before.z) / std::max(double(now.z - ball_before.z), 0.0001);
    const Vec3 point = lerp(ball_before, now, clamp(share, 0.0, 1.0));
    if (body->block <= ON_HIS_KNEES || std::abs(point.x - at.x) >= BLOCK_WIDTH || point.y >= BLOCK_HEIGHT) return {};
    BallState off = ball;
    off.p = DVec3(point);
    off.v = {0.1 * ball.v.x, std::min(1.0, 0.08 * std::abs(ball.v.y) + 0.45),
             -std::min(2.4, 0.08 * std::abs(ball.v.z))};
    off.rolling = off.stopped = false;
    return off;
}

bool Catching::_block(const Vec3& ball_before) {
    const auto off = blocks(ball_before, _ball->state);
    if (!off) return false;
    const Vec3 point(off->p);
    _ball->set_world_position(point);
    _ball->state = *off;
    enter_phase(Phase::loose);
    ++blocked_count;
    hint = "막았다! 공 주워";
    _thud->set_world_position(point);
    _thud->play();
    return true;
}

void Catching::receive() {
    const double speed = glm::length(_ball->velocity()), hard = clamp((speed - 16) / 24, 0.0, 1.0);
    enter_phase(Phase::held);
    _received_at = clock;
    ++caught;
    snap = {};
    coming.reset();
    body->receive();
    _ball->hold([this] { return body->pocket_world(); });
    hint = "나이스 캐치!";

    _pop->set_world_position(_ball->world_position());
    const double ear = _whole ? 0 : AT_HIS_EAR;
    _pop->set_volume_db(lerp(1, 6, hard) + ear);
    _pop->set_pitch(lerp(0.95, 1.06, hard));
    _pop->play();
    if (_whole) return;  // it is not his hand that stings
    _pop_in_ear->set_volume_db(lerp(-7, 1.5, hard) + ear);
    _pop_in_ear->set_pitch(lerp(0.6, 0.52, hard));
    _pop_in_ear->play();
    haptics::pulse(int(std::lround(lerp(18, 46, hard))));
    if (impact_feel) impact_feel->catch_kick(std::max(speed, 14.0), body->pocket_world().y - body->world_position().y);
}

// --- on his feet

Vec3 Catching::_clamped(const Vec3& place) const {
    const DVec3 inside = field_boundary::clamp_position(
        {clamp(place.x, ground.least.x, ground.most.x), 0, clamp(place.z, ground.least.y, ground.most.y)});
    return {inside.x, ball_physics::ground_height(inside.x, inside.z), inside.z};
}

void Catching::walk(const Vec3& wanted, double dt) {
    _walked = true;
    const double risen = phase == Phase::recover || throws() || !standing ? 1 : smoothstep(0.2, 0.8, up);
    velocity = move_toward(velocity, flat(wanted) * float(risen), ACCELERATION * dt);
    if (dt <= 0 || glm::length(velocity) < 0.0001f) return;
    const Vec3 from = body->world_position(), to = _clamped(from + velocity * float(dt));
    velocity = flat(to - from) / float(dt);
    body->set_world_position(to);
}

double Catching::loose_ball_gap() const {
    return _ball ? glm::length(flat(_ball->world_position() - body->world_position())) : INFINITY;
}

bool Catching::lost() const {
    if (phase != Phase::loose || !_ball) return false;
    if (_ball->state.out_of_play || (loose_ball_gap() > TOO_FAR && phase_time > TOO_LONG)) return true;
    const Vec3 ball = _ball->world_position();
    return glm::length(_ball->velocity()) < AT_REST && glm::length(flat(ball - _clamped(ball))) > PICK_UP_WITHIN;
}

bool Catching::can_recover() const {
    if (frozen || phase != Phase::loose || !_ball || !_ball->live || loose_ball_gap() > PICK_UP_WITHIN) return false;
    const Vec3 ball = _ball->world_position();
    return ball.y - ball_physics::ground_height(ball.x, ball.z) <= PICK_UP_BELOW &&
           glm::length(_ball->velocity()) < ROLLS;
}

bool Catching::recover() {
    if (!can_recover()) return false;
    block_pressed = false;
    enter_phase(Phase::recover);
    return true;
}

void Catching::_go_for_ball(double dt) {
    if (!_ball->live) return enter_phase(Phase::loose);  // somebody else has it
    const Vec3 ball = flat(_ball->world_position()), at = flat(body->world_position());
    const Vec3 way = ball + normalized_or(at - ball, {0, 0, 1}) * float(BESIDE_BALL) - at;
    walk(limit_length(way / float(std::max(dt, 0.001)), recovery.speed), dt);
}

void Catching::_pick_up() {
    if (phase_time < BENT) return;
    const bool in_mitt = glm::distance(body->pocket_world(), _ball->world_position()) < recovery.reach;
    const bool settled = loose_ball_gap() < recovery.settled_reach && glm::length(_ball->velocity()) < SETTLED &&
                         _ball->world_position().y < WAIST;
    if (in_mitt || settled) {
        receive();
        hint = "공 잡았다, 던져!";
    } else if (phase_time > recovery.patience) {
        enter_phase(Phase::loose);
    }
}

// --- what he does

void Catching::set_stance(const Vec2& stick) {
    const Vec2 stance = limit_length(stick, 1);
    if (!_steers_mitt() || stance == body->stance) return;  // a mitt that was dragged stays there
    body->stance = stance;
    set_mitt_stick(_stick);
}

void Catching::set_mitt_stick(const Vec2& stick) {
    if (!_steers_mitt()) return;
    _stick = limit_length(stick, 1);
    const Vec2 stance = body->stance;
    aim = {clamp(0.6f * _stick.x + 0.3f * stance.x, -0.75f, 0.75f),
           clamp(0.84f - 0.62f * _stick.y - 0.22f * stance.y, 0.15f, 1.34f)};
}

void Catching::drag_mitt(const Vec2& delta) {
    if (_steers_mitt())
        aim = {clamp(aim.x + 0.0025f * delta.x, -0.7f, 0.7f), clamp(aim.y - 0.0025f * delta.y, 0.15f, 1.42f)};
}

// --- the throw

bool Catching::begin_throw(const Vec3& target) {
    if (frozen || phase != Phase::held) return false;
    enter_phase(Phase::transfer);
    snap = {.hold = true, .from = body->skeleton->to_local(_ball->world_position()), .target = target};
    return true;
}

void Catching::release_throw() {
    if (phase != Phase::transfer || std::isfinite(snap.timing)) return;
    snap.hold = false;
    snap.timing = snap.clock - IDEAL_HOLD;
    if (snap.clock < SHORTEST_HOLD) cancel_throw();
}

void Catching::cancel_throw() {
    if (phase != Phase::transfer) return;
    enter_phase(Phase::held);
    snap = {};
    _ball->hold([this] { return body->pocket_world(); });
}

void Catching::_run_throw(double dt) {
    if (!throws()) return;
    const double next = snap.sample + hurry * dt;
    snap.sample = snap.hold ? std::min(next, std::max(COCK, snap.sample)) : std::min(next, FOLLOW_THROUGH);
    snap.clock += dt;
    if (phase == Phase::throwing && snap.sample >= FOLLOW_THROUGH) enter_phase(Phase::loose);
    else if (snap.hold && snap.clock > MAX_HOLD) release_throw();
}

// Each at its exact time of the motion, whatever the step.
std::optional<Vec3> Catching::_pass_on() {
    if (phase != Phase::transfer) return {};
    if (!snap.transferred && snap.sample >= PICKUP) {
        throw_pose(*body, PICKUP, snap.from);
        snap.transferred = true;
        _ball->hold([this] { return body->hand_world(); });
        _ball->capture_t = 1;
    }
    if (snap.sample < RELEASE) return {};
    throw_pose(*body, RELEASE, snap.from);
    snap.released = true;
    pop_time = since_catch();
    enter_phase(Phase::throwing);
    return body->hand_world();
}
