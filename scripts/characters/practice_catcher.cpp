#include "scripts/characters/practice_catcher.h"

#include "scripts/characters/bone_ik.h"
#include "scripts/players/catcher_equipment.h"
#include "scripts/players/catcher_mitt.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/shirt_number.h"

using namespace engine;

namespace {

struct Receive {
    const char* clip;
    double contact;  // s into the clip at which the ball meets the mitt
};
constexpr Receive FRONT{"CatcherFront", 1.05}, HIGH{"CatcherHigh", 1.15}, LEFT{"CatcherLeft", 0.7},
    RIGHT{"CatcherRight", 0.72};

const Receive& receive_for(const Vec3& target) {
    return target.y > 1.05f ? HIGH : target.x > 0.2f ? LEFT : target.x < -0.2f ? RIGHT : FRONT;
}
double contact_of(std::string_view clip) {
    for (const Receive& known : {FRONT, HIGH, LEFT, RIGHT}) {
        if (clip == known.clip) return known.contact;
    }
    return 0;
}

// Where the body goes for a ball there.
Vec3 leans_to(const PracticeCatcher& body, const Vec3& ball) {
    return body.only_reaches ? Vec3(0, ball.y, ball.z) : ball;
}

constexpr double SETTLING = 0.4;  // s back into the crouch out of whatever he was doing
constexpr double GATHERED = 3.5;  // s after a catch that the mitt stays with the body

// The mitt faces the pitcher though the forearm does not: a catcher's wrist gives more than a thrower's.
constexpr double MITT_BEND = 1.15;  // rad
constexpr Vec3 TO_POCKET{-0.012f, 0.135f, 0.04f};  // m from the wrist, the palm's frame

}  // namespace

void PracticeCatcher::setup(const HandFrames& frames) {
    if (!_take_model(0)) return;
    shirt_number::wear(model, shirt_number::of(false, 2));
    animation->set_manual(true);
    _dress(frames);
    rig = std::make_unique<PitchPose>(*skeleton, frames);
    motion = std::make_unique<CatcherMotion>(*skeleton);
    pose({0, 0.8f, 0.44f}, 0, 1);
}

void PracticeCatcher::_dress(const HandFrames& frames) {
    for (MeshInstance* mesh : model->all<MeshInstance>()) {
        for (const char* spare : {"Cap_Brim", "Head_Cap", "Head_Visor", "Glove"})
            mesh->visible = mesh->visible && !mesh->name.starts_with(spare);
    }
    mask.setup(catcher_equipment::build(*skeleton));
    mitt = &catcher_mitt::build(*skeleton, frames.left);
}

void PracticeCatcher::advance_mask(double dt, bool hand_free) {
    mask.advance(dt);
    apply_mask_pose(hand_free);
}

void PracticeCatcher::reset_reaction() {
    const bool busy = reaction > 0 || receive_age < GATHERED || mask.state() == CatcherMask::State::removing;
    if (busy) _leave_pose();
    reaction = 0;
    receive_age = 10;
    flight_age = 0;
    blocking = received_block = false;
    reset_mask();
}

bool PracticeCatcher::block_contact(const Vec3& world) const {
    const Vec3 at = skeleton->to_local(world);
    return block > 0.65 && std::abs(at.x - 0.55f * target.x) <= 0.27f && at.y >= 0.025f && at.y <= 0.5f;
}

Vec3 PracticeCatcher::block_point() const { return skeleton->to_world(_blocked_ball()); }

PracticeCatcher::Hand PracticeCatcher::_blend(const Hand& a, const Hand& b, double share) {
    return {lerp(a.wrist, b.wrist, share), lerp(a.elbow, b.elbow, share), slerp(a.along, b.along, share),
            slerp(a.palm, b.palm, share)};
}

void PracticeCatcher::take_ball(const Vec3& ball, Hand hand, double weight) {
    if (weight <= 0) return;
    const Vec3 from = hand.wrist;
    for (int pass = 0; pass < 5; ++pass) {  // the seat turns with the hand: measured anew each time
        hand.wrist = lerp(from, ball - (rig->ball_in_hand() - rig->origin(bones.arm.right.end)), weight);
        place(hand);
    }
}

void PracticeCatcher::pose(const Vec3& world_target, double return_time, double dt, bool in_flight) {
    if (acted > 1) {  // he goes on from how the action leaves him
        _leave_pose();
        _low = rig->palm(Side::L)[1].y < 0 ? 1 : 0;
    }
    acted = 0;
    throw_pose_time = -1;
    _follow(skeleton->to_local(world_target), return_time, dt, in_flight);
    _crouch(return_time);
    _stand(dt);
    if (received_block)
        _lean(Side::R, _blocked_ball(), smoothstep(0, 0.2, return_time) * (1 - smoothstep(0.27, 0.5, return_time)));
    _hold_mitt(return_time, dt);
    _place_hand(return_time, dt, sign_count > 0 && return_time <= 0 && receive_age > 2 && !in_flight);
    _settle(dt);
    if (manual_control) mask.advance(dt);  // the hand takes it off once he also stands as he will
    else advance_mask(dt, return_time <= 0);
}

void PracticeCatcher::take_over(const ComputerBody& before) {
    if (!skeleton || !before.skeleton) return;
    skeleton->set_poses(before.skeleton->poses());
    _leave_pose();
}

void PracticeCatcher::_leave_pose() {
    _left = skeleton->poses();
    _left_feet = _feet();
    _left_age = -1;
}

// What the left pose had over the first new one is carried along and fades: an arm that turns far meanwhile never takes
// the other way round, as it might between two poses.
void PracticeCatcher::_settle(double dt) {
    if (_left.empty()) return;
    const bool first = _left_age < 0;
    _left_age = std::max(_left_age, 0.0) + dt;
    const double share = 1 - smoothstep(0, SETTLING, _left_age);
    const Sided<Transform> feet = _feet();
    skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        for (size_t i = 0; i < std::min(poses.size(), _left.size()); ++i) {
            BonePose &pose = poses[i], &over = _left[i];
            if (first) over = {over.position - pose.position, over.rotation * glm::conjugate(pose.rotation)};
            pose.position += over.position * float(share);
            pose.rotation = glm::normalize(slerp(Quat(1, 0, 0, 0), over.rotation, share) * pose.rotation);
        }
    });
    for (const Side side : BOTH_SIDES) {  // they step over, on the ground or above it
        Transform foot = interpolate(feet[side], _left_feet[side], share);
        const double way = glm::distance(feet[side].origin, _left_feet[side].origin);
        foot.origin.y += float(std::min(0.3 * way, 0.1) * std::sin(share * PI));
        const Limb& leg = bones.leg[side];
        bone_ik::solve(*skeleton, leg, foot.origin, rig->origin(leg.lower));
        bone_ik::set_rotation(*skeleton, leg.end, foot.basis);
    }
    if (share <= 0) _left.clear();
}

Sided<Transform> PracticeCatcher::_feet() const {
    return {skeleton->global_pose(bones.leg.left.end), skeleton->global_pose(bones.leg.right.end)};
}

void PracticeCatcher::_follow(const Vec3& wanted, double return_time, double dt, bool in_flight) {
    idle_clock += dt;
    if (in_flight) {
        if (flight_age == 0) catch_clip = receive_for(leans_to(*this, wanted)).clip;
        flight_age += dt;
    }
    reaction = move_toward(reaction, in_flight || receive_age < 2 ? 1 : 0, 8 * dt);
    const bool low = in_flight && wanted.y < 0.5f && std::abs(wanted.x) < 0.78f;
    blocking = manual_control ? manual_block : low || (received_block && return_time < 0.38);

    desired = glm::clamp(wanted, Vec3(-0.72f, 0.13f, 0.27f), Vec3(0.72f, 1.4f, manual_control ? 0.78f : 0.59f));
    if (received_block && !blocking) desired = {0.035f, 0.72f, 0.35f};  // no use in the dirt any more
    target = move_toward(target, desired, (in_flight ? 4.8 : 2.6) * dt);
    block = move_toward(block, blocking ? 1 : 0, 7 * dt);
    receive_age += dt;
}

Vec3 PracticeCatcher::_given() const {
    return target - Vec3(0, 0, 0.045 * std::sin(clamp(receive_age / 0.2, 0.0, 1.0) * PI));
}

void PracticeCatcher::_crouch(double return_time) {
    rig->catcher(leans_to(*this, _given()), block);
    for (const Side side : BOTH_SIDES) {  // its feet go with the mitt: those of a man who only reaches stay
        const float out = side == Side::L ? 1 : -1;
        rig->leg(side, {0.34f * out, 0.075f, 0.23f}, {0.52f * out, 0.19f, 0.5f}, 0.21 * out);
    }
    // The clips know neither the block nor the highest balls.
    const double live = (1 - block) * (1 - smoothstep(0.98, 1.36, target.y));
    motion->apply("CatcherIdle", positive_mod(idle_clock, motion->length("CatcherIdle")), live);
    const double contact = contact_of(catch_clip);
    catch_sample = lerp(std::max(0.0, contact - 0.4), contact, clamp(flight_age / 0.42, 0.0, 1.0));
    motion->apply(catch_clip, catch_sample, live * reaction);
    if (return_time > 0)
        motion->apply("CatcherReturn", lerp(0.15, 1.85, clamp(return_time / 1.25, 0.0, 1.0)),
                      smoothstep(0, 0.16, return_time) * (1 - smoothstep(1.1, 1.65, return_time)) * (1 - block));
    if (manual_control) rig->orient(bones.spine, {0.45 * block, 0, 0});
}

void PracticeCatcher::_stand(double dt) {
    const double wanted = clamp(0.42 * leans_to(*this, target).x + 0.12 * stance.x, -0.3, 0.3);
    body_shift = dt >= 0.25 ? wanted : lerp(body_shift, wanted, ease_fraction(1 / 0.085, dt));

    Sided<Transform> feet = _feet();
    _step_along(feet, dt);
    Vec3 hips = skeleton->pose(bones.pelvis).position;
    hips.x += 0.5f * float(body_shift);
    hips.y = std::max(hips.y, float(lerp(0.43, 0.32, block)));
    if (manual_control) hips.y += float(clamp(0.24 * (target.y - 0.8) - 0.06 * stance.y, -0.12, 0.14) * (1 - block));
    skeleton->set_pose_position(bones.pelvis, hips);
    plant(feet, block);
}

// One foot stays where it stands on the ground while the other comes after.
void PracticeCatcher::_step_along(Sided<Transform>& feet, double dt) {
    constexpr double STEP = 0.22, LIFT = 0.05;  // m
    const double speed = glm::length(sidles);
    _stepping = move_toward(_stepping, speed > 0.1 ? 1 : 0, 6 * dt);
    _stride = positive_mod(_stride + speed * dt / (2 * STEP), 1);
    const Vec3 way = normalized_or(sidles, Vec3(0.0f));
    for (const Side side : BOTH_SIDES) {
        const double at = positive_mod(_stride + (side == Side::L ? 0 : 0.5), 1), lifted = std::max(0.0, 2 * at - 1);
        feet[side].origin += way * float(_stepping * STEP * (std::abs(2 * at - 1) - 0.5));
        feet[side].origin.y += float(_stepping * LIFT * std::sin(lifted * PI));
    }
}

void PracticeCatcher::plant(const Sided<Transform>& standing, double knees) {
    for (const Side side : BOTH_SIDES) {
        const float out = side == Side::L ? 1 : -1;
        Vec3 foot = lerp(standing[side].origin, Vec3(0.31 * out + 0.4 * body_shift, 0.075, -0.22), knees);
        foot.y = std::max(foot.y, 0.075f) + 0.13f * float(std::sin(knees * PI));  // it leaves the ground on the way
        const Limb& leg = bones.leg[side];
        bone_ik::solve(*skeleton, leg, foot,
                       lerp(rig->origin(leg.lower), Vec3(0.52 * out + body_shift, 0.19, 0.5), knees));
        bone_ik::set_rotation(*skeleton, leg.end, standing[side].basis * turn_x(2.6 * knees));
    }
}

void PracticeCatcher::_lean(Side side, const Vec3& wrist, double weight) {
    const auto turn = [&](double angle, const Vec3& axis,
                          double head) {  // spine and chest share it; the head keeps out of it
        bone_ik::turn(*skeleton, bones.spine, glm::angleAxis(float(0.5 * angle * weight), axis));
        bone_ik::turn(*skeleton, bones.chest, glm::angleAxis(float(0.5 * angle * weight), axis));
        bone_ik::turn(*skeleton, bones.neck, glm::angleAxis(float(-head * angle * weight), axis));
    };
    const auto missing = [&] {
        return std::max(glm::distance(rig->origin(bones.arm[side].upper), wrist) - 0.54f, 0.0f);
    };
    // The shoulder comes forward first, which leaves the eyes where they are; then the trunk bends.
    turn(std::min(missing() / 0.2f, 0.55f), {0, side == Side::L ? -1 : 1, 0}, 1);
    const Vec3 shoulder = rig->origin(bones.arm[side].upper), waist = rig->origin(bones.spine);
    const Vec3 axis = normalized_or(glm::cross(shoulder - waist, wrist - shoulder), {1, 0, 0});
    turn(std::min(1.2f * missing() / glm::distance(shoulder, waist), 0.8f), axis, 0.7);
}

// Open to the pitcher all the way, the mitt rolls over from fingers up to fingers down (low 0..1); across the body they
// lead the forearm.
Basis PracticeCatcher::_open_mitt(const Vec3& pocket, double low) const {
    const Vec3 palm = slerp(Vec3(0, 0, 1), glm::normalize(Vec3(0, 0.65f, 0.76f)), low);
    const double roll = lerp(clamp(0.45 - 1.3 * pocket.x, -0.3, 1.2), PI, low);
    return palm_frame(turn_about(palm, roll) * glm::normalize(slide({0, 1, 0}, palm)), palm);
}

void PracticeCatcher::reach_out(const Vec3& pocket, double weight) {
    if (weight <= 0) return;
    const Limb& arm = bones.arm.left;
    const std::array joints{arm.upper, arm.lower, arm.end};
    std::array<Quat, 3> before;
    for (size_t i = 0; i < joints.size(); ++i) before[i] = skeleton->pose(joints[i]).rotation;
    const Basis open = _open_mitt(pocket, 1 - smoothstep(0.5, 0.95, pocket.y));
    _lean(Side::L, pocket - open * TO_POCKET, weight);
    rig->pocket_at(pocket, rig->origin(arm.upper) + Vec3(0.3f, -0.4f, 0.05f), open[1], open[2], MITT_BEND);
    for (size_t i = 0; i < joints.size(); ++i)
        skeleton->set_pose_rotation(joints[i], slerp(before[i], skeleton->pose(joints[i]).rotation, weight));
}

void PracticeCatcher::_hold_mitt(double return_time, double dt) {
    // Caught balls are drawn to the chest; a player's own stays where he sees it.
    const Vec3 chest = manual_control ? Vec3(0.035 + body_shift, 0.84, 0.7) : Vec3(0.035 + body_shift, 0.72, 0.35);
    const double gathered = smoothstep(0.12, 0.42, receive_age) *
                            (1 - smoothstep(GATHERED - 0.5, GATHERED, receive_age)) *
                            (1 - smoothstep(1.2, 1.7, return_time));
    Vec3 pocket = lerp(_given(), chest, gathered);
    if (mask.state() == CatcherMask::State::removing) {  // it makes way for the cage
        const double aside = smoothstep(0.05, 0.35, mask.age()) * (1 - smoothstep(0.75, 1.1, mask.age()));
        pocket = lerp(pocket, Vec3(0.05 + body_shift, 0.5, 0.48), aside);
    }
    _low = move_toward(_low, 1 - smoothstep(0.38, 0.74, pocket.y), 6 * dt);
    const Basis open = _open_mitt(pocket - Vec3(body_shift, 0, 0), _low);
    const Vec3 &along = open[1], &palm = open[2];
    _lean(Side::L, pocket - open * TO_POCKET);
    // The elbow comes in to the side when the ball does.
    const Vec3 elbow =
        lerp(Vec3(0.45 + body_shift, 0.65 - 0.3 * block, 0.3), Vec3(0.35 + body_shift, 0.5, -0.1), gathered);
    rig->pocket_at(pocket, elbow, along, palm, MITT_BEND);
    const double closed = smoothstep(0, 0.065, receive_age) * (1 - smoothstep(1.75, 2, receive_age));
    if (mitt) mitt->set_shape_weight(0, float(closed * (1 - smoothstep(0.28, 0.52, return_time))));
}

PracticeCatcher::Hand PracticeCatcher::_resting_hand() const {
    // On the thigh, and between the knees when they are down.
    const Vec3 hip = rig->origin(bones.leg.right.upper), knee = rig->origin(bones.leg.right.lower);
    const Vec3 thigh = normalized_or(knee - hip, {0, 0, 1}),
               out = normalized_or(slide({-0.1f, 1, 0.1f}, thigh), {0, 1, 0});
    const bool wide = character_shape::has_wide_trunk(*skeleton);  // the arm goes round it
    const Vec3 elbow =
        rig->origin(bones.arm.right.upper) + (wide ? Vec3(-0.38f, -0.33f, 0) : Vec3(-0.35f, -0.3f, -0.1f));
    const Hand on_thigh{lerp(hip, knee, wide ? 0.75 : 0.45) + out * 0.115f, elbow,
                        glm::normalize(thigh + Vec3(0.5f, 0, 0)), -out};
    const Hand between{{-0.17 + body_shift, 0.36, 0.1}, elbow, glm::normalize(Vec3(0.35f, -0.65f, 0.65f)),
                       glm::normalize(Vec3(0, -1, -0.2f))};
    return _blend(on_thigh, between, block);
}

void PracticeCatcher::_place_hand(double return_time, double dt, bool sign) {
    const Hand rest = _resting_hand();
    _signing = move_toward(_signing, sign ? 1 : 0, 4 * dt);
    if (return_time > 0) {
        _throw_back(rest, return_time);
        return;
    }
    // Between the thighs, for the pitcher alone.
    const Hand shown{{-0.05f, 0.4f, 0.2f}, {-0.4f, 0.55f, 0.05f}, glm::normalize(Vec3(0, -1, 0.12f)), {0, 0, 1}};
    Hand hand = _blend(rest, shown, smoothstep(0, 1, _signing));
    hand.wrist.y += 0.12f * float(std::sin(_signing * PI));  // over the thigh
    place(hand);
}

void PracticeCatcher::_throw_back(const Hand& rest, double t) {
    const Vec3 ball = received_block ? _blocked_ball() : rig->origin(bones.pocket);
    const double taking = smoothstep(0, 0.22, t), cocked = smoothstep(0.25, 0.62, t), swung = smoothstep(0.62, 0.8, t);
    const double wind = cocked * (1 - smoothstep(0.76, 1.0, t));
    Hand hand = rest;
    hand.wrist = lerp(hand.wrist, ball - Vec3(0.035f, 0.05f, 0.02f), taking);
    // He throws half standing: the way over the shoulder rises with him, past the mask.
    const float risen = std::max(rig->origin(bones.pelvis).y - 0.54f, 0.0f);
    hand.wrist = lerp(hand.wrist, {-0.36f, 1.2f + risen, -0.02f}, cocked);
    hand.wrist = lerp(hand.wrist, {-0.13f, 1.06f + risen, 0.68f}, swung) + Vec3(0, 0.15 * std::sin(swung * PI), 0);
    hand.wrist = lerp(hand.wrist, {-0.12f, 0.62f, 0.2f}, smoothstep(0.9, 1.45, t));
    hand.elbow = rig->origin(bones.arm.right.upper) + Vec3(-0.35, -0.3 + 0.2 * wind, -0.1 + 0.1 * wind);
    hand.along = slerp(hand.along, glm::normalize(Vec3(0.3f, -0.1f, 0.9f)), taking);
    hand.along = slerp(hand.along, glm::normalize(Vec3(0, 1, 0.15f)), wind);
    hand.palm = slerp(hand.palm, Vec3(0, 0, 1), taking);
    hand = _blend(hand, rest, smoothstep(1.45, 2.1, t));
    place(hand);
    take_ball(ball, hand, taking * (1 - smoothstep(0.27, 0.42, t)));
    rig->grip(smoothstep(0.12, 0.22, t) * (1 - smoothstep(0.76, 0.83, t)));
}
