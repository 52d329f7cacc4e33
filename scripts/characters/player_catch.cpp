// The fielder's catches: which one, when it runs, waits and ends. How it looks is player_catch_pose.cpp.
#include "engine/scene/tree.h"
#include "scripts/characters/player.h"

using namespace engine;

static constexpr double JUMP_DURATION = 1.25, WALL_JUMP_DURATION = 1.55;  // s
static constexpr double WALL_JUMP_SPEED = 7.15;                          // m/s
// Up to 0.18 of the clip he winds up, from 0.64 on he lands. _clip_fraction and jump_clip_lift
// both rest on these shares, so they must fit the clip.
static constexpr double AIR_FROM = 0.18, AIR_TO = 0.64;                  // the flight in the jump's clip, shares

// Up and down again to the same height takes twice the speed over gravity. Without physics there
// is no take-off speed to go by, and the time is fixed.
double Player::_flight_time() const {
    return stepped_by_physics() ? 2 * _catch.jump.speed / GRAVITY : JUMP_FLIGHT_TIME;
}

// A jump's wind-up, flight and landing are each stretched over their own part of the clip. Half
// way through the flight gives 0.18 + 0.5 * 0.46 = 0.41, whether the jump is a plain one or at the
// wall.
double Player::_clip_fraction() const {
    if (_catch.kind != CatchKind::jump) return clamp(_catch.time / std::max(_catch.duration, 0.001), 0.0, 1.0);
    // The clip goes with the real jump, however high it is.
    if (!_catch.jump.started) return AIR_FROM * clamp(_catch.time / JUMP_WINDUP, 0.0, 1.0);
    if (_catch.jump.landed < 0) return lerp(AIR_FROM, AIR_TO, clamp(_catch.jump.air_time / _flight_time(), 0.0, 1.0));
    return lerp(AIR_TO, 1, clamp((_catch.time - _catch.jump.landed) / LANDING, 0.0, 1.0));
}

void Player::play_catch(CatchKind kind, std::optional<Vec3> ball) { _start_catch(kind, ball, 0); }

void Player::_start_catch(CatchKind kind, std::optional<Vec3> ball, double turn) {
    const auto motion = _catch_motions.find(kind);
    // A running catch is never replaced here: who wants another must call end_catch first, as
    // start_dive does.
    if (_paused || _loading || _throw || _catch || motion == _catch_motions.end()) return;
    const bool jumps = kind == CatchKind::jump, physical = stepped_by_physics();
    if (jumps && physical && !on_floor()) return;
    const bool wall = jumps && near_outfield_wall();
    _catch = {};
    _catch.kind = kind;
    _catch.duration = !jumps ? motion->second.length() : wall ? WALL_JUMP_DURATION : JUMP_DURATION;
    // With physics the leap waits for _launch_jump, after the wind-up. Without it,
    // _advance_catch_on_frame_time works the jump out from the time alone.
    _catch.jump.pending = jumps && physical;
    _catch.jump.over_wall = wall;
    _catch.jump.speed = wall ? WALL_JUMP_SPEED : JUMP_SPEED;
    _reach = {};
    _reach.motion = &motion->second;
    // On the run the gait keeps the legs from the first frame; standing, the catch has them at
    // once.
    _reach.legs = ground_speed() > 0.2 ? 0 : 1;
    // With no ball given he reaches for the expected landing point, which _follow_prediction then
    // keeps up to date.
    _reach.predicted = !ball && _landing;
    _reach.target = _reach.predicted ? _landing : ball;
    if (is_dive(kind)) _begin_dive(turn);
    _remember_pose();
}

void Player::hold_catch(CatchKind kind, bool from_friend) {
    const bool jumps = kind == CatchKind::jump;
    // _start_catch would refuse the jump while the following catch still runs.
    if (jumps && _catch.follows) end_catch();
    if (is_diving()) return;
    // A following catch changes its kind as the ball moves, so a plain request goes on with it
    // whatever its kind is now.
    const bool goes_on = _catch && (kind == CatchKind::plain ? _catch.follows : kind == _catch.kind);
    // If a catch of another kind is running, this does nothing, and the lines below hold that one
    // instead.
    if (!goes_on) play_catch(kind);
    if (!_catch) return;
    _catch.held = !jumps;
    _catch.from_friend = from_friend;
    // held_for is not set back for a catch that goes on, so asking again does not stretch
    // CATCH_HOLD_MAX.
    if (goes_on) return;
    _catch.held_for = 0;
    _catch.follows = _reach.followed = kind == CatchKind::plain;
    if (!_catch.follows) return;
    _reach.predicted = false;
    _reach.target.reset();
    // A step of no time picks the pose and target at once.
    _update_adaptive_catch(0);
}

// The catch is not cut off: its time is no longer stopped at the hold point and runs on to the
// end.
void Player::release_catch() { _catch.bare = _catch.from_friend = _catch.held = _catch.follows = false; }

void Player::end_catch() {
    if (is_diving()) {
        // His yaw takes over where he looked, and the body's offset gives back as much. From yaw 0
        // and a look of 0.5, yaw becomes 0.5 and the offset falls by 0.5. This needs _dive, so it
        // comes before the clearing.
        _set_yaw(yaw() + _dive.look_yaw);
        _body_offset = wrap_angle(_body_offset - _dive.look_yaw);  // the body lies as it lay
        if (_eye.steady) _eye.steady = turn_y(-_dive.look_yaw) * *_eye.steady;  // and so does his head
        _last_yaw = yaw();
    }
    _catch = {};
    _reach = {};
    _dive = {};
    // Takes back the lift of a jump on frame time, and below it the floor snap that _launch_jump
    // took away, also when the jump is broken off.
    if (_avatar) _avatar->set_position(Vec3(0.0f));
    floor_snap = 0.3f;
}

bool Player::can_receive() const {
    if (_paused || _throw || _held.ball || !_catch) return false;
    // The window closes at 1.2 s or 0.65 s before the end, whichever is earlier: a dive of 1.6 s
    // can receive until 0.95.
    if (is_diving()) return _catch.time >= 0.07 && _catch.time <= std::min(1.2, _catch.duration - 0.65);
    return _catch.held || _reach.weight > 0.18;
}

void Player::set_receive_hint(std::optional<Vec3> in_body_frame) {
    _hint = in_body_frame;
    _hint_age = 0;
}

void Player::set_ball_flight(const Vec3& position, const Vec3& ball_velocity, double ball_gravity,
                             double ground_height) {
    const double g = std::max(ball_gravity, 0.01), height = std::max(position.y - ground_height, 0.0);
    if (height > 0.7 && ball_velocity.y < -3) _fly_ball_tick = tree() ? tree()->ticks() : 0;
    // The later root of height + up * t - g * t * t / 2 = 0. From 2 m with no upward speed and g =
    // 9.8 that is about 0.64 s. The limits above keep the root real and the divisor above zero.
    const double up = ball_velocity.y, time = (up + std::sqrt(up * up + 2 * g * height)) / g;
    constexpr float ARM_LAG = 0.06f;  // s
    _coming = position + ball_velocity * ARM_LAG;
    _landing = position + ball_velocity * float(time);
    // The straight line above leaves gravity out, which is right for x and z only; the height is
    // the ground's.
    _landing->y = float(ground_height);
}

double Player::catch_assist_radius() const {
    const bool diving = is_diving() && _catch.time >= 0.07 && _catch.time <= std::min(_catch.duration - 0.8, 0.95);
    return diving ? 0.52 : 0.4;
}

bool Player::_low_backhand() const {
    return _catch.kind == CatchKind::backhand && receive_hint() && receive_hint()->y < 0.75f;
}

// Low poses are placed from the body and the others from the camera, so that the glove goes with
// his look. The low backhand must be asked for before the plain one, being of the same kind.
Vec3 Player::manual_receive_reference() const {
    if (_catch.bare) return to_world({0.18f, 0.08f, -0.76f});
    if (_catch.kind == CatchKind::low) return to_world({-0.1f, 0.075f, -0.84f});
    if (_low_backhand()) return to_world({0.28f, 0.08f, -0.62f});
    if (_catch.kind == CatchKind::backhand) return _camera->to_world({0.04f, -0.07f, -0.54f});
    return _camera->to_world({-0.1f, lerp(-0.055, 0.055, smoothstep(0.22, 0.8, _pitch)), -0.52f});
}

// --- the running catch

void Player::_follow_prediction() {
    if (!_catch || !_reach.predicted || _reach.locked) return;
    if (_landing) {
        _reach.target = _landing;
    } else {
        // The prediction is gone: the last target stays, and the clip's place is kept so that
        // _reach_for_target lets the glove go from there on.
        _reach.locked = true;
        _reach.lock_fraction = _clip_fraction();
    }
}

void Player::_advance_catch(double dt) {
    if (!_catch) return;
    const double before = _catch.time;
    _catch.time += dt;
    if (!_catch.held) return;
    _catch.held_for += dt;
    // Only a catch that does not follow the ball tires. Then its time is free again and it plays
    // out.
    if (_catch.held_for > CATCH_HOLD_MAX && !_catch.follows) {
        _catch.held = false;
    } else if (_catch.time > _hold_point()) {
        // Pressed again after the ball's moment: back to it, but not in one step.
        if (before > _hold_point() + 0.001) _fade_catch_pose();
        _catch.time = _hold_point();
    }
}

bool Player::_launch_jump(double dt) {
    if (!_catch) return false;
    Catch::Jump& jump = _catch.jump;
    if (_catch.airborne()) jump.air_time += dt;
    if (!jump.pending || _catch.time < JUMP_WINDUP) return false;
    // Dropped before the floor is asked for: if he lost it during the wind-up there is no leap
    // later either, and the catch ends by its duration.
    jump.pending = false;
    if (!on_floor()) return false;
    velocity.y = float(jump.speed);
    // The snap would pull him back to the floor as he leaves it.
    floor_snap = 0;
    jump.started = true;
    return true;
}

void Player::_end_jump_or_catch() {
    if (!_catch) return;
    if (_catch.airborne()) {
        if (!on_floor()) return;
        _catch.jump.landed = _catch.time;
        floor_snap = 0.3f;
    }
    // A jump that took off lasts until it has landed and LANDING has passed, however long it flew;
    // duration does not count for it.
    const double end = _catch.jump.started ? _catch.jump.landed + LANDING : _catch.duration;
    if (_catch.time >= end) end_catch();
}

void Player::_advance_catch_on_frame_time(double dt) {
    if (!_catch) return;
    _advance_catch(dt);
    if (_catch.kind == CatchKind::jump) {
        Catch::Jump& jump = _catch.jump;
        jump.started = _catch.time >= JUMP_WINDUP;
        jump.air_time = _catch.time - JUMP_WINDUP;
        if (_catch.time >= JUMP_WINDUP + JUMP_FLIGHT_TIME) jump.landed = JUMP_WINDUP + JUMP_FLIGHT_TIME;
        // _pose_catch takes this same lift out of the pelvis. With physics the real jump replaces
        // it; here the whole avatar is raised instead.
        _avatar->set_position({0, jump_clip_lift(_clip_fraction()), 0});
    }
    if (_catch.time >= _catch.duration) end_catch();
}

// A squared sine leaves and meets the ground without a jerk. It is zero outside the flight and
// highest, 0.34 m, at 0.41 of the clip.
double Player::jump_clip_lift(double fraction) {
    const double wave = std::sin(PI * clamp((fraction - AIR_FROM) / (AIR_TO - AIR_FROM), 0.0, 1.0));
    return 0.34 * wave * wave;
}

// --- a held catch that follows the ball

CatchKind Player::_wanted_receive_pose() const {
    const std::optional<Vec3> ball = receive_hint();
    // The pose he is in has the easier limit, so he does not waver. With no ball known, a pitch of
    // 0.25 keeps him overhead but does not bring him there.
    const auto is = [this](CatchKind kind) { return _catch.kind == kind; };
    if (_catch.bare) return CatchKind::low;
    if (_catch.from_friend) return ball && ball->y > 1.85f ? CatchKind::overhead : CatchKind::plain;
    if (!ball) {  // where he looks
        if (_pitch > (is(CatchKind::overhead) ? 0.22 : 0.32)) return CatchKind::overhead;
        if (_pitch < (is(CatchKind::low) ? -0.47 : -0.55)) return CatchKind::low;
        return _pitch < (is(CatchKind::backhand) ? -0.1 : -0.16) ? CatchKind::backhand : CatchKind::plain;
    }
    if (ball->y > 1.85f) return CatchKind::overhead;
    if (ball->x > (is(CatchKind::backhand) ? 0.14f : 0.24f) && ball->y < 1.15f) return CatchKind::backhand;
    return ball->y < 0.75f ? CatchKind::low : CatchKind::plain;
}

void Player::_fade_catch_pose() {
    _reach.fades_from = _skeleton->poses();
    // Legs that the gait has are left out of the fade, or they would be held back in an old step.
    _reach.legs_fade = _reach.legs > 0;
    _reach.fade = 0;
}

void Player::_update_adaptive_catch(double dt) {
    // Stands before the check below, so that a fade begun by a catch that does not follow runs out
    // too, in 0.18 s.
    _reach.fade = std::min(_reach.fade + dt / 0.18, 1.0);
    if (!_catch.follows) return;
    const CatchKind wanted = _wanted_receive_pose();
    // A backhand is the body's forward or low catch with the glove led across.
    const CatchKind across = receive_hint() && receive_hint()->y < 0.75f ? CatchKind::low : CatchKind::plain;
    const auto clip = _catch_motions.find(wanted == CatchKind::backhand ? across : wanted);
    // The motion is compared as well as the kind: a backhand stays a backhand while the ball drops
    // below 0.75 m and its clip changes.
    if (clip != _catch_motions.end() && (_catch.kind != wanted || _reach.motion != &clip->second)) {
        _fade_catch_pose();
        // Progress is measured against the old hold point, before kind and duration change, and
        // laid on the new one. At 0.3 s of 0.6 he is half way, and goes on at 0.4 s if the new one
        // is 0.8.
        const double progress = clamp(_catch.time / std::max(_hold_point(), 0.001), 0.0, 1.0);
        _catch.kind = wanted;
        _reach.motion = &clip->second;
        _catch.duration = _reach.motion->length();
        _catch.time = progress * _hold_point();
    }
    _reach.predicted = _reach.locked = false;
    _reach.target = _glove_to;
    if (!_glove_to && _reaches_low()) _reach.target = manual_receive_reference();
}
