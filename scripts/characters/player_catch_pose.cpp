// Lays the running catch or dive over the gait and bends the glove to where the ball will be. Skeleton frame.
#include <algorithm>

#include "scripts/characters/bone_ik.h"
#include "scripts/characters/player.h"

using namespace engine;

static constexpr float GLOVE_ABOVE = 0.05f;  // m from the ball's point to where the glove's goes
static constexpr float NEAR_ABOVE = 0.06f;   // m of height that the arm alone makes up for
static constexpr double GET_DOWN = 5;        // m/s, as fast as he can

// An arm that swung back and dives ahead may go round either way. Its way is chosen once, by where it arrives: the
// sign of the rotation keeps it.
void Player::_remember_pose() {
    _action_from = avatar_skeleton->poses();
    const auto towards = [this](int bone, const Quat& rotation) {
        Quat& from = _action_from[size_t(bone)].rotation;
        if (glm::dot(from, rotation) < 0) from = -from;
    };
    _action_motion->sample(_dive_blend_in(), towards, [](int, const Vec3&) {});
}

double Player::_action_remaining() const {
    if (!jump_started) return action_duration - action_time;
    return _airborne() ? 1.0 : LANDING - (action_time - jump_landed_time);
}

void Player::_pose_action(double dt) {
    if (!action_active || !_action_motion) return;
    const bool diving = is_diving(), airborne = _airborne();
    const double fraction = _clip_fraction(), contact = catch_facts(action_kind).contact;

    double legs = ground_speed() > 0.2 ? 0 : 1;
    if (diving) legs = _dive_from_run && action_time < 0.1 ? 0 : 1;
    if (airborne) legs = 1;
    lower_body_weight = move_toward(lower_body_weight, legs, 9 * dt);

    const double in = smoothstep(0, _dive_blend_in(), action_time), out = smoothstep(0, 0.18, _action_remaining());
    const double weight = in * out, legs_weight = weight * lower_body_weight;
    catch_reach_weight =
        smoothstep(0, 0.65 * contact, fraction) * (1 - smoothstep(std::min(contact + 0.46, 0.95), 1.0, fraction));

    const bool stoops_running = reaches_low() && lower_body_weight < 1;
    const Feet feet = _feet();
    avatar_skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        // The real jump carries the height.
        const float lift = action_kind == CatchKind::jump ? float(jump_clip_lift(fraction)) : 0.0f;
        _action_motion->sample(
            fraction * _action_motion->length(),
            [&](int bone, const Quat& rotation) {
                Quat& now = poses[size_t(bone)].rotation;
                now = _lower_bones[size_t(bone)]
                          ? slerp(now, rotation, legs_weight)
                          : slerp(now, glm::mix(_action_from[size_t(bone)].rotation, rotation, float(in)), out);
            },
            [&](int bone, const Vec3& position) {
                Vec3& now = poses[size_t(bone)].position;
                const Vec3 wanted = position - Vec3(0, bone == bones.pelvis ? lift : 0, 0);
                now = lerp(now, wanted, _lower_bones[size_t(bone)] ? legs_weight : weight);
            });
    });
    // A catch that follows the ball may turn into a low one at once: he gets down all the same.
    _stoop = move_toward(_stoop, stoops_running ? catch_reach_weight * (1 - lower_body_weight) * weight : 0, 8 * dt);
    if (_stoop > 0) {
        _move_pelvis({0, -0.4 * _stoop * (1 - 0.65 * smoothstep(0.55, 0.83, fraction)), 0.1 * _stoop});
        _plant(feet);
    }
    _reach_for_target(fraction, weight, dt);

    if (_catch_pose_blend < 1) {
        const double share = smoothstep(0, 1, _catch_pose_blend);
        avatar_skeleton->edit_poses([&](std::vector<BonePose>& poses) {
            for (size_t bone = 0; bone < poses.size(); ++bone) {
                if (_lower_bones[bone] && !_catch_legs_fade) continue;
                poses[bone].position = lerp(_catch_pose_from[bone].position, poses[bone].position, share);
                poses[bone].rotation = slerp(_catch_pose_from[bone].rotation, poses[bone].rotation, share);
            }
        });
    }
    if (airborne) {
        const double tuck = std::sin(PI * clamp(jump_air_time / _flight_time(), 0.0, 1.0)) * weight;
        const Limb &left = bones.leg.left, &right = bones.leg.right;
        for (const auto& [bone, angle] : {std::pair(left.upper, -0.3), {left.lower, 0.58}, {left.end, -0.2},
                                          {right.upper, 0.1}, {right.lower, 0.3}, {right.end, -0.12}}) {
            const Quat turn = glm::angleAxis(float(angle * tuck), Vec3(1, 0, 0));
            avatar_skeleton->set_pose_rotation(bone, avatar_skeleton->pose(bone).rotation * turn);
        }
    }
}

void Player::_reach_for_target(double fraction, double weight, double dt) {
    if (!catch_target_world && _led == Vec3(0.0f)) return;
    const int glove = bones.pocket >= 0 ? bones.pocket : bones.arm.left.end;
    const double contact = catch_facts(action_kind).contact;
    if (catch_target_world && !catch_target_locked) {
        _catch_target_local = avatar_skeleton->to_local(*catch_target_world);
        const bool fixed = !catch_uses_prediction && !_dive_target_fixed && !adaptive_catch;
        if (fixed && fraction >= contact) catch_target_locked = true;
    }
    // A prediction that is still followed keeps the reach up.
    const double followed = catch_target_locked ? _lock_fraction : fraction;
    const double settled = catch_uses_prediction ? std::max(contact, followed) : contact;
    const double reach =
        smoothstep(0, 0.65 * contact, fraction) * (1 - smoothstep(settled + 0.14, settled + 0.46, fraction)) * weight;
    if (reach <= 0) return;

    const bool diving = is_diving();
    // A ball that he follows comes within his reach, and leaves it, from one moment to the next: the glove glides.
    const Vec3 above_ball(0, diving ? 0 : GLOVE_ABOVE, 0);
    const Vec3 way = catch_target_world ? _catch_target_local + above_ball - _at(glove) : Vec3(0.0f);
    _led = _followed_ball ? lerp(_led, way, ease_fraction(1 / 0.07, dt)) : way;
    const Vec3 wanted = _at(glove) + _led;
    const double above = _at(glove).y - wanted.y;
    _down = move_toward(_down, above > NEAR_ABOVE && !diving ? above * reach : 0, GET_DOWN * dt);
    if (_down > 0) _get_down(_down, wanted, dt);
    const float limit = !diving ? 0.7f : _catch_target_local.y < 0.45f ? 1.1f : 0.75f;
    const Vec3 offset = limit_length(wanted - _at(glove), limit) * float(reach), met = _at(glove) + offset;

    // The elbow leaves the clip's way as its hand does, round the line between shoulder and hand.
    const auto pole = [this](Side side, const Vec3& hand, double share) {
        const Limb& arm = bones.arm[side];
        const Vec3 shoulder = _at(arm.upper), line = normalized_or(hand - shoulder, {0, 0, 1});
        const Vec3 aside = slide(Vec3(side == Side::L ? 0.35f : -0.35f, -0.35f, -0.05f), line);
        const Vec3 now = slide(_at(arm.lower) - shoulder, line), out = normalized_or(aside, {0, -1, 0});
        return shoulder + slerp(normalized_or(now, out), out, share);
    };
    const auto move_hand = [this](Side side, const Vec3& by, const Vec3& towards) {
        bone_ik::solve(*avatar_skeleton, bones.arm[side], _at(bones.arm[side].end) + by, towards);
    };
    // The glove turns with the forearm: once more, and its pocket is there.
    const Vec3 elbow = pole(Side::L, met, reach);
    for (int pass = 0; pass < 3; ++pass) move_hand(Side::L, met - _at(glove), elbow);
    // The throwing hand joins late, to cover the ball.
    const double joined = smoothstep(0.43, 0.59, fraction);
    if (joined > 0) move_hand(Side::R, offset * float(joined), pole(Side::R, _at(bones.arm.right.end), reach * joined));
}

// Low balls bend the body instead of stretching the arm.
void Player::_get_down(double drop, const Vec3& target, double dt) {
    struct Stoop {
        double least_hip, factor, most;  // m above the lower foot, share of the drop, m
    };
    const bool underhand = reaches_low();
    Stoop stoop{0.56, 0.46, 0.29};
    if (_followed_ball) stoop = underhand ? Stoop{0.32, 1.25, 0.45} : Stoop{0.4, 0.8, 0.34};
    const double ground = std::min(_at(bones.leg.left.end).y, _at(bones.leg.right.end).y);
    const double room = std::max(_at(bones.pelvis).y - ground - stoop.least_hip, 0.0);
    _sunk = move_toward(_sunk, clamp(drop * stoop.factor, 0.0, std::min(stoop.most, room)), GET_DOWN * dt);
    _sink_hips(_sunk);
    const double rest = std::max(drop - _sunk, 0.0), bend = clamp(rest / 0.62, 0.0, 0.6);
    const double lean = clamp(0.35 * (target.x - _at(bones.pelvis).x), -0.18, 0.18) * smoothstep(0, 0.3, bend);
    for (const auto& [bone, share] : {std::pair(bones.spine, 0.55), {bones.chest, 0.45}}) {
        _bend(bone, {1, 0, 0}, bend * share);
        _bend(bone, {0, 0, -1}, lean * share);
    }
    _bend(bones.neck, {1, 0, 0}, -0.65 * bend);
}
