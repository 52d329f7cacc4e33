/*
 * Builds a pose in layers on one skeleton: the pelvis is set from the rest pose, the trunk is
 * turned, then limbs are solved to their targets, and fingers and glove come last. Each layer
 * reads the joints as the earlier ones left them, so a trunk turned after the limbs would carry
 * hands and feet off their targets. Wrists are steered through a palm frame instead of the bone's
 * own axes, and the place of the ball is derived from that palm. The crouching catcher at the end
 * uses the whole chain.
 */
#include "scripts/characters/pitch_pose.h"

#include "scripts/characters/bone_ik.h"

using namespace engine;

namespace {

const Quat CLOSED_FINGERS = glm::normalize(Quat(0.949517f, 0.22135f, 0.13682f, 0.175218f));
const Quat CLOSED_THUMB = glm::normalize(Quat(0.95591f, 0.255165f, -0.080863f, 0.120779f));

}  // namespace

PitchPose::PitchPose(Skeleton& body, const HandFrames& hand_axes) : skeleton(body), bones(body), frames(hand_axes) {}

// The reset wipes all bones, so this has to come before anything else that is to last. Angles of
// zero leave the pelvis turned as at rest, since the turn is put before its rest basis.
void PitchPose::root_at(const Vec3& position, const Vec3& angles) {
    skeleton->reset_poses();
    bone_ik::set_pose(*skeleton, bones.pelvis, {basis_from_euler(angles) * rest(bones.pelvis).basis, position});
}

void PitchPose::orient(int bone, const Vec3& angles) {
    bone_ik::turn(*skeleton, bone, quat_of(basis_from_euler(angles)));
}

// The foot's turn is set outright after the solve, so yaw and toe hold whatever way the shin came
// to point.
void PitchPose::leg(Side side, const Vec3& foot, const Vec3& pole, double yaw, double toe) {
    const Limb& limb = bones.leg[side];
    bone_ik::solve(*skeleton, limb, foot, pole);
    bone_ik::set_rotation(*skeleton, limb.end, basis_from_euler({toe, yaw, 0}) * rest(limb.end).basis);
}

// Arms and ball rise with the chest; he goes on looking where he looked.
void PitchPose::breathe(double age, double amount) {
    // One breath takes about 3.7 s and one sway about 9 s, so the two seldom line up. The neck
    // gets both angles with the opposite sign, which cancels the turns of spine and chest for the
    // head. The turns add to the standing pose, so a second call without a new pose doubles them.
    const double breath = 0.022 * amount * std::sin(TAU * 0.27 * age);
    const double weight = 0.014 * amount * std::sin(TAU * 0.11 * age);
    orient(bones.spine, {0, weight, 0});
    orient(bones.chest, {-breath, 0, 0});
    orient(bones.neck, {breath, -weight, 0});
}

Basis PitchPose::palm(Side side) const {
    return orthonormalized(skeleton->global_pose(bones.arm[side].end).basis) * frames[side];
}

// The reverse of palm(): there the bone's basis is multiplied by the hand's frame, here that frame
// is taken off again. The transpose serves as the inverse, which holds for pure rotations.
void PitchPose::_set_palm(Side side, const Basis& palm) {
    bone_ik::set_rotation(*skeleton, bones.arm[side].end, palm * glm::transpose(frames[side]));
}

void PitchPose::arm(Side side, const Vec3& hand, const Vec3& pole, const Vec3& long_axis, const Vec3& normal,
                    double most_bend) {
    const Limb& limb = bones.arm[side];
    bone_ik::solve(*skeleton, limb, hand, pole);
    const Vec3 forearm = normalized_or(origin(limb.end) - origin(limb.lower), {0, 1, 0});
    // A long_axis without length falls back to the forearm's direction, which means a straight
    // wrist.
    const Vec3 fingers = normalized_or(long_axis, forearm);
    Basis palm = palm_frame(fingers, normal);
    const float bend = std::acos(clamp(glm::dot(forearm, fingers), -1.0f, 1.0f));
    // Asked for 1.0 rad with a limit of 0.62, the fingers go 0.62 of the way from the forearm to
    // the wanted direction. The whole palm turns with them by the shortest arc, so its facing
    // follows without an added twist.
    if (bend > most_bend) palm = basis_of(shortest_arc(fingers, slerp(forearm, fingers, most_bend / bend))) * palm;
    _set_palm(side, palm);
}

// Reads throwing_frame and wrist_roll, so both must be set for this instant before the call.
void PitchPose::arm_with_stable_wrist(Side side, const Vec3& hand, const Vec3& pole) {
    const Limb& limb = bones.arm[side];
    bone_ik::solve(*skeleton, limb, hand, pole);
    const Vec3 forearm = normalized_or(origin(limb.end) - origin(limb.lower), {0, 1, 0});
    const Vec3 in_chest = glm::transpose(throwing_frame) * forearm;
    const Basis along_x(Vec3(0, -1, 0), Vec3(1, 0, 0), Vec3(0, 0, 1));  // fingers along x, palm to the front
    // Read from the right: the roll about the fingers, the fingers laid along x, x swung on to the
    // forearm as the chest sees it, and then out to skeleton space. Taking the arc within the
    // chest's frame makes the palm turn along with the chest.
    _set_palm(side, throwing_frame * basis_of(shortest_arc({1, 0, 0}, in_chest)) * along_x * turn_y(wrist_roll));
}

void PitchPose::pocket_at(const Vec3& target, const Vec3& pole, const Vec3& long_axis, const Vec3& normal,
                          double most_bend) {
    // The way from the wrist to the pocket turns with the hand. For a mitt held out to the side it turns so far that
    // the plain step would swing to and fro for ever: each step is as long as the last one has shown to be right.
    Vec3 wrist = origin(bones.arm[Side::L].end), missing = target - origin(bones.pocket), step = missing;
    // The first pass runs even when the pocket is already in place, because it is what poses the
    // arm. After that a miss of 1 mm or less ends the loop.
    for (int pass = 0; pass < 6 && (pass == 0 || glm::length(missing) > 0.001f); ++pass) {
        wrist += step;
        arm(Side::L, wrist, pole, long_axis, normal, most_bend);
        const Vec3 left = target - origin(bones.pocket);
        // Compares how far the pocket went along the last step with how far it was asked to go. If
        // a step of 0.10 m carried it 0.20 m, asked is 0.01, answered 0.02, and the next step
        // takes half of what is left. A pocket that did not follow gives a huge quotient, which
        // the clamp cuts to a full step.
        const float answered = glm::dot(missing - left, step), asked = glm::dot(step, step);
        step = left * clamp(asked / std::max(answered, 1e-9f), 0.3f, 1.0f);
        missing = left;
    }
}

// Measured from the wrist in the palm's frame, so the ball moves whenever the hand turns. Whoever
// wants the ball at a given place has to solve again after each turn.
Vec3 PitchPose::ball_in_hand() const {
    const Basis hand = palm(Side::R);
    return origin(bones.arm[Side::R].end) + hand[1] * 0.1f + hand[2] * 0.045f;
}
Vec3 PitchPose::ball_point() const { return skeleton->to_world(ball_in_hand()); }
Vec3 PitchPose::pocket_world() const { return skeleton->to_world(origin(bones.pocket)); }

void PitchPose::grip(double amount) {
    if (amount <= 0) return;
    const Basis hand = palm(Side::R);
    const Vec3 ball = ball_in_hand();
    const auto seat = [&](float across, float along, float out) { return ball + hand * Vec3(across, along, out); };
    // How far the kind moves the fingers on the ball: across it for sliders, along it for the changeup.
    const float slid = pitch_kind == 1 ? 0.008f : pitch_kind == 4 ? 0.011f : 0.0f;
    const float drawn = pitch_kind == 3 ? -0.012f : 0.0f;
    for (size_t i = 0; i < 5; ++i) {
        const Limb& finger = bones.fingers.right[i];
        if (!finger.complete()) continue;
        const Vec3 knuckle = origin(finger.upper);
        // Each finger keeps its own side of the ball, as far as 27 mm from the middle, so
        // neighbours do not cross.
        const float side = clamp(glm::dot(knuckle - ball, hand[0]), -0.027f, 0.027f);
        Vec3 tip = seat(side + slid, 0.015f + drawn + (i == 1 && pitch_kind == 2 ? 0.012f : 0.0f), 0.033f);
        // The thumb and the last two fingers replace the tip worked out above, so the pitch kind
        // shapes just the two fingers between them.
        if (i == 0) tip = seat(side, -0.016f, -0.01f);
        if (i >= 3) tip = seat(side, -0.005f, 0.015f);
        curl(i, tip, amount);
    }
}

void PitchPose::curl(size_t i, const Vec3& joint, double amount, const Vec3& tip) {
    const Limb& finger = bones.fingers.right[i];
    const Basis hand = palm(Side::R);
    const Vec3 pole = origin(finger.upper) + hand * Vec3(0, 0.03f, 0.13f);
    // Amount is a share of the way from where the joint stands now, so a second call closes the
    // finger further. The pole lies out in front of the palm, which makes the finger bend round
    // the ball.
    bone_ik::solve(*skeleton, finger, lerp(origin(finger.end), joint, amount), pole);
    // Read after the solve, since that has moved the last joint; its own y axis is taken as the
    // way the tip points.
    const Vec3 along = glm::normalize(skeleton->global_pose(finger.end).basis[1]);
    const Vec3 curled = slerp(along, glm::normalize(hand * tip), amount);
    bone_ik::turn(*skeleton, finger.end, shortest_arc(along, curled));
}

void PitchPose::close_glove(double amount) {
    const auto close = [&](int bone, const Quat& closed) {
        // Starts from the rest rotation, not the present one, so calls do not add up and 0 opens
        // the glove again. An amount of 0.61 already asks for the full closed turn. A body without
        // the bone is passed over.
        if (bone >= 0)
            skeleton->set_pose_rotation(bone, slerp(skeleton->rest_pose(bone).rotation, closed, 1.65 * amount));
    };
    close(bones.glove_fingers, CLOSED_FINGERS);
    close(bones.glove_thumb, CLOSED_THUMB);
}

void PitchPose::catcher(const Vec3& target, double block) {
    // The hips follow a bit more than half of the glove's way aside: a target at x = 0.4 shifts
    // them by 0.22 m, and 0.34 m is the limit. The feet take 0.4 of that shift, so the body leans
    // over its stance instead of sliding.
    const double shift = clamp(0.55 * target.x, -0.34, 0.34);
    // Targets above 1 m raise the hips by 0.24 of the excess, for example 0.048 m at 1.2 m.
    const double height = lerp(0.54, 0.37, block) + 0.24 * std::max(0.0, target.y - 1.0);
    root_at({shift, height, -0.03}, {0, 0, -clamp(0.14 * target.x, -0.08, 0.08)});
    orient(bones.spine, {0.14 + 0.22 * block, 0, 0});
    orient(bones.chest, {0.1 + 0.1 * block, 0, 0});
    orient(bones.neck, {-0.2 - 0.15 * block, 0, 0});
    for (const Side side : BOTH_SIDES) {
        const double out = side == Side::L ? 1 : -1;
        // In a full block the ankles go from in front of the hips to behind them, while the knee
        // poles stay ahead at z = 0.5; with the lower hips that brings the knees down.
        leg(side, {0.34 * out + 0.4 * shift, 0.075, lerp(0.23, -0.22, block)}, {0.52 * out + shift, 0.19, 0.5},
            -0.25 * out);
    }
    // At a target height of 0.56 m, midway, the glove is half turned over.
    const double low = 1 - smoothstep(0.38, 0.74, target.y);  // fingers down for low pitches
    pocket_at(target, {0.45 + shift, 0.65 - 0.3 * block, 0.3}, slerp(Vec3(0, 1, 0), Vec3(0, -0.8f, 0.6f), low),
              slerp(Vec3(0, 0, 1), glm::normalize(Vec3(0, 0.65f, 0.76f)), low));
    arm(Side::R, {-0.17 + shift, 0.53 - 0.17 * block, 0.1}, {-0.4 + shift, 0.6, 0.1}, {0.4f, -0.5f, 0.7f}, {0, 0, 1});
}
