#include "scripts/defence/match_fielder.h"

#include <algorithm>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/field_boundary.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/defence/human_fielder.h"
#include "scripts/defence/support_plan.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/referee/match_scene.h"

using namespace engine;

namespace {

constexpr double TURN_RATE = 8;            // rad/s
constexpr double WATCHING_SPEED = 3.0;     // m/s of one who keeps his eyes on the ball
constexpr double RUN_STEP = 1.0 / 120;     // s, longest: who runs where is the same at every tick rate
constexpr double LOW = 0.75, HIGH = 1.75;  // m above the ground: bends for a ball below, reaches up above
constexpr double EARLY = 0.12;             // s that the glove is there before the ball
constexpr double TARGET_SPEED = 9;         // m/s
constexpr double BALL_IN_HAND = 0.34;      // s of the throw's motion: out of the glove

Vec3 on_ground(const DVec3& at) { return {at.x, ball_physics::ground_height(at.x, at.z), at.z}; }
DVec3 flat(const Vec3& v) { return {v.x, 0, v.z}; }

// A man on his way. He asks for a velocity that lets him stop at his goal, or pass it when he would come too late.
struct Runner {
    DVec3 at, velocity;
    void run(double dt, const MatchFielder::Way& way) {
        const DVec3 goal = field_boundary::clamp_position(flat(way.goal));
        const double top_speed = way.watched ? std::min(way.top_speed, WATCHING_SPEED) : way.top_speed;
        const int steps = std::max(1, int(std::ceil(dt / RUN_STEP - 0.001)));
        for (int i = 0; i < steps; ++i) {
            const double remaining = std::max(0.0, glm::distance(goal, at) - way.stop), eta = way.eta - i * dt / steps;
            const double stopping = 2 * MatchFielder::ACCELERATION * remaining;
            const double pressed = std::min(remaining / std::max(eta, 0.001), std::sqrt(stopping + way.through * way.through));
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
        const bool arrives = glm::dot(velocity, ahead) > 0 && speed * h > remaining && speed < 0.5;
        if (arrives) moved *= remaining / (speed * h);
        const DVec3 next = field_boundary::move_position(at, at + moved);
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
    _gait.idle_time = 0.83 * slot;
    _gait.phase = std::fmod(0.137 * slot, 1.0);
    if (outfielder()) {
        for (VisualNode* mesh : model->all<VisualNode>()) mesh->shadows = ShadowMode::off;
    }
    place(home());
}

Vec3 MatchFielder::home() const { return on_ground(support_plan::READY_PLACES[size_t(slot)]); }

// --- running

void MatchFielder::_turn(double yaw, double dt) {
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

void MatchFielder::_brake(double dt) { _run(dt, {.goal = world_position(), .top_speed = 0}); }

void MatchFielder::move(double dt, const Way& way) {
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
    _gait.transition.clear();
    _gait.stand_still();
    _gait.body_yaw = 0;
    _last_yaw = rotation().y;
    _walk(1.0 / 60);
    begin_step();
}

void MatchFielder::take_over(const ComputerBody& before) {
    if (!skeleton || !before.skeleton) return;
    const Vec3 front = before.skeleton->world_transform().basis[2];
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

Vec3 MatchFielder::place_after(double seconds, const Way& way) const {
    Runner runner{flat(world_position()), flat(velocity)};
    runner.run(seconds, way);
    return on_ground(runner.at);
}

void MatchFielder::_walk(double dt) {
    if (!skeleton) return;
    if (_acted && !receiving && _throw_time < 0) {
        _gait.resume_from_current_pose(0.28);
        _acted = false;
    }
    const double yaw = rotation().y;
    const Vec3 own = velocity * transform().basis;  // in his frame: the basis only turns
    _gait.update(dt, own, speed() < 0.1, wrap_angle(yaw - _last_yaw) / std::max(dt, 0.0001));
    _last_yaw = yaw;
    _running = move_toward(_running, clamp((speed() - 0.35) / 1.85, 0.0, 1.0), 6 * dt);
    model->set_rotation({0, float(PI + _gait.body_yaw), 0});
    if (receiving && holding) _rise(dt);
}

// --- catching

MatchFielder::Posture MatchFielder::posture(const Vec3& point, const Vec3& ball_velocity) const {
    // Where each catch has the glove, in his own frame.
    constexpr DVec2 BENT(-0.11, -0.72), UPRIGHT(-0.12, -0.48), STRETCHED(-0.38, -0.1);
    const double height = point.y - ball_physics::ground_height(point.x, point.z);
    const DVec2 glove = height < LOW ? BENT : height > HIGH ? STRETCHED : UPRIGHT;

    const DVec3 way = flat(point - world_position());
    double yaw = rotation().y;
    if (std::hypot(ball_velocity.x, ball_velocity.z) > 1) {
        const double facing = std::atan2(ball_velocity.x, ball_velocity.z);
        yaw = facing;
        if (height < LOW && glm::length(way) > 0.15) {
            const double over_the_ball = std::atan2(way.x, way.z) - std::atan2(BENT.x, BENT.y);
            yaw = facing + clamp(wrap_angle(over_the_ball - facing), -0.6, 0.6);
        }
    } else if (glm::length(way) > 1.8) {
        yaw = yaw_of(way.x, way.z);
    }

    const auto feet_at = [&](double turned) {
        const double sine = std::sin(turned), cosine = std::cos(turned);
        return DVec3(point.x - (glove.x * cosine + glove.y * sine), 0, point.z - (glove.y * cosine - glove.x * sine));
    };
    DVec3 feet = feet_at(yaw), inside = field_boundary::pickup_root(DVec3(point), feet);
    if (std::hypot(inside.x - feet.x, inside.z - feet.z) > 0.05) {  // against the wall he looks out at the ball
        yaw = yaw_of(point.x - inside.x, point.z - inside.z);
        inside = field_boundary::pickup_root(DVec3(point), feet_at(yaw));
    }
    return {Vec3(inside), yaw};
}

void MatchFielder::reach(double dt, const Vec3& point, double eta, const BallState* ball, const Draw& draw) {
    if (!skeleton) return;
    const Legs legs = _legs();
    const double height = point.y - ball_physics::ground_height(point.x, point.z);
    const std::string before = catch_name;
    choose_catch(height < LOW ? "CatchLow" : height > HIGH ? "CatchOverhead" : "Catch");
    if (!receiving || holding) {
        _glove = {};
        _begin_catch(point - velocity * float(eta), eta - EARLY);
    } else if (catch_name != before && eta > 0.16) {
        _begin_catch(point, std::min(eta, CONTACT * catch_length));  // arms that are up go over at once
    }
    const Vec3 aim = point - velocity * float(eta);  // as he will have it before him, when both are there
    target = move_toward(target + velocity * float(dt), aim, TARGET_SPEED * dt);
    if (clock >= start_at) animation->advance(dt);
    frame_step(dt);
    if (clock < start_at) {
        _acted = false;
        _note_arm();
        return;
    }
    _clip_pose = skeleton->poses();
    _run_on(legs);
    _face_ball(dt);
    _draw_glove(dt, ball ? _passes_glove(*ball, aim) : aim, clamp((draw.begins - eta) / draw.takes, 0.0, 1.0), draw.most);
    _acted = true;
}

// Where the ball, once it is near, comes closest to the glove; hops are read late.
Vec3 MatchFielder::_passes_glove(const BallState& ball, const Vec3& planned) const {
    constexpr float AHEAD = 0.12f;  // s
    const Vec3 at(ball.p), way = (Vec3(ball.v) - velocity) * AHEAD, glove = pocket_world();
    const float along = glm::dot(glove - at, way) / std::max(glm::dot(way, way), 0.0001f);
    if (along > 1 || along < -0.5f) return planned;
    const Vec3 nearest = at + way * std::max(along, 0.0f);
    return {nearest.x, std::max(nearest.y, planned.y < LOW ? float(ball_physics::RADIUS) : 0.0f), nearest.z};
}

void MatchFielder::_begin_catch(const Vec3& point, double eta) {
    if (receiving && _acted) skeleton->set_poses(_clip_pose);  // the legs have written theirs by now
    animation->set_active(true);
    const Vec3 aimed = receiving ? target : point;
    _note_arm();
    receive(aimed, eta, false, true);
}

MatchFielder::Legs MatchFielder::_legs() const {
    return {{skeleton->global_pose(bones.leg.left.end), skeleton->global_pose(bones.leg.right.end)},
            skeleton->global_pose(bones.pelvis).origin.y};
}

void MatchFielder::_run_on(const Legs& legs) {
    constexpr float DEEPEST = 0.25f;  // m that the hips of a runner go down
    const double weight = smoothstep(0, 1, _running);
    if (weight <= 0) return;
    Transform hips = skeleton->global_pose(bones.pelvis);
    hips.origin.y += std::max(0.0f, legs.hips - DEEPEST - hips.origin.y) * float(weight);
    bone_ik::set_pose(*skeleton, bones.pelvis, hips);
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        bone_ik::step(*skeleton, leg, interpolate(skeleton->global_pose(leg.end), legs.feet[side], weight));
    }
}

// His legs may run another way than the ball comes from. Over the shoulder he does not turn.
void MatchFielder::_face_ball(double dt) {
    const double away = wrap_angle(_gait.body_yaw);
    const double wanted = clamp(-away, -1.2, 1.2) * (1 - smoothstep(1.9, 2.6, std::abs(away)));
    _glove.twist = move_toward(_glove.twist, wanted, 6 * dt);
    _turn_trunk({0, 1, 0}, _glove.twist);
}

void MatchFielder::_turn_trunk(const Vec3& axis, double angle) {
    for (const int bone : {bones.spine, bones.chest}) {
        if (bone >= 0) bone_ik::turn(*skeleton, bone, glm::angleAxis(float(angle / 2), axis));
    }
}

void MatchFielder::_draw_glove(double dt, const Vec3& to, double weight, float most) {
    constexpr double GLOVE_SPEED = 7, STOOP_SPEED = 5;  // m/s, rad/s
    constexpr float MOST_STOOP = 1.1f;                  // rad
    const Limb& arm = bones.arm[Side::L];
    const auto place = [this](int bone) { return skeleton->global_pose(bone).origin; };
    if (glm::length(_glove.stoop) > 0.001f) _turn_trunk(glm::normalize(_glove.stoop), glm::length(_glove.stoop));
    const Vec3 off = limit_length(skeleton->to_local(to) - place(bones.pocket), most);
    _glove.off = move_toward(_glove.off, off * float(weight), GLOVE_SPEED * dt);
    const Vec3 wanted = place(bones.pocket) + _glove.off, shoulder = place(arm.upper);
    const Vec3 hand = place(arm.end) + off;

    // What the arm lacks the trunk gives, down to a ball on the ground.
    const float length = glm::distance(shoulder, place(arm.lower)) + glm::distance(place(arm.lower), place(arm.end));
    const float missing = hand.y < shoulder.y ? glm::distance(shoulder, hand) - length + 0.03f : -1;
    const float angle = clamp(glm::length(_glove.stoop) + 2 * missing, 0.0f, MOST_STOOP);
    const Vec3 way = hand - place(bones.pelvis), towards = normalized_or({way.x, 0, std::max(way.z, 0.1f)}, {0, 0, 1});
    _glove.stoop = move_toward(_glove.stoop, glm::cross(Vec3(0, 1, 0), towards) * angle, STOOP_SPEED * dt);

    for (int pass = 0; pass < 2; ++pass) {  // the hand turns with its forearm, and the pocket with the hand
        const double share = smoothstep(0, 0.3, glm::length(_glove.off));
        const Vec3 pole = lerp(place(arm.lower), shoulder + Vec3(0.5f, -0.25f, -0.3f), share);  // the elbow stays outside
        bone_ik::solve(*skeleton, arm, place(arm.end) + wanted - place(bones.pocket), pole);
    }
    _steady_arm(dt);
}

// However the ball hops, an arm turns no faster than an arm can.
void MatchFielder::_steady_arm(double dt) {
    constexpr double MOST = 16;  // rad/s
    const std::array<Quat, 2> before = _glove.arm;
    _note_arm();
    for (size_t i = 0; i < before.size(); ++i) {
        const double angle = 2 * std::acos(std::min(1.0f, std::abs(glm::dot(before[i], _glove.arm[i]))));
        if (angle > MOST * dt) _glove.arm[i] = slerp(before[i], _glove.arm[i], MOST * dt / angle);
    }
    skeleton->set_pose_rotation(bones.arm[Side::L].upper, _glove.arm[0]);
    skeleton->set_pose_rotation(bones.arm[Side::L].lower, _glove.arm[1]);
}

void MatchFielder::_note_arm() {
    _glove.arm = {skeleton->pose(bones.arm[Side::L].upper).rotation, skeleton->pose(bones.arm[Side::L].lower).rotation};
}

void MatchFielder::give_up_catch() {
    if (!receiving) return;
    reset();
    animation->set_active(false);
}

std::optional<double> MatchFielder::catches(const Vec3& ball_before, const Vec3& ball) const {
    const Vec3 now = pocket_world();
    const Vec3 before = glm::distance(now, _pocket_before) > 1.2f ? now : _pocket_before;
    const double share = base_contact::sphere_entry(ball_before - before, ball - now, GLOVE_RADIUS);
    return share <= 1 ? std::optional(share) : std::nullopt;
}

void MatchFielder::take() {
    holding = true;
    hold_contact = false;
    clock = std::min(clock, start_at + CONTACT * catch_length);  // he may have waited there
}

// With the ball in his glove he comes up again, wherever he runs meanwhile.
void MatchFielder::_rise(double dt) {
    const Legs legs = _legs();
    target += velocity * float(dt);
    animation->advance(dt);
    frame_step(dt);
    _run_on(legs);
    _face_ball(dt);
    _draw_glove(dt, target, 0, 0);
    _acted = true;
    if (!receiving) animation->set_active(false);
}

void MatchFielder::begin_step() {
    if (person) {
        _soles_before = person->soles();
        _pocket_before = person->pocket();
        return;
    }
    if (!skeleton) return;
    _soles_before = sole_points();
    _pocket_before = pocket_world();
}

// --- throwing

void MatchFielder::wind_up() {
    if (!skeleton) return;
    receiving = false;
    animation->set_active(true);
    animation->play("Throw", 0.14, true);
    _throw_time = 0;
}

bool MatchFielder::advance_throw(double dt, const Vec3& target_point) {
    if (_throw_time < 0) return false;
    turn_to(target_point, dt);
    _play_throw(std::min(dt * (outfielder() ? 1.1 : 1.65), std::max(0.0, _release - _throw_time)), dt);
    return _throw_time >= _release;
}

void MatchFielder::_play_throw(double time, double dt) {
    _brake(dt);
    _walk(dt);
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
    if (_throw_time < 0) return;
    _throw_time = -1;
    animation->set_active(false);
}

Vec3 MatchFielder::ball_point() const {
    if (_throw_time < BALL_IN_HAND) return pocket_world();
    const Transform hand = skeleton->world_pose(bones.arm[Side::R].end);
    return hand.origin + glm::normalize(hand.basis[1]) * 0.06f;
}
