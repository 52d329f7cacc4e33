// Dives and the sliding catch: catches that carry the body along and turn it.
#include "scripts/characters/player.h"

using namespace engine;

static constexpr double MOST_TURN = 1.8;     // rad

bool Player::start_dive(CatchKind kind, double turn) {
    if (paused || loading || throw_active || !is_dive(kind) || !_catches.contains(kind)) return false;
    const bool fresh_jump = action_active && action_kind == CatchKind::jump && action_time <= 0.4;
    if (stepped_by_physics() && !on_floor() && !fresh_jump) return false;
    if (action_active) {
        if (is_diving() || (action_time > 0.45 && !adaptive_catch)) return false;
        if (fresh_jump) velocity.y = std::min(velocity.y, 0.0f);
        _finish_action();
    }
    catch_hold = false;
    dive_turn = clamp(turn, -MOST_TURN, MOST_TURN);
    play_catch(kind);
    return action_active;
}

void Player::_begin_dive() {
    _dive_facts = &motion_facts(action_kind);
    _dive_yaw = yaw();
    dive_look_yaw = 0;
    _dive_head = _head_in_body();
    _dive_offset = clamp(dive_turn, -MOST_TURN, MOST_TURN);
    dive_turn = 0;
    _dive_carry = {velocity.x, 0, velocity.z};
    _dive_from_run = ground_speed() > 2.2;
    lower_body_weight = _dive_from_run ? 0 : 1;
    const auto reached = [this](const Vec3& glove, double seconds) {
        return to_world(turn_y(_dive_offset) * glove) + _dive_carry * float(dive_carry(seconds));
    };
    const Vec3 reach = _dive_facts->reach.value_or(Vec3(0, 0.6f, 0));
    dive_reach_world = reached(reach, catch_facts(CatchKind::dive_forward).lead);
    dive_reach_low_world = reached(_dive_facts->reach_low.value_or(reach), LOW_DIVE_LEAD);
}

void Player::set_dive_target(const Vec3& world) {
    if (!is_diving()) return;
    catch_target_world = world;
    catch_uses_prediction = catch_target_locked = false;
    _dive_target_fixed = true;
}

Vec3 Player::_root_velocity(const MotionFacts& facts, double from, double to, double turn, double dt) const {
    const Vec2 way = facts.root_at(to) - facts.root_at(from);
    return transform().basis * (turn_y(turn) * Vec3(way.x, 0, way.y)) / float(std::max(dt, 0.0001));
}

void Player::_dive_tick(double from, double dt) {
    _set_yaw(_dive_yaw);
    const Vec3 travel = _root_velocity(*_dive_facts, from, action_time, _dive_offset, dt) +
                        _dive_carry * float(std::exp(-action_time / DIVE_FADE));
    velocity = {travel.x, velocity.y, travel.z};
}

Basis Player::_head_in_body() const {
    return basis_of(quat_of(glm::inverse(world_transform().basis) * avatar_skeleton->world_pose(bones.head).basis));
}

// What the head's own movement adds to the view.
Vec3 Player::_head_follow_angles() const {
    if (!is_diving() || inspecting) return Vec3(0.0f);
    const Vec3 turned = euler_from_basis(_head_in_body() * glm::transpose(_dive_head));
    const double out = 1 - smoothstep(action_duration - 0.55, action_duration - 0.1, action_time);
    const Vec3 followed(clamp(0.6f * turned.x, -0.9f, 0.7f), clamp(0.8f * turned.y, -1.3f, 1.3f),
                        clamp(0.45f * turned.z, -0.6f, 0.6f));
    return followed * float(smoothstep(0, 0.12, action_time) * out);
}
