// How the fielder holds himself between the plays, laid over the gait, and the limb tools that the plays share.
// Skeleton frame.
#include <algorithm>

#include "scripts/characters/bone_ik.h"
#include "scripts/characters/player.h"

using namespace engine;

// Layers the waiting, fly-ball and running stances and the split step over the gait, and holds the
// tools for hips, feet and hands that other plays use too. _update_stance_layers moves a weight
// for each stance towards its goal and poses those that count, in a fixed order, so a later one
// works on the result of the earlier. Lowering the hips follows one pattern: _feet records the
// legs, _move_pelvis shifts the body, _plant puts the feet back. _keep_above_ground and
// _slow_limbs correct finished limbs. Ahead is +z here, and his left is +x.
static constexpr Vec3 SIDEWAYS{1, 0, 0}, UP{0, 1, 0};
static constexpr double SPLIT_TIME = 0.55;  // s
static constexpr double READY_HIP = 0.78;   // m, least height of the waiting fielder's hips

static constexpr float outward(Side side) { return side == Side::L ? 1.0f : -1.0f; }
static constexpr double degrees(double angle) { return angle * PI / 180; }

void Player::_bend(int bone, const Vec3& axis, double angle) {
    bone_ik::turn(*_skeleton, bone, glm::angleAxis(float(angle), axis));
}

Player::Feet Player::_feet() const {
    const auto foot = [this](const Limb& leg) {
        // Besides the foot's place it keeps the hip and the line of the thigh, from which _plant
        // works out how far he has sunk and where the knee belongs.
        return Foot{_skeleton->global_pose(leg.end), _at(leg.upper), _at(leg.lower) - _at(leg.upper)};
    };
    return {foot(_bones.leg.left), foot(_bones.leg.right)};
}

void Player::_plant(const Feet& feet) {
    const float ground = std::min(feet.left.place.origin.y, feet.right.place.origin.y);
    for (const Side side : BOTH_SIDES) {
        // Who runs in a crouch lifts his feet less: they would come up to his hips.
        Transform foot = feet[side].place;
        // Compares the hip's height now with the recorded one; the floor of 0.1 keeps the division
        // sound for a hip near the ground.
        const float crouched = (_at(_bones.leg[side].upper).y - ground) / std::max(feet[side].hip.y - ground, 0.1f);
        // If the hips sink from 0.9 to 0.72 m above the lower foot, the ratio is 0.8 and 0.64 of
        // the lift stays: a foot 0.3 m up comes down to 0.19 m.
        foot.origin.y = lerp(ground, foot.origin.y, std::pow(clamp(crouched, 0.0f, 1.0f), 2.0f));
        // The knee stays on its side of the leg, also of one that is drawn up behind; a straight leg bends ahead.
        const Vec3 knee = _at(_bones.leg[side].upper) + feet[side].thigh + Vec3(0, 0, 0.25f);
        bone_ik::solve(*_skeleton, _bones.leg[side], foot.origin, knee);
        bone_ik::set_rotation(*_skeleton, _bones.leg[side].end, foot.basis);
    }
}

void Player::_keep_above_ground() {
    // In the air the feet and elbows have no ground to keep to.
    if (_catch.airborne()) return;
    const float floor = _skeleton->to_local(world_position()).y;
    for (const Side side : BOTH_SIDES) {
        bone_ik::lift_elbow(*_skeleton, _bones.arm[side], floor);
        const Transform foot = _skeleton->global_pose(_bones.leg[side].end);
        if (bone_ik::sole_height(foot) < floor) bone_ik::step(*_skeleton, _bones.leg[side], foot, floor);
    }
}

void Player::_slow_limbs(double dt) {
    const float floor = _skeleton->to_local(world_position()).y;
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = _bones.leg[side];
        // Shoe and knee are read before follow can change the leg: the shoe gets its orientation
        // back, and the knee guides the lift out of the ground.
        const Basis shoe = _skeleton->global_pose(leg.end).basis;
        const Vec3 knee = _leg_pace[side].middle();
        if (_leg_pace[side].follow(*_skeleton, leg, dt)) {
            bone_ik::set_rotation(*_skeleton, leg.end, shoe);
            // The short way there may lead through the ground.
            const float sunk = floor - bone_ik::sole_height(_skeleton->global_pose(leg.end));
            if (sunk > 0) bone_ik::reach(*_skeleton, leg, _at(leg.end) + Vec3(0, sunk, 0), knee);
            // Comes after the lift, so that what is noted is the leg as it finally stands.
            _leg_pace[side].note(*_skeleton, leg);
        }
        // Only the right arm gets the throwing pace, and only while a throw is on.
        const bool throwing = _throw && side == Side::R;
        _arm_pace[side].follow(*_skeleton, _bones.arm[side], dt,
                               throwing ? LimbPace::THROWING : LimbPace::FASTEST);
    }
}

void Player::_move_pelvis(const Vec3& by) {
    Transform pelvis = _skeleton->global_pose(_bones.pelvis);
    pelvis.origin += by;
    bone_ik::set_pose(*_skeleton, _bones.pelvis, pelvis);
}

// The feet must be recorded before the pelvis moves and planted after it. A sink of 0.1 with a
// share of 0.45 goes 0.1 m down and 0.045 m back; a negative sink lifts him.
void Player::_sink_hips(double sink, double back_share) {
    const Feet feet = _feet();
    _move_pelvis({0, -sink, -sink * back_share});
    _plant(feet);
}

void Player::_place_hand(Side side, const Vec3& target, double weight) {
    const Limb& arm = _bones.arm[side];
    const Vec3 aside = _at(arm.upper) + Vec3(0.35f * outward(side), -0.3f, 0.05f);
    // The elbow is drawn only a quarter of the way to a point outside and below the shoulder, so
    // it keeps most of its present side and does not flip.
    const Vec3 pole = lerp(_at(arm.lower), aside, 0.25 * weight);
    bone_ik::solve(*_skeleton, arm, lerp(_at(arm.end), target, clamp(weight, 0.0, 1.0)), pole);
}

void Player::_cover_with_throwing_hand(double weight) {
    const Limb& arm = _bones.arm.right;
    const Vec3 fore = normalized_or(_at(arm.end) - _at(arm.lower), UP);
    const Vec3 wanted = glm::normalize(Vec3(0.42f, -0.56f, 0.71f));
    // Rounding can push the dot product just past 1, where acos has no value, hence the clamp.
    const double apart = std::acos(clamp(glm::dot(fore, wanted), -1.0f, 1.0f));
    // The hand bends at most 0.45 rad away from the forearm: with 0.9 rad between them it goes
    // half the way.
    const Vec3 along = apart > 0.45 ? slerp(fore, wanted, 0.45 / apart) : wanted;
    // palm_frame describes the palm, not the bone; the inverse hand frame turns it into the bone's
    // own orientation.
    const Basis covering = palm_frame(along, {0, -1, -0.15f}) * glm::inverse(_hand_frames.right);
    const Quat now = quat_of(_skeleton->global_pose(arm.end).basis);
    bone_ik::set_rotation(*_skeleton, arm.end, basis_of(slerp(now, quat_of(covering), weight)));
    bone_ik::share_twist(*_skeleton, arm, 0.7 * weight);
}

void Player::split_step() {
    // 0 starts the clock and a negative value means that no step runs. A call during a step starts
    // it over.
    if (!_catch && !_throw && ground_speed() <= 1) _stance.split = 0;
}

void Player::_update_split_step(double dt) {
    if (_stance.split < 0) return;
    _stance.split += dt;
    if (_stance.split > SPLIT_TIME || _catch || _throw) {
        _stance.split = -1;
        // A catch that cuts the step short keeps the avatar's position as it is; otherwise the hop
        // is taken back to zero.
        if (!_catch) _avatar->set_position(Vec3(0.0f));
        return;
    }
    const auto wave = [this](double from, double length) {
        // Half a sine wave, zero outside its window, so each part starts and ends without a jump.
        return std::sin(PI * clamp((_stance.split - from) / length, 0.0, 1.0));
    };
    _avatar->set_position({0, 0.045 * wave(0, 0.16), 0});
    // The hop peaks at 0.08 s while the hips first rise a little; the deepest sink comes at 0.32
    // s. All waves are over by 0.52 s, before SPLIT_TIME ends the step.
    _sink_hips(0.075 * wave(0.12, 0.4) - 0.03 * wave(0, 0.1), 0.25);
}

// How much of an action or a throw lies over the stances.
double Player::_action_share() const {
    double share = 0;
    if (_catch) {
        // Rises as the action blends in and falls over its last 0.18 s.
        share = smoothstep(0, _dive_blend_in(), _catch.time) * smoothstep(0, 0.18, _catch.duration - _catch.time);
    }
    return _throw ? std::max(share, _throw.weight(_throw.time)) : share;
}

void Player::_update_stance_layers(double dt) {
    // Being busy only sets the goals to 0. The weights still move there at their own rates, so a
    // stance fades instead of breaking off.
    const bool busy = _acting() || _throw || _stance.split >= 0;
    const double moving = _gait.move_weight;
    const auto wanted = [&](Stance stance) { return _stance.now == stance && !busy ? 1 : 0; };
    _stance.ready = move_toward(_stance.ready, wanted(Stance::ready) * (1 - moving), 3 * dt);
    // Running takes the ready stance away entirely, but leaves 0.4 of this one, so the hands stay
    // partly up on the way to a fly ball.
    _stance.camp = move_toward(_stance.camp, wanted(Stance::under_fly) * (1 - 0.6 * moving), 3.5 * dt);
    _stance.carry = move_toward(_stance.carry, busy ? 0 : moving, 5 * dt);
    constexpr double LEAST = 0.001;
    if (_stance.ready > LEAST) _pose_ready(_stance.ready);
    if (_stance.camp > LEAST) _pose_camp(_stance.camp);
    if (_stance.carry > LEAST) _pose_carry(_stance.carry, dt);
}

// The sink is 0.11 m at most: hips at 0.85 m go down 0.07 m, and hips already at 0.70 m are raised
// by 0.08 m, each times the weight.
void Player::_pose_ready(double weight) {
    // The stance clip crouches by itself. He must still see over the infield: never deeper than READY_HIP, the trunk
    // bent once.
    _sink_hips(std::min(0.11, double(_at(_bones.pelvis).y) - READY_HIP) * weight, 0.45);
    // Only the share that the ready clip does not already supply is bent here.
    const double bent = weight * (1 - _gait.ready_weight);
    _bend(_bones.spine, SIDEWAYS, 0.14 * bent);
    _bend(_bones.chest, SIDEWAYS, 0.1 * bent);
    _bend(_bones.neck, SIDEWAYS, -0.2 * bent);
    // Read after the sink, so the hands go down with the hips.
    const Vec3 hip = _at(_bones.pelvis);
    _place_hand(Side::L, hip + Vec3(0.13f, -0.36f, 0.5f), weight);
    _place_hand(Side::R, hip + Vec3(-0.01f, -0.27f, 0.45f), 0.9 * weight);
    _cover_with_throwing_hand(weight * (1 - _action_share()));
}

void Player::_pose_camp(double weight) {
    const Vec3 chest = _at(_bones.chest);
    _place_hand(Side::L, chest + Vec3(0.14f, 0.3f, 0.3f), weight);
    _place_hand(Side::R, chest + Vec3(-0.1f, 0.12f, 0.3f), 0.7 * weight);
}

// Arms swing against the legs, wider and more bent the faster he runs.
void Player::_pose_carry(double weight, double dt) {
    // 0 up to 0.8 m/s, 1 from 6.4 m/s on.
    const double fast = clamp((ground_speed() - 0.8) / 5.6, 0.0, 1.0);
    const double ahead = _at(_bones.leg.right.end).z - _at(_bones.leg.left.end).z;
    // Positive with the right foot ahead, which brings the left arm forward. The reach of the feet
    // is divided by 0.55 m when slow and 0.85 m when fast, and smoothed.
    _stance.swing = lerp(_stance.swing, clamp(ahead / (0.55 + 0.3 * fast), -1.0, 1.0), ease_fraction(24, dt));
    for (const auto& [bone, share] : {std::pair(_bones.spine, 0.55), {_bones.chest, 0.45}}) {
        _bend(bone, SIDEWAYS, (0.05 + 0.11 * fast) * weight * share);
        _bend(bone, UP, -_stance.swing * (0.06 + 0.08 * fast) * weight * share);
    }
    const Vec3 hip = _at(_bones.pelvis);
    const double amplitude = degrees(16 + 36 * fast), bent = degrees(28 + 64 * fast);
    for (const Side side : BOTH_SIDES) {
        const bool left = side == Side::L;
        const double swing = left ? _stance.swing : -_stance.swing, forward = std::max(swing, 0.0);
        const double upper = swing * amplitude * (left ? 0.8 : 1.0);
        const double elbow = bent + (left ? degrees(12) : 0) + 0.45 * std::max(upper, 0.0);
        // Angles count from straight down, forward positive. The slow right arm at full swing has
        // 16 degrees above and 16 + 35.2 = 51.2 below the elbow; at full speed the sum would be
        // 167, so 125 holds.
        const double fore = std::min(upper + elbow, degrees(125));
        Vec3 hand = _at(_bones.arm[side].upper) + 0.27f * Vec3(0, -std::cos(upper), std::sin(upper)) +
                    0.26f * Vec3(0, -std::cos(fore), std::sin(fore));
        hand.x -= outward(side) * float(0.05 + 0.07 * forward);
        // Near full speed more of the clip's own arm is kept: the share of this swing drops from
        // 0.55 to 0.35 left and 0.2 right.
        const double keep = lerp(0.55, left ? 0.35 : 0.2, smoothstep(0.55, 1, fast));
        Vec3 goal = lerp(_at(_bones.arm[side].end), hand, weight * keep);
        // Past the hip a hand goes around it.
        const double near = (1 - smoothstep(0.16, 0.32, std::abs(goal.z - hip.z))) *
                            (1 - smoothstep(hip.y + 0.08, hip.y + 0.28, goal.y)) * weight;
        // Beside the hip the hand stays at least 0.25 m out on its own side: 0.1 becomes 0.25 on
        // the left, -0.1 becomes -0.25 on the right.
        goal.x = float(lerp(goal.x, outward(side) * std::max(outward(side) * goal.x, 0.25f), near));
        // The weight is already in the goal, so it is placed in full.
        _place_hand(side, goal, 1);
    }
}
