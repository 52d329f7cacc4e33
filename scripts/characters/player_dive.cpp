// Dives and the sliding catch: catches that carry the body along and turn it.
#include "scripts/characters/player.h"

using namespace engine;

// About 103 degrees to either side.
static constexpr double MOST_TURN = 1.8;     // rad

bool Player::start_dive(CatchKind kind, double turn) {
    if (_paused || _loading || _throw || !is_dive(kind) || !_catch_motions.contains(kind)) return false;
    // A jump of at most 0.4 s may still become a dive, even off the floor. Its rise is dropped and
    // a fall is kept.
    const bool fresh_jump = _catch && _catch.kind == CatchKind::jump && _catch.time <= 0.4;
    if (stepped_by_physics() && !on_floor() && !fresh_jump) return false;
    if (_catch) {
        if (is_diving() || (_catch.time > 0.45 && !_catch.follows)) return false;
        if (fresh_jump) velocity.y = std::min(velocity.y, 0.0f);
        // Needed before _start_catch, which refuses while a catch runs.
        end_catch();
    }
    _start_catch(kind, {}, turn);
    return is_diving();
}

void Player::_begin_dive(double turn) {
    _dive = {};
    _dive.facts = &motion_facts(_catch.kind);
    _dive.yaw = yaw();
    _dive.head = _head_in_body();
    _dive.offset = clamp(turn, -MOST_TURN, MOST_TURN);
    _dive.carry = {velocity.x, 0, velocity.z};
    _dive.from_run = ground_speed() > 2.2;
    _reach.legs = _dive.from_run ? 0 : 1;
    // Where the glove will be in the world: its place in the body, turned with the dive, plus how
    // far the run carries him in that time.
    const auto reached = [this](const Vec3& glove, double seconds) {
        return to_world(turn_y(_dive.offset) * glove) + _dive.carry * float(dive_carry(seconds));
    };
    const Vec3 reach = _dive.facts->reach.value_or(Vec3(0, 0.6f, 0));
    _dive.reach = reached(reach, catch_facts(CatchKind::dive_forward).lead);
    _dive.reach_low = reached(_dive.facts->reach_low.value_or(reach), LOW_DIVE_LEAD);
}

void Player::set_dive_target(const Vec3& world) {
    if (!is_diving()) return;
    _reach.target = world;
    _reach.predicted = _reach.locked = false;
    // A given target is never locked by _reach_for_target, so it can be renewed until the dive
    // ends.
    _reach.given = true;
}

Vec3 Player::_root_velocity(const MotionFacts& facts, double from, double to, double turn, double dt) const {
    // The clip's own travel between two moments, divided by the step, so that the body covers the
    // ground the clip does.
    const Vec2 way = facts.root_at(to) - facts.root_at(from);
    return transform().basis * (turn_y(turn) * Vec3(way.x, 0, way.y)) / float(std::max(dt, 0.0001));
}

void Player::_dive_tick(double from, double dt) {
    // The body keeps the yaw it dived with; his look turns apart from it, and end_catch joins the
    // two. The run's carry dies away, to about 37 percent after DIVE_FADE, and the fall is left
    // alone.
    _set_yaw(_dive.yaw);
    const Vec3 travel = _root_velocity(*_dive.facts, from, _catch.time, _dive.offset, dt) +
                        _dive.carry * float(std::exp(-_catch.time / DIVE_FADE));
    velocity = {travel.x, velocity.y, travel.z};
}

Basis Player::_head_in_body() const {
    return basis_of(quat_of(glm::inverse(world_transform().basis) * _skeleton->world_pose(_bones.head).basis));
}

// What the head's own movement adds to the view.
Vec3 Player::_head_follow_angles() const {
    if (!is_diving() || _inspecting) return Vec3(0.0f);
    // Measured from the head's pose at the start of the dive, so the view begins without a jump.
    const Vec3 turned = euler_from_basis(_head_in_body() * glm::transpose(_dive.head));
    const double out = 1 - smoothstep(_catch.duration - 0.55, _catch.duration - 0.1, _catch.time);
    // The view takes only a share, within limits: a head turned by 1 rad adds 0.8, one turned by 2
    // adds 1.3 and not 1.6.
    const Vec3 followed(clamp(0.6f * turned.x, -0.9f, 0.7f), clamp(0.8f * turned.y, -1.3f, 1.3f),
                        clamp(0.45f * turned.z, -0.6f, 0.6f));
    return followed * float(smoothstep(0, 0.12, _catch.time) * out);
}
