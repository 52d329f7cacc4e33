#include <algorithm>

#include "scripts/ball/field_boundary.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/defence/match_fielder.h"

using namespace engine;

namespace {

constexpr double EARLY = 0.12;      // s that the glove is there before the ball
constexpr double TARGET_SPEED = 9;  // m/s

CatchKind catch_at(double height) {
    return height < MatchFielder::LOW_BALL    ? CatchKind::low
           : height > MatchFielder::HIGH_BALL ? CatchKind::overhead
                                              : CatchKind::plain;
}

}  // namespace

MatchFielder::Posture MatchFielder::posture(const Vec3& point, const Vec3& ball_velocity) const {
    const double height = point.y - ball_physics::ground_height(point.x, point.z);
    const DVec3 glove = catch_facts(catch_at(height)).pocket;

    const DVec3 way = flat(point - world_position());
    double yaw = rotation().y;
    if (std::hypot(ball_velocity.x, ball_velocity.z) > 1) {
        const double facing = std::atan2(ball_velocity.x, ball_velocity.z);
        yaw = facing;
        if (height < LOW_BALL && glm::length(way) > 0.15) {
            const double over_the_ball = std::atan2(way.x, way.z) - std::atan2(glove.x, glove.z);
            yaw = facing + clamp(wrap_angle(over_the_ball - facing), -0.6, 0.6);
        }
    } else if (glm::length(way) > 1.8) {
        yaw = yaw_of(way.x, way.z);
    }

    const auto feet_at = [&](double turned) {
        const double sine = std::sin(turned), cosine = std::cos(turned);
        return DVec3(point.x - (glove.x * cosine + glove.z * sine), 0, point.z - (glove.z * cosine - glove.x * sine));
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
    const CatchKind before = catch_kind;
    choose_catch(catch_at(height));
    if (!receiving || holding) {
        _glove = {};
        _begin_catch(point - velocity * float(eta), eta - EARLY);
    } else if (catch_kind != before && eta > 0.16) {
        _begin_catch(point, std::min(eta, contact()));  // arms that are up go over at once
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
    const double drawn = clamp((draw.begins - eta) / draw.takes, 0.0, 1.0);
    _draw_glove(dt, ball ? _passes_glove(*ball, aim) : aim, drawn, draw.most);
    _acted = true;
}

// Where the ball, once it is near, comes closest to the glove; hops are read late.
Vec3 MatchFielder::_passes_glove(const BallState& ball, const Vec3& planned) const {
    constexpr float AHEAD = 0.12f;  // s
    const Vec3 at(ball.p), way = (Vec3(ball.v) - velocity) * AHEAD, glove = pocket_world();
    const float along = glm::dot(glove - at, way) / std::max(glm::dot(way, way), 0.0001f);
    if (along > 1 || along < -0.5f) return planned;
    Vec3 nearest = at + way * std::max(along, 0.0f);
    if (planned.y < LOW_BALL) nearest.y = std::max(nearest.y, float(ball_physics::RADIUS));
    if (planned.y > HIGH_BALL) nearest.y = std::min(nearest.y, planned.y);  // a fly comes down to him
    return nearest;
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

    // The elbow stays outside; where the hand is drawn that way itself, as beside a man who runs backwards, below.
    const Vec3 outside(0.5f, -0.25f, -0.3f);
    const double that_way = glm::dot(normalized_or(hand - shoulder, towards), glm::normalize(outside));
    const Vec3 elbow = shoulder + outside - Vec3(0, float(smoothstep(0.5, 0.95, that_way)), 0);
    for (int pass = 0; pass < 2; ++pass) {  // the hand turns with its forearm, and the pocket with the hand
        const double share = smoothstep(0, 0.3, glm::length(_glove.off));
        const Vec3 pole = lerp(place(arm.lower), elbow, share);
        bone_ik::solve(*skeleton, arm, place(arm.end) + wanted - place(bones.pocket), pole);
    }
    _steady_arm(dt);
}

// However the ball hops, an arm turns no faster than an arm can.
void MatchFielder::_steady_arm(double dt) {
    constexpr double MOST = 14;  // rad/s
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
    clock = std::min(clock, start_at + contact());  // he may have waited there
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
