// The fielder's throw: its clock, which may wait cocked, its pose and the one moment at which the ball leaves the hand.
#include "scripts/characters/player.h"

using namespace engine;

// s of the clip before the release: a held throw waits there; from then on the arm goes at its own pace.
static constexpr double COCKED = 0.24, ARM_COMES = 0.16;

bool Player::play_throw(const Vec3& target, const ThrowStyle& style) {
    const bool running = ground_speed() > 1.6;
    const BodyMotion& motion = running ? _running_throw : _standing_throw;
    if (_loading || _throw || !motion) return false;
    Throw next;
    next.kind = running ? Throw::Kind::running : Throw::Kind::standing;
    next.style = style;
    next.motion = &motion;
    next.facts = &motion_facts(running ? "ThrowRun" : "Throw");
    next.length = motion.length();
    next.release = next.facts->release.value_or(0.62 * next.length);
    next.footwork.begin(*_skeleton, _bones, world_position(), target);
    const Vec2 way = next.facts->throw_dir.value_or(Vec2(0, -1));
    next.body_offset = std::atan2(way.x, -way.y);
    _begin_throw(std::move(next), target);
    return true;
}

// What every throw begins with.
void Player::_begin_throw(Throw next, const Vec3& target) {
    next.from = _skeleton->poses();
    _taken_over.begin(*_skeleton, 0.3);  // his legs may come up from a low catch
    end_catch();
    const Vec3 way = target - world_position();
    next.yaw_from = yaw();
    next.yaw_to = yaw_of(way.x, way.z);
    next.target = target;
    next.rate = next.style.rate;
    if (next.style.release_in > 0) {
        const double goes_back = next.style.release_in - ARM_COMES / next.rate;
        next.rate = clamp((next.release - ARM_COMES) / goes_back, 1.0, 3.0);
    }
    _throw = std::move(next);
}

void Player::release_throw(std::optional<Vec3> target) {
    if (target) _throw.target = *target;
    _throw.style.held = false;
}

void Player::cancel_throw() {
    if (!_throw || _throw.released) return;
    end_throw();
    ease_from_pose(0.3);
}

void Player::walk_out_of_throw() {
    _throw.style.turns = false;
    ease_from_pose(0.3);
}

double Player::_advance_throw(double dt) {
    Throw& now = _throw;
    const double before = now.time;
    if (now.time >= now.release - ARM_COMES) now.rate = now.style.rate;
    if (now.style.held) {
        const double stop = now.release - COCKED;
        now.pace = std::min(1.0, std::sqrt(std::max(stop - now.time, 0.0) / 0.1));
        now.time = std::max(before, std::min(stop, now.time + dt * now.rate * now.pace));
    } else {
        const double pace = move_toward(now.pace, 1, 15 * dt);
        now.time += dt * now.rate * (now.pace + pace) / 2;
        now.pace = pace;
    }
    if (!now.released && now.time >= now.release) now.released = now.release_pending = true;
    return before;
}

void Player::_throw_tick(double dt) {
    const double before = _advance_throw(dt);
    if (_throw.style.turns) _turn_to_target(before, dt);
    if (_throw.over()) end_throw();
}

void Player::_turn_to_target(double before, double dt) {
    const double turn = 0.42 * std::max(1.0, _throw.rate);  // of the clip: a faster throw turns his eyes no faster
    _set_yaw(lerp_angle(_throw.yaw_from, _throw.yaw_to, smoothstep(0, turn, _throw.time)));
    const Vec3 way = _throw.target - _camera->world_position();
    const double up = std::atan2(way.y, glm::length(Vec2(way.x, way.z))) + 0.16;
    _pitch = lerp(_pitch, clamp(up, MIN_PITCH, MAX_PITCH), clamp(6 * dt, 0.0, 1.0));
    _turn_eye();
    const Vec3 travel = _root_velocity(*_throw.facts, before, _throw.time, _body_offset, dt);
    velocity = {travel.x, velocity.y, travel.z};
}

void Player::_pose_throw(double dt) {
    if (!_throw) return;
    if (!stepped_by_physics()) {
        _advance_throw(dt);
        if (_throw.over()) return end_throw();
    }
    if (_throw.tosses()) return _pose_glove_toss();
    const double time = _throw.sample_time();
    const double in = smoothstep(0, 0.2, time), out = 1 - smoothstep(_throw.length - 0.3, _throw.length, time);
    BonePose hips = _skeleton->pose(_bones.pelvis);
    _skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        // Who turns himself keeps his legs. What the clip does with the hips is laid on apart.
        const auto posed = [&](int bone) -> BonePose* {
            if (_throw.style.turns || !_lower_bones[size_t(bone)]) return &poses[size_t(bone)];
            return bone == _bones.pelvis ? &hips : nullptr;
        };
        _throw.motion->sample(
            time,
            [&](int bone, const Quat& rotation) {
                if (BonePose* now = posed(bone)) {
                    const Quat& from = _throw.from[size_t(bone)].rotation;
                    now->rotation = slerp(now->rotation, in < 1 ? slerp(from, rotation, in) : rotation, out);
                }
            },
            [&](int bone, const Vec3& position) {
                if (BonePose* now = posed(bone)) {
                    now->position = lerp(now->position, lerp(_throw.from[size_t(bone)].position, position, in), out);
                }
            });
    });
    if (_throw.style.turns) return;
    _turn_hips_over_feet(hips);
    _throw.footwork.apply(*_skeleton, _bones, world_position(), ground_speed(), time, _throw.release, _throw.length,
                         dt);
}

// The trunk turns as in the clip: half of it by the hips, half by the spine. They travel only as far as the feet are
// planted.
void Player::_turn_hips_over_feet(const BonePose& wanted) {
    const Feet feet = _feet();
    BonePose hips = _skeleton->pose(_bones.pelvis);
    hips.position = lerp(hips.position, wanted.position, _throw.footwork.weight);
    hips.rotation = slerp(hips.rotation, wanted.rotation, 0.5);
    _skeleton->set_pose(_bones.pelvis, hips);
    const Quat rest = glm::conjugate(hips.rotation) * wanted.rotation;
    _skeleton->set_pose_rotation(_bones.spine, rest * _skeleton->pose(_bones.spine).rotation);
    _plant(feet);
}

Vec3 Player::throw_ball_seat(const Vec3& glove_seat) const {
    if (!_throw || _throw.tosses()) return glove_seat;
    return lerp(glove_seat, throw_hand_world(), smoothstep(-0.87, -0.72, _throw.sample_time() - _throw.release));
}

// Last in the frame: the hand is posed at the release by now.
void Player::_emit_release() {
    if (!_throw.release_pending) return;
    _throw.release_pending = false;
    const Vec3 hand = throw_hand_world();
    throw_released.emit(hand, _throw.target);
}
