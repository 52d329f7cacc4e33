// The fielder's eye: follows the head of the posed body, but calmer; stays on the field's side of the fence.
#include "engine/scene/tree.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/player.h"

using namespace engine;

// Places the first-person camera at the head of the posed body, so the skeleton must hold the
// tick's pose before update_camera runs. The head's place is measured anew as _raw_eye and eased
// into _eye.steady, which lives on between ticks. Bob, the look-down shift and the fence limit go
// onto a copy, so they never feed back into the smoothing. Rotation and the downward lens shift
// follow from _pitch and their own eased values in _eye.
static constexpr double RISE_LIMIT = 2.4;       // m/s, of the eye's height outside dives
static constexpr double FENCE_GAP = 0.52;       // m, kept from the wall line
static constexpr float HEAD_TO_EYE = 0.12f;     // m ahead of the head joint
static constexpr uint64_t FLY_BALL_MEMORY = 10;  // ticks

Vec3 Player::running_camera_offset(double speed, double phase, double full_speed) const {
    // No bob up to 2.1 m/s. The sideways sway runs once per gait cycle and the vertical one twice,
    // once for each step.
    const double amount = smoothstep(2.1, full_speed, speed) * _settings.bob;
    return {float(0.009 * std::sin(TAU * phase) * amount), float(0.018 * std::cos(2 * TAU * phase) * amount), 0};
}

void Player::update_camera(double dt) {
    if (!_head) return;
    const float height_before = _camera->position().y;
    const double speed = ground_speed();
    const bool diving = is_diving();

    _raw_eye = to_local(_head->world_position()) - Vec3(0, 0, HEAD_TO_EYE);
    if (_catch.follows && _reaches_low()) _raw_eye.z += float(0.2 * _reach.weight);
    const Vec3 glove = to_local(_skeleton->world_pose(_bones.pocket).origin);
    _raw_eye.z += float(_tag.eye_back(_raw_eye.z - glove.z));
    // Faster running means less lag: at 2.5 m/s the clamp gives 0.5 and the time 0.115 s, against
    // 0.3 s when standing.
    double seconds = speed > 0.5 ? lerp(0.16, 0.07, clamp((speed - 0.5) / 4, 0.0, 1.0)) : 0.3;
    if (_catch || _throw) seconds = diving ? 0.06 : 0.14;
    if (dt <= 0 || !_eye.steady) {
        _eye.steady = _raw_eye;
    } else {
        const float height = _eye.steady->y;
        _eye.steady = lerp(*_eye.steady, _raw_eye, ease_fraction(1 / seconds, dt));
        // Easing alone would still pass on a sudden crouch, so the height moves at most 0.04 m in
        // a tick of 1/60 s. A dive is exempt.
        if (!diving) _eye.steady->y = float(move_toward(height, _eye.steady->y, RISE_LIMIT * dt));
    }

    Vec3 eye = *_eye.steady + Vec3(0, 0, 0.05 * smoothstep(-0.7, -1.2, _pitch));
    const double bob = _throw ? 1 - _throw.weight(_throw.sample_time()) : 1;
    if (!diving) eye += running_camera_offset(speed, _gait.phase) * float(bob);
    if (near_outfield_wall()) _keep_eye_inside_fence(eye);
    // Limited a second time, against the camera's last height, because bob was added after the
    // first limit.
    if (!diving && dt > 0) eye.y = float(move_toward(height_before, eye.y, RISE_LIMIT * dt));
    _camera->set_position(eye);

    _eye.looked = false;
    if (_pitch < MIN_PITCH) _pitch = lerp(_pitch, MIN_PITCH, clamp(6 * dt, 0.0, 1.0));
    _pitch = std::min(_pitch, MAX_PITCH);
    Vec3 wanted = _head_follow_angles();
    if (_tag.held) wanted.x = float(_tag.nod(_raw_eye.z - glove.z, glove.y - _raw_eye.y, _pitch));
    _eye.follows = dt <= 0 ? wanted : lerp(_eye.follows, wanted, clamp(10 * dt, 0.0, 1.0));
    _turn_eye();
    _update_ground_view(dt);
}

void Player::_turn_eye() {
    // The head may nod further than a view can without tipping over. After a dive that a throw has cut short it gets
    // level again.
    const double nod = clamp(_pitch + _eye.follows.x, -1.5, 1.5);
    _camera->set_rotation({float(nod), float(_dive.look_yaw) + _eye.follows.y, _eye.follows.z});
}

void Player::_keep_eye_inside_fence(Vec3& eye) const {
    const Vec3 feet = world_position();
    const double gap = ball_physics::wall_radius(feet.x, feet.z) - glm::length(Vec2(feet.x, feet.z));
    // Fades the eye's sideways and forward offset: all of it at a gap of 2 m, half at 1.425 m,
    // none from 0.85 m on, where the eye is right over his feet.
    const float kept = float(1 - smoothstep(2.0, 0.85, gap));
    eye.x *= kept;
    eye.z *= kept;
    Vec3 place = to_world(eye);
    const double distance = glm::length(Vec2(place.x, place.z));
    const double limit = ball_physics::wall_radius(place.x, place.z) - FENCE_GAP;
    if (distance <= limit) return;
    // Pulls the point back along the line to the field's origin; its height stays.
    const float share = float(limit / distance);
    eye = to_local({place.x * share, place.y, place.z * share});
}

void Player::_update_ground_view(double dt) {
    double wanted = 0;
    if (_settings.ground_view && !_inspecting && !is_diving() && !_held.ball) {
        const std::optional<Vec3> ball = receive_hint();
        const bool low_ball = ball && ball->y < 0.6f && ball->z < 0.2f;
        const bool low_catch = _catch && _reaches_low();
        const bool fly_ball = _fly_ball_tick && tree() && tree()->ticks() - *_fly_ball_tick <= FLY_BALL_MEMORY;
        // Looking down at -0.62 rad needs no shift, at -0.4 he gets half, from -0.18 up the full
        // one. A recent fly ball rules it out.
        if ((low_ball || low_catch) && !fly_ball) wanted = smoothstep(-0.62, -0.18, _pitch);
    }
    if (_tag.held) wanted = 1;  // the glove sweeps low before him
    const double seconds = wanted > _eye.ground ? 0.22 : 0.4;
    _eye.ground = dt <= 0 ? wanted : lerp(_eye.ground, wanted, ease_fraction(1 / seconds, dt));
    // Easing only creeps towards 0, so a tiny rest is shown as none.
    const double shown = _eye.ground < 0.002 ? 0 : _eye.ground;
    _camera->lens_shift.y = -float(2 * GROUND_VIEW_SHIFT * shown);  // in half heights; downwards
}
