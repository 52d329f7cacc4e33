// What a pitching form changes in the delivery: its pace before the release, and small moves laid over the pose.
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/key_table.h"
#include "scripts/characters/pitch_pose.h"

using namespace engine;

using key_table::window;

namespace {

constexpr double SLIGHT = 0.01;  // of a slider: moves nothing

Quat about(const Vec3& axis, double angle) { return glm::angleAxis(float(angle), axis); }

constexpr Vec3 X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};

}  // namespace

// Bends the time before the release and leaves the release itself, and all after it, where they
// were. The arm's part is reshaped first, then the pace of the whole, and last the result is
// squeezed in behind the start.
double PitchPose::form_time(double t) const {
    if (!custom_form || t <= 0 || t >= RELEASE) return t;
    const PitchForm& form = *custom_form;
    // This windup leaves out the first 0.42 s; the remaining 1.1 s are stretched over the full
    // 1.52.
    const double start = form.windup == 1 ? 0.42 : 0;
    if (t > FOOT_CONTACT) {  // the arm comes early and smoothly, or late and like a whip
        const double length = RELEASE - FOOT_CONTACT;
        // Both ends stay fixed for any exponent. Halfway, at 1.395, an arm_speed of 0 is already
        // at 1.424 while 1 has just reached 1.353.
        t = FOOT_CONTACT + length * std::pow((t - FOOT_CONTACT) / length, lerp(0.7, 1.6, form.arm_speed));
    }
    double warped = t;
    const double hold = form.tempo == 2 ? 1 : 2 * (form.hold_time - 0.5);
    if (form.tempo == 0) {
        // The added term is zero at both ends and greatest in the middle, where 0.76 becomes
        // 0.893: quick at first, slower towards the release.
        warped = t + 0.35 * t * (RELEASE - t) / RELEASE;
    } else if (hold > 0.02 && t > 0.6) {  // nearly stands at the top of the leg lift, then catches up
        // At full hold, time creeps from 0.6 to 0.672 until 1.05, then runs 1.8 times as fast to
        // reach the release on time. The 0.072 is 0.45 * 0.16; change one and the two stretches no
        // longer meet.
        const double until = 0.6 + 0.45 * hold, held = 0.6 + 0.072 * hold;
        warped = t < until ? 0.6 + 0.16 * (t - 0.6) : held + (t - until) * (RELEASE - held) / (RELEASE - until);
    }
    return start + warped * (RELEASE - start) / RELEASE;
}

// Relative to where the limb stands now, so successive moves add up and their order matters.
void PitchPose::_move(const Limb& limb, const Vec3& by, const Vec3& pole) {
    bone_ik::reach(*skeleton, limb, origin(limb.end) + by, origin(limb.lower) + pole);
}

// The elbow is drawn half the way along with the hand and downwards, so it hangs instead of
// flaring out.
void PitchPose::_move_hand(Side side, const Vec3& by) { _move(bones.arm[side], by, by * 0.5f + Vec3(0, -0.2f, 0)); }

// Each part fades in and out with its own window of t. Most sliders are neutral at 0.5 and are
// skipped near it, which leaves the common delivery as it is.
void PitchPose::_apply_custom_form(double t, double real_time) {
    if (!custom_form) return;
    const PitchForm& form = *custom_form;
    const auto turn = [&](int bone, const Vec3& axis, double angle) {
        bone_ik::turn(*skeleton, bone, about(axis, angle));
    };
    const Limb &lead = bones.leg.left, &pivot = bones.leg.right;
    const Vec3 knee_ahead(0, 0, 0.3f);

    double lifting = window(t, 0.12, 0.5, 0.8, 1.18);
    // Runs on real time, so the pace of the form does not stretch the dip. Between 0.42 and 0.48 a
    // quarter of the form's extra lift remains.
    if (form.kick == 3) lifting *= 1 - 0.75 * window(real_time, 0.3, 0.42, 0.48, 0.62);  // dips between two kicks
    // Here 1 is neutral. A leg_lift of 1.2 raises the ankle by 0.12 m, with kick 1 by 0.3 m; kick
    // 2 drops the raise and lowers it by 0.132 m.
    double lift = clamp(form.leg_lift, 0.7, 1.45) - 1;
    if (form.kick == 1) lift += 0.3;
    if (form.kick == 2) lift = std::min(lift, 0.0) - 0.22;
    if (std::abs(lift) > 0.001 && lifting > 0)
        _move(lead, Vec3(0, 0.6 * lift, form.kick == 1 ? 0.1 : 0) * float(lifting), knee_ahead);

    const double knee = form.knee_height - 0.5, reach = form.kick_reach - 0.5, top = window(t, 0.5, 0.8, 0.96, 1.14);
    if ((std::abs(knee) > SLIGHT || std::abs(reach) > SLIGHT) && top > 0) {
        _move(lead, Vec3(-0.2 * reach, 0.55 * knee + 0.18 * std::max(0.0, reach), 0.7 * reach) * float(top),
              knee_ahead);
    }

    const double stride = form.stride - 0.5, landing = form.landing - 0.5, planted = window(t, 0.95, 1.27, 2.6, 3.2);
    if ((std::abs(stride) > SLIGHT || std::abs(landing) > SLIGHT) && planted > 0) {
        // A stride of 1 lands 0.17 m further ahead. The window is full from the foot contact at
        // 1.27 to 2.6, so the planted foot does not slide.
        _move(lead, Vec3(0.36 * landing, 0, 0.34 * stride) * float(planted), {0.2f, 0, 0.3f});
        turn(lead.end, Y, -0.8 * landing * planted);
    }

    const double finish = form.finish - 0.5, finishing = window(t, 1.55, 1.85, 2.5, 3.1);
    if (std::abs(finish) > SLIGHT && finishing > 0) {
        turn(bones.chest, X, 0.55 * finish * finishing);
        _move(pivot, Vec3(0, 0.45 * std::max(0.0, finish) * finishing, 0), {0, 0, -0.3f});
    }

    const double front = form.release_front - 0.5, high = form.release_height - 0.5,
                 releasing = window(t, 1.1, 1.4, 1.7, 2.2);
    if (std::abs(front) > SLIGHT) turn(bones.chest, X, 0.45 * front * releasing);
    if (std::abs(high) > SLIGHT) turn(bones.chest, Z, 0.4 * high * releasing);

    const int upper_arm = bones.arm.right.upper;
    const double takeback = form.takeback - 0.5, back = window(t, 0.85, 1.05, 1.25, 1.45);
    if (std::abs(takeback) > SLIGHT && back > 0) {
        turn(upper_arm, Y, 0.5 * takeback * back);
        turn(upper_arm, X, -1.4 * takeback * back);
    }

    // Spine and chest wind back by up to 1 rad together and are home by 1.3, before the release.
    if (const double twist = clamp(form.twist, 0.0, 1.0) * window(t, 0.35, 0.75, 1.05, 1.3); twist > 0.001) {
        turn(bones.spine, Y, -0.45 * twist);
        turn(bones.chest, Y, -0.55 * twist);
    }

    const Vec3 raised = form.glove == 1                       ? Vec3(0, 0.42f, -0.02f)   // over the head
                        : form.glove == 2                     ? Vec3(0, -0.2f, 0.03f)    // at the waist
                        : form.glove == 0 && form.windup == 0 ? Vec3(0, 0.22f, -0.02f)  // full wind-up
                                                              : Vec3(0.0f);
    if (const double together = window(t, 0.1, 0.35, 0.62, 0.88); together > 0.001 && raised != Vec3(0.0f)) {
        // Both hands get the same offset, so the ball stays with the glove while they are raised.
        for (const Side side : BOTH_SIDES) _move_hand(side, raised * float(together));
    }

    // The underhand motion has its own low arm: a slot would carry it across the body.
    const int slot = delivery_style == 1 ? 0 : form.arm_slot;
    const double slotting = window(t, 0.92, 1.25, 1.7, 2.35);
    const double slot_angle = slot == 1 ? -28 : slot == 2 ? -62 : 0;
    // Slot and fine angle add up in degrees: slot 1 with an arm_angle of 12 gives -16. The window
    // is full from 1.25 to 1.7, so the release has the whole angle.
    const double angle = glm::radians(clamp(form.arm_angle, -12.0, 12.0) + slot_angle) * slotting;
    if (std::abs(angle) > 0.0001) turn(upper_arm, -Z, angle);
    if (slot == 2) turn(bones.chest, Z, -0.22 * slotting);
}

void PitchPose::routine(int kind, double progress) {
    // The weight is zero at both ends, so a habit starts and ends in the standing pose without a
    // jump. The beat makes two full waves, which means four taps, as their sign is dropped, or two
    // nods each way.
    const double weight = std::sin(PI * clamp(progress, 0.0, 1.0)), beat = std::sin(2 * TAU * progress);
    const Vec3 hand = origin(bones.arm.right.end);
    const Vec3 cap = origin(bones.head) + Vec3(0.05f, 0.12f, 0.06f);
    if (kind == 1) _move_hand(Side::R, (cap - hand) * float(weight));
    if (kind == 2) _move_hand(Side::R, (origin(bones.pocket) - hand) * float(std::abs(beat) * weight));  // taps
    if (kind == 3) bone_ik::turn(*skeleton, bones.neck, about(X, 0.35 * beat * weight));                 // nods
}
