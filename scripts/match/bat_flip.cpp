#include "scripts/match/bat_flip.h"

#include "scripts/ball/ball_physics.h"
#include "scripts/characters/bone_ik.h"

using namespace engine;

namespace {

constexpr double RADIUS = 0.033;                        // m, where it is thickest
constexpr double CARRY_FROM = 0.14, CARRY_TO = 0.5;     // s after the hit, in which his hand comes to carry as he runs
constexpr double RECOVERY = 0.22, LYING = 3;            // s
constexpr double STEP = 1 / 120.0;                      // s

// Joints of the right hand, thumb first.
std::vector<int> finger_bones(const PlayerBones& bones) {
    std::vector<int> joints;
    for (const Limb& finger : bones.fingers.right) {
        if (finger.complete()) joints.insert(joints.end(), {finger.upper, finger.lower, finger.end});
    }
    return joints;
}

}  // namespace

BatFlip::BatFlip() : Node3D("BatFlip") {
    _bat = &make<MeshInstance>("Bat");
    _bat->set_position(-MIDDLE);  // it turns about its middle
    _bat->layers = layers::world | layers::third_person | layers::first_person;
    visible = false;
}

bool BatFlip::big_hit(const Vec3& launch) {
    const double speed = glm::length(launch), ahead = -launch.z;
    if (!is_finite(launch) || speed < 32 || ahead <= 12 || std::abs(launch.x) > ahead) return false;
    const double rise = std::asin(launch.y / speed) * 180 / PI;
    return rise >= 20 && rise <= 55;
}

void BatFlip::_enter(State next) {
    state = next;
    clock = 0;
}

void BatFlip::clear() {
    _enter(State::idle);
    remaining = _recovery = 0;
    used = false;
    velocity = spin = Vec3(0.0f);
    _held.clear();
    visible = false;
}

bool BatFlip::offer(const Vec3& launch, const Runner& runner, const MeshInstance& bat, const Skeleton& batter) {
    clear();
    const PlayerBones theirs(batter);
    if (!runner.active || !runner.skeleton || theirs.arm.right.end < 0) return false;
    _bones = PlayerBones(*runner.skeleton);
    if (!_bones.arm.right.complete()) return false;
    _bat->mesh = bat.mesh;
    set_world_transform(bat.world_transform() * Transform(MIDDLE));
    _grip = batter.world_pose(theirs.arm.right.end).inverse() * world_transform();
    _since_hit = 0;
    _big = big_hit(launch);
    _fingers.clear();
    for (const int joint : finger_bones(theirs)) _fingers.push_back(batter.pose(joint).rotation);
    remaining = _big ? WINDOW : SWINGS_OUT;
    _enter(State::held);
    visible = true;
    return _big;
}

bool BatFlip::trigger() {
    if (!available()) return false;
    used = true;
    _enter(State::windup);
    return true;
}

void BatFlip::advance(double dt, const Runner& runner, bool allow) {
    if (state == State::idle) return;
    clock += dt;
    switch (state) {
        case State::held:
        case State::windup:
            _since_hit += dt;
            remaining = std::max(0.0, remaining - dt);
            if (!allow || !runner.active || runner.sliding || !runner.skeleton) return _let_go(runner, false);
            _carry(runner);
            if (state == State::windup && clock >= RELEASE) _let_go(runner, true);
            else if (state == State::held && remaining <= 0) _let_go(runner, false);
            break;
        case State::flying:
            _relax_arm(dt, runner);
            _fly(dt);
            break;
        case State::rest:
            _relax_arm(dt, runner);
            _lie_down();
            if (clock >= LYING) clear();
            break;
        case State::idle: break;
    }
}

void BatFlip::_carry(const Runner& runner) {
    Skeleton& skeleton = *runner.skeleton;
    const Limb& arm = _bones.arm.right;
    if (runner.grip) _grip = *runner.grip;
    if (_big) _lift(runner);
    const std::vector<int> fingers = finger_bones(_bones);
    for (size_t i = 0; i < std::min(fingers.size(), _fingers.size()); ++i) {
        skeleton.set_pose_rotation(fingers[i], _fingers[i]);
    }
    set_world_transform(skeleton.world_pose(arm.end) * _grip);

    _held.clear();
    for (const int bone : {arm.upper, arm.lower, arm.end}) _held.push_back({bone, skeleton.pose(bone).rotation});
    for (const int bone : fingers) _held.push_back({bone, skeleton.pose(bone).rotation});
}

// Beside him, nearly upright; to the right as he tosses it.
void BatFlip::_lift(const Runner& runner) {
    Skeleton& skeleton = *runner.skeleton;
    const Limb& arm = _bones.arm.right;
    const Basis facing = turn_y(runner.yaw);  // right, up, back
    const float toss = state == State::windup ? float(smoothstep(0, RELEASE, clock)) : 0;
    const double taken = smoothstep(CARRY_FROM, CARRY_TO, _since_hit);

    const Vec3 hand = skeleton.world_pose(arm.end).origin, elbow = skeleton.world_pose(arm.lower).origin;
    const Vec3 carried = runner.position + facing * Vec3(0.18f + 0.04f * toss, 1.24f + 0.26f * toss, -0.65f);
    const Vec3 aside = runner.position + facing * Vec3(0.56f, 1.22f, 0.25f);
    bone_ik::solve(skeleton, arm, skeleton.to_local(lerp(hand, carried, taken)),
                   skeleton.to_local(lerp(elbow, aside, taken)));
    const Vec3 upright = facing * glm::normalize(Vec3(0.12f + 0.18f * toss, 0.92f - 0.22f * toss, -0.28f));
    set_world_transform(skeleton.world_pose(arm.end) * _grip);
    const Basis to_skeleton = glm::transpose(orthonormalized(skeleton.world_transform().basis));
    bone_ik::turn(skeleton, arm.end, shortest_arc(to_skeleton * _axis(), to_skeleton * slerp(_axis(), upright, taken)));
}

void BatFlip::_let_go(const Runner& runner, bool tossed) {
    const Basis facing = turn_y(runner.yaw);
    const bool on_left = glm::dot(facing[0], world_position() - runner.position) < 0;
    const Vec3 push = tossed ? Vec3(1.3f, 3, -1) : Vec3(on_left ? -0.75f : 0.75f, 0.2f, 0.5f);
    velocity = 0.18f * runner.velocity + facing * push;
    spin = facing * Vec3(0.5f, 0, tossed ? -6.6f : -1.5f);
    remaining = 0;
    _recovery = RECOVERY;
    _enter(State::flying);
}

// From the grip back into the run.
void BatFlip::_relax_arm(double dt, const Runner& runner) {
    _recovery -= dt;
    if (_recovery <= 0 || !runner.active || runner.sliding || !runner.skeleton) return;
    const double share = smoothstep(0, RECOVERY, _recovery);
    for (const Held& held : _held) {
        const Quat& own = runner.skeleton->pose(held.bone).rotation;
        runner.skeleton->set_pose_rotation(held.bone, slerp(own, held.rotation, share));
    }
}

Vec3 BatFlip::_axis() const { return glm::normalize(world_transform().basis * (TIP - KNOB)); }

double BatFlip::_clearance() const {
    double least = INFINITY;
    for (const Vec3& end : {KNOB, TIP}) {
        const Vec3 at = to_world(end - MIDDLE);
        least = std::min(least, at.y - ball_physics::ground_height(at.x, at.z) - RADIUS);
    }
    return least;
}

void BatFlip::_fly(double dt) {
    const int steps = std::max(1, int(std::ceil(dt / STEP - 1e-9)));
    const float step = float(dt / steps);
    for (int i = 0; i < steps; ++i) {
        velocity.y -= float(ball_physics::GRAVITY) * step;
        const float rate = glm::length(spin);
        const Basis turn = rate > 0 ? turn_about(spin / rate, rate * step) : Basis(1.0f);
        const Transform& now = world_transform();
        set_world_transform({turn * now.basis, now.origin + velocity * step});
        const double air = _clearance();
        if (air >= 0) continue;
        set_world_position(world_position() - Vec3(0, air, 0));
        velocity = {0.78f * velocity.x, 0.18f * std::abs(velocity.y), 0.78f * velocity.z};
        spin *= 0.72f;
        if (glm::length(velocity) >= 0.4f) continue;
        _fallen = world_transform().basis;
        const Vec3 axis = _axis(), flat = normalized_or({axis.x, 0, axis.z}, {1, 0, 0});
        _topple = shortest_arc(axis, flat);
        _topple_time = std::sqrt(0.25 * std::abs(axis.y));
        _enter(State::rest);
        return;
    }
}

// One end is on the ground already: the other one falls.
void BatFlip::_lie_down() {
    const double share = _topple_time > 0 ? std::min(1.0, clock / _topple_time) : 1;
    set_world_transform({basis_of(slerp(Quat(1, 0, 0, 0), _topple, share * share)) * _fallen, world_position()});
    set_world_position(world_position() - Vec3(0, _clearance() - 0.001, 0));
}
