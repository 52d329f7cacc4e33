// The pitcher's whole cycle, from the set position over the throw and back to the rubber.
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/key_table.h"
#include "scripts/characters/pitch_pose.h"

using namespace engine;

using key_table::window;

namespace {

constexpr Vec3 STRIDE_FOOT = PitchPose::STRIDE_FOOT;

// Keys of the trunk. The pelvis height is an upper bound, because the legs may pull it down. The
// yaws are both measured in skeleton space, so chest_yaw is not added to hip_yaw.
struct BodyKey {
    double time;
    Vec3 pelvis;
    double hip_yaw, chest_yaw, lean, tilt;  // rad
};
// Rows go up in time, and the last repeats the first so that the cycle ends in the set position.
// The hips open before the chest: at 1.27 they are at -0.66 and the chest at -1.12, 0.46 rad
// behind; by 1.64 the chest has passed them. Shifting one column alone changes that whip.
constexpr BodyKey BODY[] = {
    {0, {-0.08f, 0.955f, 0.17f}, -1.18, -1.18, 0.015, 0},
    {0.3, {-0.14f, 0.98f, 0.11f}, -1.26, -1.3, 0.02, 0},
    {0.66, {-0.15f, 0.995f, 0.12f}, -1.38, -1.45, 0.025, 0},
    {0.92, {-0.12f, 0.93f, 0.28f}, -1.3, -1.43, 0.045, 0},
    {1.14, {-0.06f, 0.79f, 0.57f}, -1.04, -1.35, 0.07, 0.015},
    {1.27, {0, 0.73f, 0.73f}, -0.66, -1.12, 0.09, 0.02},
    {1.39, {0.025f, 0.8f, 0.88f}, -0.12, -0.67, 0.21, 0.1},
    {1.46, {0.035f, 0.85f, 0.98f}, 0.13, -0.18, 0.38, 0.16},
    {1.52, {0.04f, 0.88f, 1.04f}, 0.32, 0.24, 0.54, 0.17},
    {1.64, {0.05f, 0.84f, 1.19f}, 0.48, 0.7, 0.94, 0.1},
    {1.83, {0.05f, 0.79f, 1.31f}, 0.54, 0.82, 1.08, 0.03},
    {2.12, {0.02f, 0.8f, 1.35f}, 0.35, 0.53, 0.66, 0},
    {2.4, {0, 0.94f, 1.34f}, 0.05, 0.06, 0.12, 0},
    {2.72, {-0.06f, 0.94f, 1.17f}, -0.2, -0.2, 0.025, 0},
    {3.05, {-0.03f, 0.89f, 0.99f}, -0.36, -0.37, 0.025, 0},
    {3.4, {0.015f, 0.91f, 0.64f}, -0.6, -0.6, 0.02, 0},
    {3.78, {-0.04f, 0.92f, 0.35f}, -0.9, -0.9, 0.02, 0},
    {4.16, {-0.08f, 0.955f, 0.17f}, -1.18, -1.18, 0.015, 0},
    {5.9, {-0.08f, 0.955f, 0.17f}, -1.18, -1.18, 0.015, 0},
};

struct FeetKey {
    double time;
    Vec3 lead, pivot;  // ankles
    double lead_yaw, pivot_yaw, pivot_toe;
};
// Neighbouring rows with the same ankle keep the foot standing for that span: the lead foot from
// 1.27 to 2.45, the pivot foot from 0 to 1.14. Change such rows together, or the foot slides over
// the ground.
constexpr FeetKey FEET[] = {
    {0, {0.12f, 0.075f, 0.42f}, {-0.15f, 0.075f, 0}, -1.18, -1.35, 0},
    {0.2, {0.12f, 0.075f, 0.42f}, {-0.15f, 0.075f, 0}, -1.18, -1.35, 0},
    {0.66, {-0.12f, 0.64f, 0.25f}, {-0.15f, 0.075f, 0}, -1.38, -1.35, 0},
    {0.92, {-0.14f, 0.4f, 0.58f}, {-0.15f, 0.075f, 0}, -0.86, -1.35, 0},
    {1.14, {0.07f, 0.15f, 1.05f}, {-0.15f, 0.075f, 0}, -0.2, -1.2, 0},
    {1.27, STRIDE_FOOT, {-0.15f, 0.14f, 0.13f}, -0.1, -0.8, 0.42},
    {1.42, STRIDE_FOOT, {-0.15f, 0.2f, 0.3f}, -0.1, -0.4, 0.66},
    {1.52, STRIDE_FOOT, {-0.18f, 0.29f, 0.52f}, -0.1, -0.15, 0.7},
    {1.78, STRIDE_FOOT, {-0.25f, 0.65f, 0.88f}, -0.1, 0.12, 0.8},
    {2.12, STRIDE_FOOT, {-0.22f, 0.075f, 1.55f}, -0.1, 0.05, 0},
    {2.45, STRIDE_FOOT, {-0.22f, 0.075f, 1.55f}, -0.1, 0.05, 0},
    {2.72, {0.15f, 0.2f, 0.97f}, {-0.22f, 0.075f, 1.55f}, -0.35, 0.05, 0},
    {3, {0.15f, 0.075f, 0.65f}, {-0.22f, 0.075f, 1.55f}, -0.45, -0.08, 0},
    {3.4, {0.15f, 0.075f, 0.65f}, {-0.19f, 0.2f, 0.72f}, -0.45, -0.8, 0},
    {3.78, {0.15f, 0.075f, 0.65f}, {-0.15f, 0.075f, 0}, -0.75, -1.35, 0},
    {3.96, {0.13f, 0.14f, 0.53f}, {-0.15f, 0.075f, 0}, -1, -1.35, 0},
    {4.16, {0.12f, 0.075f, 0.42f}, {-0.15f, 0.075f, 0}, -1.18, -1.35, 0},
    {5.9, {0.12f, 0.075f, 0.42f}, {-0.15f, 0.075f, 0}, -1.18, -1.35, 0},
};

// Directions carry no length, so the rows need not be normalized, and the same table fits arms of
// different lengths.
struct ThrowKey {
    double time;
    Vec3 upper_arm, forearm;  // directions in the chest's frame
};
// The keys stand closest between 0.94 and 1.62, where the arm turns fastest. The row at 1.52 is
// the release and has to stay on RELEASE, which times the grip and the clips.
constexpr ThrowKey THROW_ARM[] = {
    {0, {-0.25f, -0.95f, 0.17f}, {0.25f, 0.55f, 0.8f}},
    {0.7, {-0.25f, -0.95f, 0.17f}, {0.25f, 0.55f, 0.8f}},
    {0.94, {-0.48f, -0.85f, -0.16f}, {-0.25f, -0.88f, 0.4f}},
    {1.02, {-0.68f, -0.55f, -0.48f}, {-0.45f, -0.55f, -0.7f}},
    {1.08, {-0.8f, -0.35f, -0.49f}, {-0.4f, 0.1f, -0.91f}},
    {1.14, {-0.88f, -0.2f, -0.42f}, {-0.28f, 0.65f, -0.7f}},
    {1.27, {-0.96f, 0.06f, -0.27f}, {-0.2f, 0.94f, -0.28f}},
    {1.39, {-0.97f, 0.1f, -0.2f}, {-0.1f, 0.18f, -0.98f}},
    {1.46, {-0.85f, 0.48f, 0.23f}, {-0.15f, 0.9f, -0.42f}},
    {1.52, {-0.58f, 0.79f, 0.2f}, {-0.1f, 0.92f, 0.39f}},
    {1.62, {-0.12f, 0.08f, 0.985f}, {0.32f, -0.28f, 0.9f}},
    {1.76, {0.35f, -0.5f, 0.79f}, {0.7f, -0.34f, 0.63f}},
    {1.97, {0.28f, -0.78f, 0.56f}, {0.7f, -0.42f, 0.58f}},
    {2.35, {-0.22f, -0.96f, 0.15f}, {0.2f, -0.65f, 0.73f}},
    {2.8, {-0.2f, -0.97f, 0.1f}, {-0.1f, -0.8f, 0.6f}},
    {3.7, {-0.2f, -0.97f, 0.1f}, {-0.1f, -0.8f, 0.6f}},
    {4.2, {-0.25f, -0.95f, 0.17f}, {0.25f, 0.55f, 0.8f}},
    {5.9, {-0.25f, -0.95f, 0.17f}, {0.25f, 0.55f, 0.8f}},
};

// Unlike the throwing arm, hand and elbow are offsets in metres and are not scaled to the body.
// The elbow is just the pole the arm bends towards.
struct GloveKey {
    double time;
    Vec3 hand, elbow, fingers, palm;  // from the middle of the shoulders, in the chest's frame
};
constexpr GloveKey GLOVE[] = {
    {0, {0.06f, -0.2f, 0.3f}, {0.34f, -0.42f, 0.08f}, {0.05f, 0.95f, 0.3f}, {-0.25f, 0.1f, 0.96f}},
    {0.7, {0.06f, -0.15f, 0.3f}, {0.34f, -0.38f, 0.08f}, {0.05f, 0.95f, 0.3f}, {-0.25f, 0.1f, 0.96f}},
    {0.94, {0.31f, -0.12f, 0.28f}, {0.38f, -0.25f, 0.1f}, {0.5f, 0.55f, 0.65f}, {0, 0, 1}},
    {1.14, {0.57f, 0, 0.12f}, {0.42f, -0.16f, 0.08f}, {0.8f, 0.55f, 0.18f}, {0, 0, 1}},
    {1.27, {0.51f, 0.02f, 0.2f}, {0.38f, -0.2f, 0.12f}, {0.7f, 0.65f, 0.2f}, {0, 0, 1}},
    {1.4, {0.21f, -0.16f, 0.23f}, {0.35f, -0.35f, 0.07f}, {0.2f, 0.95f, 0.2f}, {0, 0, 1}},
    {1.52, {0.15f, -0.24f, 0.18f}, {0.32f, -0.38f, 0.04f}, {0.15f, 0.95f, 0.25f}, {0, 0, 1}},
    {1.83, {0.18f, -0.26f, 0.17f}, {0.34f, -0.38f, 0.01f}, {0.3f, 0.9f, 0.3f}, {0, 0, 1}},
    {2.4, {0.12f, -0.27f, 0.2f}, {0.3f, -0.4f, 0.03f}, {0.12f, 0.97f, 0.2f}, {-0.16f, 0.04f, 0.98f}},
    {2.85, {0.06f, -0.2f, 0.3f}, {0.34f, -0.42f, 0.08f}, {0.05f, 0.95f, 0.3f}, {-0.25f, 0.1f, 0.96f}},
    {5.9, {0.06f, -0.2f, 0.3f}, {0.34f, -0.42f, 0.08f}, {0.05f, 0.95f, 0.3f}, {-0.25f, 0.1f, 0.96f}},
};

template <class Row> using Rows = std::span<const Row>;

// 0..1 of the turn to the catcher for the returned ball.
double receiving_at(double t) { return window(t, 3.85, 4.35, 5.55, 5.9); }

}  // namespace

// Lays the parts over one another in a fixed order: the keyed pose, which resets the skeleton,
// then the recorded clip for the style, the grip, and the custom form on top. Up to the release
// the clock is first bent by the form, so everything below except one window of the form runs on
// the bent time.
void PitchPose::delivery(double t, bool receive_return) {
    const double real_time = t;
    t = form_time(t);
    _procedural_delivery(t, receive_return);
    // By 3.65 both clips have faded out, the overhand at 2.37 and the underhand at 3.65, so later
    // instants are keyed alone.
    if (t < 3.65) {
        const double share = clamp(t / RELEASE, 0.0, 1.0);
        if (delivery_style == 0) {
            // Both halves meet at CAPTURE_RELEASE, which puts the clip's own release on RELEASE.
            // Half of the way there, t = 0.76 plays the clip at 0.805; the rest of it is spread
            // over the next 0.85 s.
            const double clip = t < RELEASE ? CAPTURE_RELEASE * share
                                            : lerp(CAPTURE_RELEASE, 2.133333, clamp((t - RELEASE) / 0.85, 0.0, 1.0));
            if (!action_motion) action_motion = std::make_unique<ActionMotion>(*skeleton);
            action_motion->apply("PitchOverhand", clip, window(t, 0.18, 0.7, 1.82, 2.37), true, -PI / 2);
            // The clip moves the throwing hand without regard to this glove, so while the hands
            // are together the ball is brought back into the pocket.
            if (const double joined = window(t, 0.18, 0.35, 0.72, 0.92); joined > 0) _hold_ball_in_glove(joined);
        } else {
            // Three stretches joined end to end at 0.72 and at the release. The first 0.72 s run
            // through 2.4 s of the clip, and the next 0.8 s through 1.3 s of it, so t = 1.12 plays
            // 3.05.
            const double clip = t < 0.72      ? lerp(0, 2.4, clamp(t / 0.72, 0.0, 1.0))
                                : t < RELEASE ? lerp(2.4, 3.7, (t - 0.72) / 0.8)
                                              : lerp(3.7, 5.7666667, clamp((t - RELEASE) / 1.85, 0.0, 1.0));
            if (!selected_motion) selected_motion = std::make_unique<SelectedMotion>(*skeleton);
            selected_motion->apply("Underhand2", clip, 1 - smoothstep(3.25, 3.65, t), true, -1.38);
        }
        // The grip made in the keyed pose came before the clip, so the fingers are set again on
        // the hand where it is now. They open within 0.07 s of the release.
        grip(1 - smoothstep(1.52, 1.59, t));
    }
    _apply_custom_form(t, real_time);
}

void PitchPose::_procedural_delivery(double t, bool receive_return) {
    // Times outside the cycle hold its first or last pose.
    t = clamp(t, 0.0, DURATION);
    const Rows<BodyKey> body = BODY;
    const Rows<FeetKey> feet = FEET;
    const double receiving = receive_return ? receiving_at(t) : 0;
    Vec3 pelvis = key_table::smooth(body, t, &BodyKey::pelvis);
    // Waiting for the returned ball, the body turns from about side-on, -1.18, to nearly facing
    // the catcher.
    const double hip_yaw = lerp(key_table::steady(body, t, &BodyKey::hip_yaw), -0.42, receiving);
    const double chest_yaw = lerp(key_table::steady(body, t, &BodyKey::chest_yaw), -0.18, receiving);
    const double lean = key_table::steady(body, t, &BodyKey::lean), tilt = key_table::steady(body, t, &BodyKey::tilt);
    const Vec3 lead = key_table::eased(feet, t, &FeetKey::lead), pivot = key_table::eased(feet, t, &FeetKey::pivot);

    // The hips come down as far as the feet need it.
    const Vec3 root_angles(0.35 * lean, hip_yaw, 0);
    const Basis root = basis_from_euler(root_angles);
    // The pelvis is not posed yet, so the hip joints are worked out from their rest offsets under
    // the coming root turn. Both legs are asked in turn and the height can just go down, so the
    // shorter reach decides.
    for (const Side side : BOTH_SIDES) {
        const Limb& limb = bones.leg[side];
        const Vec3 foot = side == Side::L ? lead : pivot;
        const Vec3 hip = root * (rest(limb.upper).origin - rest(bones.pelvis).origin);
        // Thigh and shin together less 12 mm, which leaves the knee slightly bent instead of
        // locked.
        const float reach = glm::distance(rest(limb.upper).origin, rest(limb.lower).origin) +
                            glm::distance(rest(limb.lower).origin, rest(limb.end).origin) - 0.012f;
        const Vec2 aside(pelvis.x + hip.x - foot.x, pelvis.z + hip.z - foot.z);
        // The greatest hip height at which the leg still reaches. With a reach of 0.85 m and the
        // foot 0.4 m aside, the hip may stand 0.75 m above the ankle. The floor of 0.01 keeps the
        // root real when the foot is further aside than the leg is long.
        pelvis.y =
            std::min(pelvis.y, foot.y + std::sqrt(std::max(0.01f, reach * reach - glm::dot(aside, aside))) - hip.y);
    }
    root_at(pelvis, root_angles);

    const Basis chest = turn_x(lean) * turn_z(tilt) * turn_y(chest_yaw);
    // The spine takes a part of the lean and tilt and the mean of both yaws, which spreads the
    // bend between pelvis and chest.
    const Basis spine = turn_x(0.82 * lean) * turn_z(0.45 * tilt) * turn_y((hip_yaw + chest_yaw) / 2);
    bone_ik::set_rotation(*skeleton, bones.spine, spine * rest(bones.spine).basis);
    bone_ik::set_rotation(*skeleton, bones.chest, chest * rest(bones.chest).basis);
    // Set without yaw, so the head looks towards +z however far the chest is turned away.
    bone_ik::set_rotation(*skeleton, bones.neck, turn_x(0.2 * lean) * rest(bones.neck).basis);

    const Basis hips = turn_y(hip_yaw);
    // The lead knee points with the hips during the lift but straight ahead while the foot is
    // planted; otherwise the opening hips would swing it sideways over a standing foot.
    const Vec3 knee =
        lerp(hips * Vec3(0.22f, -0.28f, 0.75f), Vec3(0.2f, -0.25f, 0.85f), window(t, 1.05, 1.27, 2.4, 3.1));
    leg(Side::L, lead, pelvis + knee, lerp(key_table::steady(feet, t, &FeetKey::lead_yaw), -0.3, receiving));
    leg(Side::R, pivot, pelvis + hips * Vec3(-0.25f, -0.3f, 0.7f), key_table::steady(feet, t, &FeetKey::pivot_yaw),
        key_table::steady(feet, t, &FeetKey::pivot_toe));

    const Rows<GloveKey> glove = GLOVE;
    // Read after the trunk is set, so the glove travels with the real shoulders of this instant.
    const Vec3 shoulders = (origin(bones.arm.left.upper) + origin(bones.arm.right.upper)) * 0.5f;
    const auto from_glove = [&](Vec3 GloveKey::*column) { return chest * key_table::eased(glove, t, column); };
    arm(Side::L, shoulders + from_glove(&GloveKey::hand), shoulders + from_glove(&GloveKey::elbow),
        from_glove(&GloveKey::fingers), from_glove(&GloveKey::palm));

    const Rows<ThrowKey> throwing = THROW_ARM;
    const Limb& thrower = bones.arm.right;
    const auto bone_way = [&](int from, int to, Vec3 ThrowKey::*column) {
        // A blend of two directions is shorter than either, so it is normalized before the bone's
        // rest length is put on it. That keeps the hand within the arm's reach.
        return chest * glm::normalize(key_table::smooth(throwing, t, column)) *
               glm::distance(rest(from).origin, rest(to).origin);
    };
    const Vec3 elbow = origin(thrower.upper) + bone_way(thrower.upper, thrower.lower, &ThrowKey::upper_arm);
    const Vec3 hand = elbow + bone_way(thrower.lower, thrower.end, &ThrowKey::forearm);
    // Both must be in place before the stable wrist is solved, here and in the passes below. The
    // roll is full from 1.39 to 1.7, which covers the release.
    throwing_frame = chest;
    wrist_roll = 0.8 * window(t, 1.05, 1.39, 1.7, 2.45);
    arm_with_stable_wrist(Side::R, hand, elbow);

    // One while the hands are together, 0.5 at 0.83, and nothing from 0.94 on. They join again
    // from 3.8, or from 5.55 when a ball is received first, since the bare hand is busy until
    // then.
    const double joined =
        1 - smoothstep(0.72, 0.94, t) + (receive_return ? smoothstep(5.55, 5.9, t) : smoothstep(3.8, 4.3, t));
    if (joined > 0) {
        const double share = std::min(joined, 1.0);
        const Vec3 seat = origin(bones.pocket) - chest * Vec3(0, 0.015f, 0.025f);
        const Vec3 pole = lerp(elbow, shoulders + chest * Vec3(-0.33f, -0.4f, 0.05f), share);
        for (int pass = 0; pass < 4; ++pass) {  // the ball turns with the hand
            // Turns the wanted place of the ball into one for the wrist. Each solve turns the hand
            // and with it that offset, hence the passes; all of them blend from the same free
            // hand, so they settle and do not creep.
            const Vec3 wanted = seat - (ball_in_hand() - origin(thrower.end));
            arm_with_stable_wrist(Side::R, lerp(hand, wanted, share), pole);
        }
    }
    // Comes after the joined hands and before the grip: it moves both arms, and the fingers need
    // the final palm.
    if (receive_return && t > 3.85) receive_pose(t);

    // A loose hand of 0.28 between throw and transfer. Without a returned ball the grip closes as
    // the hands join again; with one it closes from 5.24 to 5.33, round the pickup at 5.28.
    double held = 0.28 * window(t, 1.95, 2.6, 5.03, 5.28);
    if (!receive_return) held = std::max(held, smoothstep(3.8, 4.3, t));
    grip(std::max(held, 1 - smoothstep(1.52, 1.595, t) + (receive_return ? smoothstep(5.24, 5.33, t) : 0)));
}

void PitchPose::_hold_ball_in_glove(double share) {
    const Limb& thrower = bones.arm.right;
    const Vec3 hand = origin(thrower.end);
    const Vec3 wanted = origin(bones.pocket) - (ball_in_hand() - hand);
    // The elbow's present place is the pole, so the arm keeps the bend the clip gave it. A share
    // of 0 asks for the hand where it already is.
    bone_ik::reach(*skeleton, thrower, lerp(hand, wanted, share), origin(thrower.lower));
}

// Blends from whatever pose stands to fixed points in skeleton space, by the weight of the turn to
// the catcher. At a weight of 0 nothing is touched, so it may be called at any time.
void PitchPose::receive_pose(double t) {
    const double weight = receiving_at(t);
    if (weight <= 0) return;
    // The glove waits at head height, gives way at the catch, and is drawn to the chest.
    const Basis glove = palm(Side::L);
    // From the contact at 4.78 the glove gives 35 mm downwards and 105 mm back within 0.12 s, as
    // if the ball pushed it.
    const Vec3 catching = Vec3(-0.02f, 1.47f, 0.68f) - Vec3(0, 0.035f, 0.105f) * float(smoothstep(4.78, 4.9, t));
    const Vec3 gathered = lerp(catching, Vec3(-0.07f, 1.51f, 0.64f), smoothstep(4.96, 5.15, t));
    pocket_at(lerp(origin(bones.pocket), gathered, weight),
              lerp(origin(bones.arm.left.lower), Vec3(0.43f, 1.04f, 0.24f), weight),
              slerp(glove[1], glm::normalize(Vec3(0.08f, 0.99f, 0.05f)), weight),
              slerp(glove[2], Vec3(0, 0, 1), weight));

    // The bare hand waits at the chest, takes the ball out of the glove and draws it away.
    const Limb& thrower = bones.arm.right;
    // Kept from before the loop: were they read afresh in each pass, the blend would start from
    // its own result, and the weight would lose its meaning.
    const Vec3 hand = origin(thrower.end), elbow = origin(thrower.lower);
    const Basis bare = palm(Side::R);
    // Added to the pocket's place from the pickup on, so the hand first arrives at the ball and
    // then carries it off.
    const Vec3 drawn = Vec3(-0.095f, 0.045f, -0.035f) * float(smoothstep(5.28, 5.52, t));
    const double reaching = smoothstep(TRANSFER_START, TRANSFER_PICKUP, t);
    for (int pass = 0; pass < 5; ++pass) {
        // Solved again because the offset from wrist to ball changes as the palm turns towards the
        // glove.
        const Vec3 ball = origin(bones.pocket) - (ball_in_hand() - origin(thrower.end)) + drawn;
        arm(Side::R, lerp(hand, lerp(Vec3(-0.24f, 1.3f, 0.44f), ball, reaching), weight),
            lerp(elbow, Vec3(-0.34f, 1.04f, 0.25f), weight),
            slerp(bare[1], glm::normalize(Vec3(0.83f, 0.42f, 0.36f)), weight),
            slerp(bare[2], glm::normalize(Vec3(0.3f, 0.1f, -0.95f)), weight));
    }
    // Shuts within 0.085 s of the contact and begins to open at 5.24, before the hand draws the
    // ball away at 5.28.
    close_glove(weight * window(t, RETURN_CONTACT, 4.865, 5.24, 5.42));
}
