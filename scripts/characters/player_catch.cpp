// The fielder's catches: which one, when it runs, waits and ends. How it looks is player_catch_pose.cpp.
#include "engine/scene/tree.h"
#include "scripts/characters/player.h"

using namespace engine;

static constexpr double JUMP_DURATION = 1.25, WALL_JUMP_DURATION = 1.55;  // s
static constexpr double WALL_JUMP_SPEED = 7.15;                          // m/s
static constexpr double AIR_FROM = 0.18, AIR_TO = 0.64;                  // the flight in the jump's clip, shares

double Player::_flight_time() const { return stepped_by_physics() ? 2 * jump_speed_now / gravity : JUMP_FLIGHT_TIME; }

double Player::_clip_fraction() const {
    if (action_kind != CatchKind::jump) return clamp(action_time / std::max(action_duration, 0.001), 0.0, 1.0);
    // The clip goes with the real jump, however high it is.
    if (!jump_started) return AIR_FROM * clamp(action_time / JUMP_WINDUP, 0.0, 1.0);
    if (jump_landed_time < 0) return lerp(AIR_FROM, AIR_TO, clamp(jump_air_time / _flight_time(), 0.0, 1.0));
    return lerp(AIR_TO, 1, clamp((action_time - jump_landed_time) / LANDING, 0.0, 1.0));
}

void Player::play_catch(CatchKind kind, std::optional<Vec3> ball) {
    const auto motion = _catches.find(kind);
    if (paused || loading || throw_active || action_active || motion == _catches.end()) return;
    const bool jump = kind == CatchKind::jump, physical = stepped_by_physics();
    if (jump && physical && !on_floor()) return;
    action_active = true;
    adaptive_catch = _followed_ball = false;
    action_kind = kind;
    action_time = 0;
    _action_motion = &motion->second;
    wall_jump = jump && near_outfield_wall();
    action_duration = jump ? (wall_jump ? WALL_JUMP_DURATION : JUMP_DURATION) : _action_motion->length();
    jump_speed_now = wall_jump ? WALL_JUMP_SPEED : JUMP_SPEED;
    lower_body_weight = ground_speed() > 0.2 ? 0 : 1;
    jump_pending = jump && physical;
    jump_started = false;
    jump_air_time = 0;
    jump_landed_time = -1;
    catch_uses_prediction = !ball && predicted_landing_point;
    catch_target_world = catch_uses_prediction ? predicted_landing_point : ball;
    catch_target_locked = _dive_target_fixed = false;
    _lock_fraction = 0;
    catch_reach_weight = 0;
    _stoop = _down = _sunk = 0;
    _led = Vec3(0.0f);
    _catch_pose_blend = 1;
    if (is_dive(kind)) _begin_dive();
    _remember_pose();
}

void Player::hold_catch(CatchKind kind) {
    const bool jump = kind == CatchKind::jump;
    if (jump && adaptive_catch) _finish_action();
    if (is_diving()) return;
    if (action_active && (action_kind == kind || (adaptive_catch && kind == CatchKind::plain))) {
        catch_hold = !jump;
        return;
    }
    play_catch(kind);
    catch_hold = action_active && !jump;
    catch_hold_elapsed = 0;
    adaptive_catch = _followed_ball = catch_hold && kind == CatchKind::plain;
    if (!adaptive_catch) return;
    catch_uses_prediction = false;
    catch_target_world.reset();
    _update_adaptive_catch(0);
}

void Player::release_catch() { barehand_held = receiving_throw = catch_hold = adaptive_catch = false; }

void Player::_finish_action() {
    if (is_diving()) {
        _set_yaw(yaw() + dive_look_yaw);
        body_offset = wrap_angle(body_offset - dive_look_yaw);  // the body lies as it lay
        if (stable_eye) stable_eye = turn_y(-dive_look_yaw) * *stable_eye;  // and so does his head
        _last_yaw = yaw();
    }
    dive_look_yaw = 0;
    action_active = adaptive_catch = catch_hold = false;
    action_kind = CatchKind::none;
    _action_motion = nullptr;
    if (avatar) avatar->set_position(Vec3(0.0f));
    jump_pending = jump_started = false;
    catch_reach_weight = 0;
    catch_target_world.reset();
    floor_snap = 0.3f;
}

void Player::set_receive_hint(std::optional<Vec3> in_body_frame) {
    receive_hint_local = in_body_frame;
    receive_hint_age = 0;
}

void Player::set_ball_flight(const Vec3& position, const Vec3& ball_velocity, double ball_gravity,
                             double ground_height) {
    const double g = std::max(ball_gravity, 0.01), height = std::max(position.y - ground_height, 0.0);
    if (height > 0.7 && ball_velocity.y < -3) _fly_ball_tick = tree() ? tree()->ticks() : 0;
    const double up = ball_velocity.y, time = (up + std::sqrt(up * up + 2 * g * height)) / g;
    predicted_landing_point = position + ball_velocity * float(time);
    predicted_landing_point->y = float(ground_height);
}

double Player::catch_assist_radius() const {
    const bool diving = is_diving() && action_time >= 0.07 && action_time <= std::min(action_duration - 0.8, 0.95);
    return diving ? 0.52 : 0.4;
}

bool Player::low_backhand() const {
    return action_kind == CatchKind::backhand && receive_hint_live() && receive_hint_local->y < 0.75f;
}

Vec3 Player::manual_receive_reference() const {
    if (barehand_held) return to_world({0.18f, 0.08f, -0.76f});
    if (action_kind == CatchKind::low) return to_world({-0.1f, 0.075f, -0.84f});
    if (low_backhand()) return to_world({0.28f, 0.08f, -0.62f});
    if (action_kind == CatchKind::backhand) return camera->to_world({0.04f, -0.07f, -0.54f});
    return camera->to_world({-0.1f, lerp(-0.055, 0.055, smoothstep(0.22, 0.8, pitch)), -0.52f});
}

// --- the running action

void Player::_follow_prediction() {
    if (!action_active || !catch_uses_prediction || catch_target_locked) return;
    if (predicted_landing_point) {
        catch_target_world = predicted_landing_point;
    } else {
        catch_target_locked = true;
        _lock_fraction = _clip_fraction();
    }
}

void Player::_advance_action(double dt) {
    if (!action_active) return;
    const double before = action_time;
    action_time += dt;
    if (!catch_hold) return;
    catch_hold_elapsed += dt;
    if (catch_hold_elapsed > CATCH_HOLD_MAX && !adaptive_catch) {
        catch_hold = false;
    } else if (action_time > _hold_point()) {
        // Pressed again after the ball's moment: back to it, but not in one step.
        if (before > _hold_point() + 0.001) _fade_catch_pose();
        action_time = _hold_point();
    }
}

bool Player::_launch_jump(double dt) {
    if (!action_active) return false;
    if (jump_started && jump_landed_time < 0) jump_air_time += dt;
    if (!jump_pending || action_time < JUMP_WINDUP) return false;
    jump_pending = false;
    if (!on_floor()) return false;
    velocity.y = float(jump_speed_now);
    floor_snap = 0;
    jump_started = true;
    jump_air_time = 0;
    return true;
}

void Player::_end_jump_or_action() {
    if (!action_active) return;
    if (jump_started && jump_landed_time < 0) {
        if (!on_floor()) return;
        jump_landed_time = action_time;
        floor_snap = 0.3f;
    }
    const double end = jump_started ? jump_landed_time + LANDING : action_duration;
    if (action_time >= end) _finish_action();
}

void Player::_advance_action_on_frame_time(double dt) {
    if (!action_active) return;
    _advance_action(dt);
    if (action_kind == CatchKind::jump) {
        jump_started = action_time >= JUMP_WINDUP;
        jump_air_time = action_time - JUMP_WINDUP;
        if (action_time >= JUMP_WINDUP + JUMP_FLIGHT_TIME) jump_landed_time = JUMP_WINDUP + JUMP_FLIGHT_TIME;
        avatar->set_position({0, jump_clip_lift(_clip_fraction()), 0});
    }
    if (action_time >= action_duration) _finish_action();
}

double Player::jump_clip_lift(double fraction) {
    const double wave = std::sin(PI * clamp((fraction - AIR_FROM) / (AIR_TO - AIR_FROM), 0.0, 1.0));
    return 0.34 * wave * wave;
}

// --- a held catch that follows the ball

CatchKind Player::_wanted_receive_pose() const {
    const bool hint = receive_hint_live();
    const auto is = [this](CatchKind kind) { return action_kind == kind; };
    if (barehand_held) return CatchKind::low;
    if (receiving_throw) return hint && receive_hint_local->y > 1.85f ? CatchKind::overhead : CatchKind::plain;
    if (!hint) {  // where he looks
        if (pitch > (is(CatchKind::overhead) ? 0.22 : 0.32)) return CatchKind::overhead;
        if (pitch < (is(CatchKind::low) ? -0.47 : -0.55)) return CatchKind::low;
        return pitch < (is(CatchKind::backhand) ? -0.1 : -0.16) ? CatchKind::backhand : CatchKind::plain;
    }
    const Vec3& ball = *receive_hint_local;
    if (ball.y > 1.85f) return CatchKind::overhead;
    if (ball.x > (is(CatchKind::backhand) ? 0.14f : 0.24f) && ball.y < 1.15f) return CatchKind::backhand;
    return ball.y < 0.75f ? CatchKind::low : CatchKind::plain;
}

void Player::_fade_catch_pose() {
    _catch_pose_from = avatar_skeleton->poses();
    _catch_legs_fade = lower_body_weight > 0;
    _catch_pose_blend = 0;
}

void Player::_update_adaptive_catch(double dt) {
    _catch_pose_blend = std::min(_catch_pose_blend + dt / 0.18, 1.0);
    if (!adaptive_catch || !action_active) return;
    const CatchKind wanted = _wanted_receive_pose();
    // A backhand is the body's forward or low catch with the glove led across.
    const bool low = receive_hint_live() && receive_hint_local->y < 0.75f;
    const auto clip = _catches.find(wanted != CatchKind::backhand ? wanted : low ? CatchKind::low : CatchKind::plain);
    const bool known = clip != _catches.end() && _catches.contains(wanted);
    if (known && (action_kind != wanted || _action_motion != &clip->second)) {
        _fade_catch_pose();
        const double progress = clamp(action_time / std::max(_hold_point(), 0.001), 0.0, 1.0);
        action_kind = wanted;
        _action_motion = &clip->second;
        action_duration = _action_motion->length();
        action_time = progress * _hold_point();
    }
    catch_uses_prediction = catch_target_locked = false;
    catch_target_world = fp_receive;
    if (!fp_receive && reaches_low()) catch_target_world = manual_receive_reference();
}
