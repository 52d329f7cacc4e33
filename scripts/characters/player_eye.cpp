// The fielder's eye: follows the head of the posed body, but calmer; stays on the field's side of the fence.
#include "engine/scene/tree.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/player.h"

using namespace engine;

static constexpr double RISE_LIMIT = 2.4;       // m/s, of the eye's height outside dives
static constexpr double FENCE_GAP = 0.52;       // m, kept from the wall line
static constexpr float HEAD_TO_EYE = 0.12f;     // m ahead of the head joint
static constexpr uint64_t FLY_BALL_MEMORY = 10;  // ticks

Vec3 Player::running_camera_offset(double speed, double phase, double full_speed) const {
    const double amount = smoothstep(2.1, full_speed, speed) * camera_bob;
    return {float(0.009 * std::sin(TAU * phase) * amount), float(0.018 * std::cos(2 * TAU * phase) * amount), 0};
}

void Player::_update_camera(double dt) {
    if (!head_attachment) return;
    const float height_before = camera->position().y;
    const double speed = ground_speed();
    const bool diving = is_diving();

    raw_eye = to_local(head_attachment->world_position()) - Vec3(0, 0, HEAD_TO_EYE);
    if (adaptive_catch && reaches_low()) raw_eye.z += float(0.2 * catch_reach_weight);
    const Vec3 glove = to_local(avatar_skeleton->world_pose(bones.pocket).origin);
    raw_eye.z += float(home_tag.eye_back(raw_eye.z - glove.z));
    double seconds = speed > 0.5 ? lerp(0.16, 0.07, clamp((speed - 0.5) / 4, 0.0, 1.0)) : 0.3;
    if (action_active || throw_active) seconds = diving ? 0.06 : 0.14;
    if (dt <= 0 || !stable_eye) {
        stable_eye = raw_eye;
    } else {
        const float height = stable_eye->y;
        stable_eye = lerp(*stable_eye, raw_eye, ease_fraction(1 / seconds, dt));
        if (!diving) stable_eye->y = float(move_toward(height, stable_eye->y, RISE_LIMIT * dt));
    }

    Vec3 eye = *stable_eye + Vec3(0, 0, 0.05 * smoothstep(-0.7, -1.2, pitch));
    const double bob = throw_active ? 1 - _throw_body_weight() : 1;
    if (!diving) eye += running_camera_offset(speed, locomotion.phase) * float(bob);
    if (near_outfield_wall()) _keep_eye_inside_fence(eye);
    if (!diving && dt > 0) eye.y = float(move_toward(height_before, eye.y, RISE_LIMIT * dt));
    camera->set_position(eye);

    assist_pitch = false;
    if (pitch < MIN_PITCH) pitch = lerp(pitch, MIN_PITCH, clamp(6 * dt, 0.0, 1.0));
    pitch = std::min(pitch, MAX_PITCH);
    Vec3 wanted = _head_follow_angles();
    if (home_tag.held) wanted.x = float(home_tag.nod(raw_eye.z - glove.z, glove.y - raw_eye.y, pitch));
    dive_view = dt <= 0 ? wanted : lerp(dive_view, wanted, clamp(10 * dt, 0.0, 1.0));
    _turn_eye();
    _update_ground_view(dt);
}

void Player::_turn_eye() {
    // The head may nod further than a view can without tipping over. After a dive that a throw has cut short it gets
    // level again.
    const double nod = clamp(pitch + dive_view.x, -1.5, 1.5);
    camera->set_rotation({float(nod), float(dive_look_yaw) + dive_view.y, dive_view.z});
}

void Player::_keep_eye_inside_fence(Vec3& eye) const {
    const Vec3 feet = world_position();
    const double gap = ball_physics::wall_radius(feet.x, feet.z) - glm::length(Vec2(feet.x, feet.z));
    const float kept = float(1 - smoothstep(2.0, 0.85, gap));
    eye.x *= kept;
    eye.z *= kept;
    Vec3 place = to_world(eye);
    const double distance = glm::length(Vec2(place.x, place.z));
    const double limit = ball_physics::wall_radius(place.x, place.z) - FENCE_GAP;
    if (distance <= limit) return;
    const float share = float(limit / distance);
    eye = to_local({place.x * share, place.y, place.z * share});
}

void Player::_update_ground_view(double dt) {
    double wanted = 0;
    if (ground_view_assist && !inspecting && !is_diving() && !holding_ball) {
        const bool low_ball = receive_hint_live() && receive_hint_local->y < 0.6f && receive_hint_local->z < 0.2f;
        const bool low_catch = action_active && reaches_low();
        const bool fly_ball = _fly_ball_tick && tree() && tree()->ticks() - *_fly_ball_tick <= FLY_BALL_MEMORY;
        if ((low_ball || low_catch) && !fly_ball) wanted = smoothstep(-0.62, -0.18, pitch);
    }
    if (home_tag.held) wanted = 1;  // the glove sweeps low before him
    const double seconds = wanted > ground_view ? 0.22 : 0.4;
    ground_view = dt <= 0 ? wanted : lerp(ground_view, wanted, ease_fraction(1 / seconds, dt));
    const double shown = ground_view < 0.002 ? 0 : ground_view;
    camera->lens_shift.y = -float(2 * GROUND_VIEW_SHIFT * shown);  // in half heights; downwards
}
