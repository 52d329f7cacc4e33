// How the fielder holds himself between the plays, laid over the gait, and the limb tools that the plays share.
// Skeleton frame.
#include <algorithm>

#include "scripts/characters/bone_ik.h"
#include "scripts/characters/player.h"

using namespace engine;

static constexpr Vec3 SIDEWAYS{1, 0, 0}, UP{0, 1, 0};
static constexpr double SPLIT_TIME = 0.55;  // s
static constexpr double READY_HIP = 0.78;   // m, least height of the waiting fielder's hips

static constexpr float outward(Side side) { return side == Side::L ? 1.0f : -1.0f; }
static constexpr double degrees(double angle) { return angle * PI / 180; }

void Player::_bend(int bone, const Vec3& axis, double angle) {
    bone_ik::turn(*avatar_skeleton, bone, glm::angleAxis(float(angle), axis));
}

Player::Feet Player::_feet() const {
    const auto foot = [this](const Limb& leg) {
        return Foot{avatar_skeleton->global_pose(leg.end), _at(leg.upper), _at(leg.lower) - _at(leg.upper)};
    };
    return {foot(bones.leg.left), foot(bones.leg.right)};
}

void Player::_plant(const Feet& feet) {
    const float ground = std::min(feet.left.place.origin.y, feet.right.place.origin.y);
    for (const Side side : BOTH_SIDES) {
        // Who runs in a crouch lifts his feet less: they would come up to his hips.
        Transform foot = feet[side].place;
        const float crouched = (_at(bones.leg[side].upper).y - ground) / std::max(feet[side].hip.y - ground, 0.1f);
        foot.origin.y = lerp(ground, foot.origin.y, std::pow(clamp(crouched, 0.0f, 1.0f), 2.0f));
        // The knee stays on its side of the leg, also of one that is drawn up behind; a straight leg bends ahead.
        const Vec3 knee = _at(bones.leg[side].upper) + feet[side].thigh + Vec3(0, 0, 0.25f);
        bone_ik::solve(*avatar_skeleton, bones.leg[side], foot.origin, knee);
        bone_ik::set_rotation(*avatar_skeleton, bones.leg[side].end, foot.basis);
    }
}

void Player::_keep_above_ground() {
    if (_airborne()) return;
    const float floor = avatar_skeleton->to_local(world_position()).y;
    for (const Side side : BOTH_SIDES) {
        bone_ik::lift_elbow(*avatar_skeleton, bones.arm[side], floor);
        const Transform foot = avatar_skeleton->global_pose(bones.leg[side].end);
        if (bone_ik::sole_height(foot) < floor) bone_ik::step(*avatar_skeleton, bones.leg[side], foot, floor);
    }
}

void Player::_slow_limbs(double dt) {
    const float floor = avatar_skeleton->to_local(world_position()).y;
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        const Basis shoe = avatar_skeleton->global_pose(leg.end).basis;
        const Vec3 knee = _leg_pace[side].middle();
        if (_leg_pace[side].follow(*avatar_skeleton, leg, dt)) {
            bone_ik::set_rotation(*avatar_skeleton, leg.end, shoe);
            // The short way there may lead through the ground.
            const float sunk = floor - bone_ik::sole_height(avatar_skeleton->global_pose(leg.end));
            if (sunk > 0) bone_ik::reach(*avatar_skeleton, leg, _at(leg.end) + Vec3(0, sunk, 0), knee);
            _leg_pace[side].note(*avatar_skeleton, leg);
        }
        const bool throwing = throw_active && side == Side::R;
        _arm_pace[side].follow(*avatar_skeleton, bones.arm[side], dt,
                               throwing ? LimbPace::THROWING : LimbPace::FASTEST);
    }
}

void Player::_move_pelvis(const Vec3& by) {
    Transform pelvis = avatar_skeleton->global_pose(bones.pelvis);
    pelvis.origin += by;
    bone_ik::set_pose(*avatar_skeleton, bones.pelvis, pelvis);
}

void Player::_sink_hips(double sink, double back_share) {
    const Feet feet = _feet();
    _move_pelvis({0, -sink, -sink * back_share});
    _plant(feet);
}

void Player::_place_hand(Side side, const Vec3& target, double weight) {
    const Limb& arm = bones.arm[side];
    const Vec3 aside = _at(arm.upper) + Vec3(0.35f * outward(side), -0.3f, 0.05f);
    const Vec3 pole = lerp(_at(arm.lower), aside, 0.25 * weight);
    bone_ik::solve(*avatar_skeleton, arm, lerp(_at(arm.end), target, clamp(weight, 0.0, 1.0)), pole);
}

void Player::_cover_with_throwing_hand(double weight) {
    const Limb& arm = bones.arm.right;
    const Vec3 fore = normalized_or(_at(arm.end) - _at(arm.lower), UP);
    const Vec3 wanted = glm::normalize(Vec3(0.42f, -0.56f, 0.71f));
    const double apart = std::acos(clamp(glm::dot(fore, wanted), -1.0f, 1.0f));
    const Vec3 along = apart > 0.45 ? slerp(fore, wanted, 0.45 / apart) : wanted;
    const Basis covering = palm_frame(along, {0, -1, -0.15f}) * glm::inverse(_hand_frames.right);
    const Quat now = quat_of(avatar_skeleton->global_pose(arm.end).basis);
    bone_ik::set_rotation(*avatar_skeleton, arm.end, basis_of(slerp(now, quat_of(covering), weight)));
    bone_ik::share_twist(*avatar_skeleton, arm, 0.7 * weight);
}

void Player::split_step() {
    if (!action_active && !throw_active && ground_speed() <= 1) split_time = 0;
}

void Player::_update_split_step(double dt) {
    if (split_time < 0) return;
    split_time += dt;
    if (split_time > SPLIT_TIME || action_active || throw_active) {
        split_time = -1;
        if (!action_active) avatar->set_position(Vec3(0.0f));
        return;
    }
    const auto wave = [this](double from, double length) {
        return std::sin(PI * clamp((split_time - from) / length, 0.0, 1.0));
    };
    avatar->set_position({0, 0.045 * wave(0, 0.16), 0});
    _sink_hips(0.075 * wave(0.12, 0.4) - 0.03 * wave(0, 0.1), 0.25);
}

// How much of an action or a throw lies over the stances.
double Player::_action_share() const {
    double share = 0;
    if (action_active) {
        share = smoothstep(0, _dive_blend_in(), action_time) * smoothstep(0, 0.18, action_duration - action_time);
    }
    return throw_active ? std::max(share, _throw_weight(throw_time)) : share;
}

void Player::_update_stance_layers(double dt) {
    if (!locomotion.has_clips()) return;
    const bool busy = _acting() || throw_active || split_time >= 0;
    const double moving = locomotion.move_weight;
    ready_layer = move_toward(ready_layer, (ready_stance && !busy ? 1 : 0) * (1 - moving), 3 * dt);
    camp_layer = move_toward(camp_layer, (fly_wait && !busy ? 1 : 0) * (1 - 0.6 * moving), 3.5 * dt);
    carry_layer = move_toward(carry_layer, busy ? 0 : moving, 5 * dt);
    constexpr double LEAST = 0.001;
    if (ready_layer > LEAST) _pose_ready(ready_layer);
    if (camp_layer > LEAST) _pose_camp(camp_layer);
    if (carry_layer > LEAST) _pose_carry(carry_layer, dt);
}

void Player::_pose_ready(double weight) {
    // The stance clip crouches by itself. He must still see over the infield: never deeper than READY_HIP, the trunk
    // bent once.
    _sink_hips(std::min(0.11, double(_at(bones.pelvis).y) - READY_HIP) * weight, 0.45);
    const double bent = weight * (1 - locomotion.ready_weight);
    _bend(bones.spine, SIDEWAYS, 0.14 * bent);
    _bend(bones.chest, SIDEWAYS, 0.1 * bent);
    _bend(bones.neck, SIDEWAYS, -0.2 * bent);
    const Vec3 hip = _at(bones.pelvis);
    _place_hand(Side::L, hip + Vec3(0.13f, -0.36f, 0.5f), weight);
    _place_hand(Side::R, hip + Vec3(-0.01f, -0.27f, 0.45f), 0.9 * weight);
    _cover_with_throwing_hand(weight * (1 - _action_share()));
}

void Player::_pose_camp(double weight) {
    const Vec3 chest = _at(bones.chest);
    _place_hand(Side::L, chest + Vec3(0.14f, 0.3f, 0.3f), weight);
    _place_hand(Side::R, chest + Vec3(-0.1f, 0.12f, 0.3f), 0.7 * weight);
}

// Arms swing against the legs, wider and more bent the faster he runs.
void Player::_pose_carry(double weight, double dt) {
    const double fast = clamp((ground_speed() - 0.8) / 5.6, 0.0, 1.0);
    const double ahead = _at(bones.leg.right.end).z - _at(bones.leg.left.end).z;
    _gait_swing = lerp(_gait_swing, clamp(ahead / (0.55 + 0.3 * fast), -1.0, 1.0), ease_fraction(24, dt));
    for (const auto& [bone, share] : {std::pair(bones.spine, 0.55), {bones.chest, 0.45}}) {
        _bend(bone, SIDEWAYS, (0.05 + 0.11 * fast) * weight * share);
        _bend(bone, UP, -_gait_swing * (0.06 + 0.08 * fast) * weight * share);
    }
    const Vec3 hip = _at(bones.pelvis);
    const double amplitude = degrees(16 + 36 * fast), bent = degrees(28 + 64 * fast);
    for (const Side side : BOTH_SIDES) {
        const bool left = side == Side::L;
        const double swing = left ? _gait_swing : -_gait_swing, forward = std::max(swing, 0.0);
        const double upper = swing * amplitude * (left ? 0.8 : 1.0);
        const double elbow = bent + (left ? degrees(12) : 0) + 0.45 * std::max(upper, 0.0);
        const double fore = std::min(upper + elbow, degrees(125));
        Vec3 hand = _at(bones.arm[side].upper) + 0.27f * Vec3(0, -std::cos(upper), std::sin(upper)) +
                    0.26f * Vec3(0, -std::cos(fore), std::sin(fore));
        hand.x -= outward(side) * float(0.05 + 0.07 * forward);
        const double keep = lerp(0.55, left ? 0.35 : 0.2, smoothstep(0.55, 1, fast));
        Vec3 goal = lerp(_at(bones.arm[side].end), hand, weight * keep);
        // Past the hip a hand goes around it.
        const double near = (1 - smoothstep(0.16, 0.32, std::abs(goal.z - hip.z))) *
                            (1 - smoothstep(hip.y + 0.08, hip.y + 0.28, goal.y)) * weight;
        goal.x = float(lerp(goal.x, outward(side) * std::max(outward(side) * goal.x, 0.25f), near));
        _place_hand(side, goal, 1);
    }
}
