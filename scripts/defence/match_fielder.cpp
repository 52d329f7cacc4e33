/*
 * Moves one fielder's body: a goal becomes a velocity within his acceleration, then a place on the
 * ground, then a gait with any throw or catch laid over it. Runner does the sums apart from the
 * body, so moving and forecasting share them. A throw starts with wind_up and goes on through
 * advance_throw until that reports the release; move and stand then play out the rest before they
 * obey again. Two fields tie this together: _throw_time is below zero without a throw, and _acted
 * marks a pose that the gait did not make.
 */
#include "scripts/defence/match_fielder.h"

#include <algorithm>
#include <utility>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/field_boundary.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/bag_feet.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/defence/human_fielder.h"
#include "scripts/defence/support_plan.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/referee/match_scene.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double TURN_RATE = 8;            // rad/s
constexpr double WATCHING_SPEED = 3.0;     // m/s of one who keeps his eyes on the ball
constexpr double RUN_STEP = 1.0 / 120;     // s, longest: who runs where is the same at every tick rate
constexpr double BALL_IN_HAND = 0.34;      // s of the throw's motion: out of the glove

Vec3 on_ground(const DVec3& at) { return {at.x, ball_physics::ground_height(at.x, at.z), at.z}; }

// A man on his way. He asks for a velocity that lets him stop at his goal, or pass it when he would come too late.
struct Runner {
    DVec3 at, velocity;
    void run(double dt, const MatchFielder::Way& way) {
        const DVec3 goal = field_boundary::clamp_position(flat(way.goal));
        const double top_speed = way.watched ? std::min(way.top_speed, WATCHING_SPEED) : way.top_speed;
        // The 0.001 keeps rounding from adding a step: 1/60 s gives 2 steps, 1/50 s gives 3 of
        // 1/150 s each.
        const int steps = std::max(1, int(std::ceil(dt / RUN_STEP - 0.001)));
        for (int i = 0; i < steps; ++i) {
            const double remaining = std::max(0.0, glm::distance(goal, at) - way.stop);
            // The root of this is the speed from which he can just stop at the goal. With stopping
            // 16 and through 3 the bounds are 4 and 5 m/s: if he needs 4.5 to be in time he gets
            // it, if he needs 7 he gets 5. With through at 0 the bounds are equal and eta changes
            // nothing.
            const double stopping = 2 * MatchFielder::ACCELERATION * remaining;
            const double in_time = remaining / std::max(way.eta - i * dt / steps, 0.001);
            const double pressed = std::min(in_time, std::sqrt(stopping + way.through * way.through));
            _step(goal, std::min(top_speed, std::max(std::sqrt(stopping), pressed)), remaining, dt / steps);
        }
    }

private:
    void _step(const DVec3& goal, double wanted, double remaining, double h) {
        const DVec3 way = goal - at;
        const double distance = glm::length(way);
        const DVec3 ahead = distance > 0.001 ? way / distance : DVec3(0.0);
        const DVec3 change = ahead * wanted - velocity;
        velocity += change * std::min(1.0, MatchFielder::ACCELERATION * h / std::max(glm::length(change), 1e-9));
        const double speed = glm::length(velocity);
        if (remaining < 0.005 && speed < 0.15) {
            velocity = DVec3(0.0);
            return;
        }
        DVec3 moved = velocity * h;
        // Only a slow man has his last step cut to what remains; at 0.5 m/s or more he runs on
        // past the goal, as through requires.
        const bool arrives = glm::dot(velocity, ahead) > 0 && speed * h > remaining && speed < 0.5;
        if (arrives) moved *= remaining / (speed * h);
        const DVec3 next = field_boundary::move_position(at, at + moved);
        // Velocity is read back from the ground he really covered, so a wall that holds him also
        // takes his speed.
        velocity = (next - at) / h;
        at = next;
    }
};

}  // namespace

MatchFielder::MatchFielder(int position_slot) : slot(position_slot) { set_frame_steps(false); }

void MatchFielder::on_enter_tree() {
    FirstBaseman::on_enter_tree();
    if (!skeleton) return;
    zentrofal_equipment::set_glove(model, MatchScene::POSITIONS[size_t(slot)]);
    animation->set_manual(true);
    animation->set_active(false);
    _release = motion_facts("Throw").release.value_or(_release);
    _gait.setup(*skeleton, *animation);
    if (outfielder()) {
        for (VisualNode* mesh : model->all<VisualNode>()) mesh->shadows = ShadowMode::off;
    }
    // This comes last because place already poses him through _gait, which must be set up by then.
    place(home());
}

// Computers play short and second nearer to the bag between them: most grounders go there, and two can be turned.
Vec3 MatchFielder::home() const {
    DVec3 place = support_plan::READY_PLACES[size_t(slot)];
    if (!person && slot == slots::SHORT) place += DVec3(3, 0, -2);
    if (!person && slot == slots::SECOND) place += DVec3(-2.5, 0, -2);
    return on_ground(place);
}

// --- running

void MatchFielder::_turn(double yaw, double dt) {
    // A dt of 0 turns him at once, as place and take_over need; otherwise a half turn takes about
    // 0.39 s.
    const double now = rotation().y;
    set_rotation({0, dt > 0 ? move_toward_angle(now, yaw, TURN_RATE * dt) : yaw, 0});
}

void MatchFielder::turn_to(const Vec3& point, double dt) {
    const DVec3 way = flat(point - world_position());
    if (glm::length(way) > 0.02) _turn(yaw_of(way.x, way.z), dt);
}

bool MatchFielder::faces(const Vec3& point) const {
    const Vec3 way = point - world_position();
    return std::abs(wrap_angle(yaw_of(way.x, way.z) - rotation().y)) < 0.05;
}

void MatchFielder::_run(double dt, const Way& way) {
    Runner runner{flat(world_position()), flat(velocity)};
    runner.run(dt, way);
    set_world_position(on_ground(runner.at));
    velocity = runner.velocity;
}

// With a top speed of 0 the wanted velocity is zero, so he slows within his acceleration instead
// of stopping dead.
void MatchFielder::_brake(double dt) { _run(dt, {.goal = world_position(), .top_speed = 0}); }

void MatchFielder::move(double dt, const Way& way) {
    // While a throw plays out, way is ignored and he only brakes.
    if (finishing_throw()) return _finish_throw(dt);
    _run(dt, way);
    if (way.yaw) {
        _turn(*way.yaw, dt);
    } else if (way.watched) {
        turn_to(*way.watched, dt);
    } else if (speed() > 0.15) {
        _turn(yaw_of(velocity.x, velocity.z), dt);
    }
    _walk(dt);
}

void MatchFielder::stand(double dt) {
    if (finishing_throw()) return _finish_throw(dt);
    _brake(dt);
    _walk(dt);
}

void MatchFielder::place(const Vec3& at) {
    set_world_position(on_ground(at));
    velocity = Vec3(0.0f);
    turn_to(Vec3(0.0f), 0);
    drop_throw();
    reset();
    _tag.reset();
    _acted = false;
    _sweep = {};
    _running = 0;
    _gait.begin_anew();
    // Each slot starts at another point of the motion, so they do not move as one: slot 8 gets
    // 6.64 s and phase 0.096.
    _gait.idle_time = 0.83 * slot;
    _gait.phase = std::fmod(0.137 * slot, 1.0);
    _last_yaw = rotation().y;
    _walk(1.0 / 60);
    begin_step();
}

void MatchFielder::take_over(const ComputerBody& before) {
    if (!skeleton || !before.skeleton) return;
    const Vec3 front = before.skeleton->world_transform().basis[2];
    // place clears the pose state, so it must run before the other body's poses are copied in.
    place(before.skeleton->world_pose(before.bones.pelvis).origin);
    _turn(yaw_of(front.x, front.z), 0);
    _last_yaw = rotation().y;
    skeleton->set_poses(before.skeleton->poses());
    Transform hips = skeleton->global_pose(bones.pelvis);  // he stands where they were
    hips.origin.x = hips.origin.z = 0;
    bone_ik::set_pose(*skeleton, bones.pelvis, hips);
    _gait.resume_from_current_pose(0.45);
    begin_step();
}

// Runs a copy in the same short steps as _run and leaves the fielder as he is; a throw still
// playing out is not reckoned with.
Vec3 MatchFielder::place_after(double seconds, const Way& way) const {
    Runner runner{flat(world_position()), flat(velocity)};
    runner.run(seconds, way);
    return on_ground(runner.at);
}

void MatchFielder::_walk(double dt) {
    if (!skeleton) return;
    // Once neither catch nor throw goes on, the gait blends out of the pose they left, instead of
    // jumping.
    if (_acted && !receiving && _throw_time < 0) {
        const bool raised = pocket_world().y > skeleton->world_pose(bones.arm.left.upper).origin.y;
        _gait.resume_from_current_pose(raised ? 0.42 : 0.28);  // an arm that is up has farther to go
        _acted = false;
    }
    const double yaw = rotation().y;
    const Vec3 own = velocity * transform().basis;  // in his frame: the basis only turns
    _gait.update(dt, own, speed() < 0.1, wrap_angle(yaw - _last_yaw) / std::max(dt, 0.0001));
    _last_yaw = yaw;
    // The share of running is 0 up to 0.35 m/s and 1 from 2.2, so 1.275 gives 0.5; a full change
    // takes 1/6 s. _run_on weighs the legs by it.
    _running = move_toward(_running, clamp((speed() - 0.35) / 1.85, 0.0, 1.0), 6 * dt);
    model->set_rotation({0, float(PI + _gait.body_yaw), 0});
    if (receiving && holding) _rise(dt);
}

void MatchFielder::begin_step() {
    if (person) {
        _soles_before = person->soles();
        _pocket_before = person->pocket();
        return;
    }
    if (!skeleton) return;
    // A step without set_foot puts the time back to zero, so the next planting blends in from the
    // start.
    if (!std::exchange(_sets_foot, false)) _foot_set = 0;
    _soles_before = sole_points();
    _pocket_before = pocket_world();
}

void MatchFielder::set_foot(const Vec3& edge, double dt) {
    constexpr double NEAR = 0.95, REACH = 0.45, TAKES = 0.15;  // m, m, s
    if (!skeleton || flat_distance(world_position(), edge) > NEAR) return;
    _sets_foot = true;
    _foot_set += dt;
    bag_feet::plant(*skeleton, bones, _soles, edge, REACH, smoothstep(0, TAKES, _foot_set));
}

// --- throwing

void MatchFielder::wind_up() {
    if (!skeleton) return;
    receiving = false;
    animation->set_active(true);
    animation->play("Throw", 0.14, true);
    _throw_time = 0;
}

bool MatchFielder::advance_throw(double dt, const Vec3& target_point, double least_pace) {
    if (_throw_time < 0) return false;
    turn_to(target_point, dt);
    const double rate = outfielder() ? 1.1 : std::max(least_pace, slot == slots::CATCHER ? 3.0 : 1.9);
    // The motion is cut off at _release, so a long step cannot carry the arm past the point where
    // the ball leaves.
    _play_throw(std::min(dt * rate, std::max(0.0, _release - _throw_time)), dt);
    return _throw_time >= _release;
}

void MatchFielder::_play_throw(double time, double dt) {
    _brake(dt);
    _walk(dt);
    // The legs of the gait are noted before the motion overwrites the pose; _run_on then gives
    // them back as far as he is still running.
    const Legs legs = _legs();
    animation->advance(time);
    _run_on(legs);
    _acted = true;
    _throw_time += time;
}

void MatchFielder::_finish_throw(double dt) {
    holding = false;
    _play_throw(1.65 * dt, dt);
    if (_throw_time > animation->current_length() - 0.015) drop_throw();
}

void MatchFielder::drop_throw() {
    // Without a throw the animation is left alone, since a catch may be using it.
    if (_throw_time < 0) return;
    _throw_time = -1;
    animation->set_active(false);
}

Vec3 MatchFielder::ball_point() const {
    // Without a throw the time is -1, so this also gives the pocket then; from 0.34 s on the ball
    // sits 6 cm along the right hand.
    if (_throw_time < BALL_IN_HAND) return pocket_world();
    const Transform hand = skeleton->world_pose(bones.arm[Side::R].end);
    return hand.origin + glm::normalize(hand.basis[1]) * 0.06f;
}
