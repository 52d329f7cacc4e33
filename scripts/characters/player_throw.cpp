// The fielder's throw: its clock, which may wait cocked, its pose and the one moment at which the ball leaves the hand.
#include "scripts/characters/player.h"

using namespace engine;

bool Player::play_throw(const Vec3& target) {
    const bool running = ground_speed() > 1.6;
    const BodyMotion& motion = running ? _running_throw : _standing_throw;
    if (loading || throw_active || !motion) return false;
    throw_footwork.begin(*avatar_skeleton, bones, world_position(), target);
    _start_throw(target);
    throw_name = running ? "ThrowRun" : "Throw";
    _throw_motion = &motion;
    _throw_facts = &motion_facts(throw_name);
    throw_length = _throw_motion->length();
    throw_release = _throw_facts->release.value_or(0.62 * throw_length);
    const Vec2 way = _throw_facts->throw_dir.value_or(Vec2(0, -1));
    _throw_body_offset = std::atan2(way.x, -way.y);
    const Vec3 to_target = target - world_position();
    _throw_yaw_from = yaw();
    _throw_yaw_to = yaw_of(to_target.x, to_target.z);
    return true;
}

// What every throw begins with.
void Player::_start_throw(const Vec3& target) {
    _pose_snapshot = avatar_skeleton->poses();
    _taken_over.begin(*avatar_skeleton, 0.3);  // his legs may come up from a low catch
    _finish_action();
    special_throw.clear();
    throw_target = target;
    throw_released_flag = throw_release_pending = false;
    throw_time = 0;
    throw_pace = 1;
    throw_active = true;
}

double Player::_advance_throw(double dt) {
    const double before = throw_time;
    if (throw_hold) {
        const double stop = throw_release - THROW_COCK;
        throw_pace = std::min(1.0, std::sqrt(std::max(stop - throw_time, 0.0) / 0.1));
        throw_time = std::max(before, std::min(stop, throw_time + dt * throw_rate * throw_pace));
    } else {
        const double pace = move_toward(throw_pace, 1, 15 * dt);
        throw_time += dt * throw_rate * (throw_pace + pace) / 2;
        throw_pace = pace;
    }
    if (!throw_released_flag && throw_time >= throw_release) throw_released_flag = throw_release_pending = true;
    if (throw_time >= throw_length && !throw_release_pending) throw_active = false;
    return throw_time - before;
}

double Player::_throw_sample_time() const {
    return throw_release_pending ? throw_release : std::min(throw_time, throw_length);
}

double Player::_throw_weight(double time) const {
    return smoothstep(0, 0.2, time) * (1 - smoothstep(throw_length - 0.3, throw_length, time));
}

void Player::_throw_tick(double dt) {
    const double before = throw_time;
    _advance_throw(dt);
    if (!throw_auto_turn || !special_throw.empty()) return;
    const double turn = 0.42 * std::max(1.0, throw_rate);  // of the clip: a faster throw turns his eyes no faster
    _set_yaw(lerp_angle(_throw_yaw_from, _throw_yaw_to, smoothstep(0, turn, throw_time)));
    if (throw_target) {
        const Vec3 way = *throw_target - camera->world_position();
        const double up = std::atan2(way.y, glm::length(Vec2(way.x, way.z))) + 0.16;
        pitch = lerp(pitch, clamp(up, MIN_PITCH, MAX_PITCH), clamp(6 * dt, 0.0, 1.0));
        _turn_eye();
    }
    const Vec3 travel = _root_velocity(*_throw_facts, before, throw_time, body_offset, dt);
    velocity = {travel.x, velocity.y, travel.z};
}

void Player::_pose_throw(double dt) {
    if (!throw_active) return;
    if (!stepped_by_physics()) _advance_throw(dt);
    if (!throw_active) return;
    if (!special_throw.empty()) {
        _pose_glove_toss();
        return;
    }
    const double time = _throw_sample_time();
    const double in = smoothstep(0, 0.2, time), out = 1 - smoothstep(throw_length - 0.3, throw_length, time);
    BonePose hips = avatar_skeleton->pose(bones.pelvis);
    avatar_skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        // Who turns himself keeps his legs. What the clip does with the hips is laid on apart.
        const auto posed = [&](int bone) -> BonePose* {
            if (throw_auto_turn || !_lower_bones[size_t(bone)]) return &poses[size_t(bone)];
            return bone == bones.pelvis ? &hips : nullptr;
        };
        _throw_motion->sample(
            time,
            [&](int bone, const Quat& rotation) {
                if (BonePose* now = posed(bone)) {
                    const Quat& from = _pose_snapshot[size_t(bone)].rotation;
                    now->rotation = slerp(now->rotation, in < 1 ? slerp(from, rotation, in) : rotation, out);
                }
            },
            [&](int bone, const Vec3& position) {
                if (BonePose* now = posed(bone)) {
                    now->position = lerp(now->position, lerp(_pose_snapshot[size_t(bone)].position, position, in), out);
                }
            });
    });
    if (throw_auto_turn) return;
    _turn_hips_over_feet(hips);
    throw_footwork.apply(*avatar_skeleton, bones, world_position(), ground_speed(), time, throw_release, throw_length,
                         dt);
}

// The trunk turns as in the clip: half of it by the hips, half by the spine. They travel only as far as the feet are
// planted.
void Player::_turn_hips_over_feet(const BonePose& wanted) {
    const Feet feet = _feet();
    BonePose hips = avatar_skeleton->pose(bones.pelvis);
    hips.position = lerp(hips.position, wanted.position, throw_footwork.weight);
    hips.rotation = slerp(hips.rotation, wanted.rotation, 0.5);
    avatar_skeleton->set_pose(bones.pelvis, hips);
    const Quat rest = glm::conjugate(hips.rotation) * wanted.rotation;
    avatar_skeleton->set_pose_rotation(bones.spine, rest * avatar_skeleton->pose(bones.spine).rotation);
    _plant(feet);
}

Vec3 Player::throw_ball_seat(const Vec3& glove_seat) const {
    if (!throw_active || !special_throw.empty()) return glove_seat;
    return lerp(glove_seat, throw_hand_world(), smoothstep(-0.87, -0.72, _throw_sample_time() - throw_release));
}

// Last in the frame: the hand is posed at the release by now.
void Player::_emit_release() {
    if (!throw_release_pending) return;
    throw_release_pending = false;
    const Vec3 hand = throw_hand_world();
    throw_released.emit(hand, throw_target.value_or(hand));
}
