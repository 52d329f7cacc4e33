// How the runner's body stands, runs, looks about, slides and gets up.
#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/characters/bag_feet.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/fp_runner.h"

using namespace engine;

static constexpr double STAND_LENGTH = 3.9666667;  // s of getting up; its last frame is the stand
static constexpr double GET_UP_PACE = 1.25;
static constexpr double MOST_HEAD_TURN = 1.1;      // rad
static constexpr Vec3 BEFORE_EYE{0.17f, -0.29f, 0.4f};  // m: the leading hand at full run, out, up and ahead

static constexpr double degrees(double angle) { return angle * PI / 180; }

void FpRunner::_face(const Vec3& way, double dt) {
    body_yaw = wrap_angle(lerp_angle(body_yaw, yaw_of(way.x, way.z), ease_fraction(10, dt)));
}

void FpRunner::_pose_running(double dt) {
    double turned = 0;  // rad/s on the spot: where the head cannot go alone, the feet follow
    if (speed > 0.15) {
        _face(velocity, dt);
    } else if (const double aside = wrap_angle(look_yaw - body_yaw); dt > 0 && std::abs(aside) > MOST_HEAD_TURN) {
        turned = std::copysign(std::min((std::abs(aside) - MOST_HEAD_TURN) / dt, 5.0), aside);
        body_yaw = wrap_angle(body_yaw + turned * dt);
    }
    model->set_rotation({0, float(body_yaw + PI), 0});
    skeleton->reset_poses();
    bag_feet::time_stride(locomotion, world_position(), velocity, _body.stride_rate, dt);
    const double stride = locomotion.cycle + locomotion.phase;
    locomotion.update(dt, turn_y(-body_yaw) * velocity, false, turned);
    if (dt > 0) _body.stride_rate = (locomotion.cycle + locomotion.phase - stride) / dt;
    const double standing = (1 - smoothstep(0.1, 1.15, speed)) * (1 - locomotion.turn_amount);
    if (standing > 0) _motion->apply("RunnerStand", STAND_LENGTH, standing, false);
    _swing_arms(dt);
    _relax_hands(dt);
    _turn_head();
    _blend.apply(*skeleton, dt);
    bag_feet::lift(*model, *skeleton, bones, _soles, _body.raised, speed < 1, dt);
}

// The swing goes round with him as he turns to the base: so it stays before his eyes.
void FpRunner::follow_swing(const BatterActor& batter, double into_run) {
    _into_run = into_run;
    const double turned = wrap_angle(look_yaw - _swung_at);
    std::vector<BonePose> poses = skeleton->poses();
    blend_from(batter.skeleton->poses(), poses, into_run);
    skeleton->set_poses(poses);
    model->set_rotation({0, float(lerp_angle(batter.rotation().y + turned, body_yaw + PI, into_run)), 0});
}

// More of a swing than the gaits have, in step with the feet.
void FpRunner::_swing_arms(double dt) {
    const double weight = smoothstep(0.45, 2.0, speed), intensity = clamp(speed / top_speed, 0.0, 1.0);
    if (weight < 0.001) return;
    const auto at = [this](int bone) { return skeleton->global_pose(bone).origin; };
    const double apart = at(bones.leg.right.end).z - at(bones.leg.left.end).z;
    const double wanted = clamp(apart / lerp(0.55, 0.85, intensity), -1.0, 1.0);
    _body.arm_phase = lerp(_body.arm_phase, wanted, dt > 0 ? ease_fraction(24, dt) : 1);
    const Vec3 eye(0, float(_standing_eye), std::min(at(bones.head).z, MOST_LEAN) + BEFORE_HEAD);
    const auto hanging = [](double angle) { return Vec3(0, -std::cos(angle), std::sin(angle)); };  // pi / 2: ahead
    for (const Side side : BOTH_SIDES) {
        const Limb& arm = bones.arm[side];
        const double out = side == Side::L ? 1 : -1, ahead = _body.arm_phase * out;
        const Vec3 shoulder = at(arm.upper), elbow = at(arm.lower), wrist = at(arm.end);
        const double swing = ahead * degrees(lerp(17, 48, intensity));
        const double bend = degrees(lerp(30, 88, intensity)) + 0.35 * std::max(swing, 0.0);
        const Vec3 elbow_goal = shoulder + hanging(swing) * glm::distance(shoulder, elbow);
        Vec3 hand = elbow_goal + hanging(std::min(swing + bend, degrees(124))) * glm::distance(elbow, wrist);
        hand.x -= float(out * (0.035 + 0.035 * std::max(ahead, 0.0)));
        hand = lerp(wrist, hand, weight * lerp(0.5, 0.22, intensity));
        Vec3 pole = lerp(elbow, elbow_goal + Vec3(0.08 * out, 0, 0), 0.3);
        // The leading fist comes up before his face, where he sees it.
        const double raised = smoothstep(0.05, 0.6, ahead) * smoothstep(0.4, 0.85, intensity);
        hand = lerp(hand, eye + Vec3(BEFORE_EYE.x * out, BEFORE_EYE.y, BEFORE_EYE.z), raised);
        pole = lerp(pole, shoulder + Vec3(0.12 * out, -0.3, 0.1), raised);
        bone_ik::solve(*skeleton, arm, hand, pole);
    }
}

// Loose in a stand, a light fist in a run; the motions know no fingers of a bare left hand.
void FpRunner::_relax_hands(double dt) {
    constexpr double THUMB[] = {0.25, 0.35, 0.3}, FINGER[] = {0.6, 0.95, 0.6};  // rad at knuckle, middle joint and tip
    _body.fist = lerp(_body.fist, sliding ? 0.4 : lerp(0.5, 1, smoothstep(0.45, 3, speed)), ease_fraction(8, dt));
    for (const Side side : BOTH_SIDES) {
        for (size_t i = 0; i < 5; ++i) {
            const Limb& finger = bones.fingers[side][i];
            const int joints[] = {finger.upper, finger.lower, finger.end};
            for (size_t joint = 0; joint < 3 && finger.complete(); ++joint) {
                const Quat bend = glm::angleAxis(float(_body.fist * (i == 0 ? THUMB : FINGER)[joint]), Vec3(1, 0, 0));
                skeleton->set_pose_rotation(joints[joint], skeleton->rest_pose(joints[joint]).rotation * bend);
            }
        }
    }
}

void FpRunner::_turn_head() {
    const double yaw = clamp(wrap_angle(look_yaw - body_yaw), -MOST_HEAD_TURN, MOST_HEAD_TURN);
    const auto turn = [&](int bone, double yaw_share, double pitch_share) {
        bone_ik::turn(*skeleton, bone, glm::angleAxis(float(yaw * yaw_share), Vec3(0, 1, 0)));
        const Vec3 sideways = glm::normalize(skeleton->global_pose(bone).basis[0]);
        bone_ik::turn(*skeleton, bone, glm::angleAxis(float(-look_pitch * pitch_share), sideways));
    };
    turn(bones.neck, 0.35, 0.75);
    turn(bones.head, 0.65, 0.25);
}

void FpRunner::_pose_slide(double dt) {
    _face(slide_direction, dt);
    model->set_rotation({0, float(body_yaw + PI), 0});
    if (home_sliding) {
        home_hands.apply(slide_age, dt);
        if (HomeSlide::done(slide_age)) _end_slide();
        return;
    }
    const double recovery = GET_UP_PACE * (slide_age - GET_UP);
    skeleton->reset_poses();
    _motion->apply("RunnerSlide", std::min(0.18 + 1.75 * _body.slide_clock, 1.6), 1, false);
    _blend.apply(*skeleton, dt);
    if (recovery > 0) {
        _motion->apply("RunnerStand", std::min(recovery, STAND_LENGTH), smoothstep(0, 0.28, recovery), false);
    }
    _relax_hands(dt);
    if (slide_contact_base > 0) _stay_on_bag(recovery, dt);
    bag_feet::lift(*model, *skeleton, bones, _soles, _body.raised, speed < 1, dt);
    if (recovery >= STAND_LENGTH) _end_slide();
}

// The foot that was stretched to the bag stays there, and he gets up over it.
void FpRunner::_stay_on_bag(double recovery, double dt) {
    constexpr double SLIP = 2.5;  // m/s
    const double risen = bag_feet::get_up(*skeleton, bones, recovery);
    const Vec3 way = Vec3(BAGS[size_t(slide_contact_base)]) - world_position();
    const double short_of = glm::dot(way, slide_direction) - (bag_feet::LYING - risen);
    if (short_of > 0) set_world_position(world_position() + slide_direction * float(std::min(short_of, SLIP * dt)));
}
