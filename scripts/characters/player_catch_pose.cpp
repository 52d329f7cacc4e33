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
    _reach.from = _skeleton->poses();
    const auto towards = [this](int bone, const Quat& rotation) {
        Quat& from = _reach.from[size_t(bone)].rotation;
        if (glm::dot(from, rotation) < 0) from = -from;
    };
    _reach.motion->sample(_dive_blend_in(), towards, [](int, const Vec3&) {});
}

double Player::_catch_remaining() const {
    if (!_catch.jump.started) return _catch.duration - _catch.time;
    return _catch.airborne() ? 1.0 : LANDING - (_catch.time - _catch.jump.landed);
}

void Player::_pose_catch(double dt) {
    if (!_catch || !_reach.motion) return;
    const bool diving = is_diving(), airborne = _catch.airborne();
    const double fraction = _clip_fraction(), contact = catch_facts(_catch.kind).contact;

    double legs = ground_speed() > 0.2 ? 0 : 1;
    if (diving) legs = _dive.from_run && _catch.time < 0.1 ? 0 : 1;
    if (airborne) legs = 1;
    _reach.legs = move_toward(_reach.legs, legs, 9 * dt);

    const double in = smoothstep(0, _dive_blend_in(), _catch.time), out = smoothstep(0, 0.18, _catch_remaining());
    const double weight = in * out, legs_weight = weight * _reach.legs;
    _reach.weight =
        smoothstep(0, 0.65 * contact, fraction) * (1 - smoothstep(std::min(contact + 0.46, 0.95), 1.0, fraction));

    const bool stoops_running = _reaches_low() && _reach.legs < 1;
    const Feet feet = _feet();
    _skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        // The real jump carries the height.
        const float lift = _catch.kind == CatchKind::jump ? float(jump_clip_lift(fraction)) : 0.0f;
        _reach.motion->sample(
            fraction * _reach.motion->length(),
            [&](int bone, const Quat& rotation) {
                Quat& now = poses[size_t(bone)].rotation;
                now = _lower_bones[size_t(bone)]
                          ? slerp(now, rotation, legs_weight)
                          : slerp(now, glm::mix(_reach.from[size_t(bone)].rotation, rotation, float(in)), out);
            },
            [&](int bone, const Vec3& position) {
                Vec3& now = poses[size_t(bone)].position;
                const Vec3 wanted = position - Vec3(0, bone == _bones.pelvis ? lift : 0, 0);
                now = lerp(now, wanted, _lower_bones[size_t(bone)] ? legs_weight : weight);
            });
    });
    // A catch that follows the ball may turn into a low one at once: he gets down all the same.
    _reach.stoop = move_toward(_reach.stoop, stoops_running ? _reach.weight * (1 - _reach.legs) * weight : 0, 8 * dt);
    if (_reach.stoop > 0) {
        _move_pelvis({0, -0.4 * _reach.stoop * (1 - 0.65 * smoothstep(0.55, 0.83, fraction)), 0.1 * _reach.stoop});
        _plant(feet);
    }
    _reach_for_target(fraction, weight, dt);

    if (_reach.fade < 1) {
        const double share = smoothstep(0, 1, _reach.fade);
        _skeleton->edit_poses([&](std::vector<BonePose>& poses) {
            for (size_t bone = 0; bone < poses.size(); ++bone) {
                if (_lower_bones[bone] && !_reach.legs_fade) continue;
                poses[bone].position = lerp(_reach.fades_from[bone].position, poses[bone].position, share);
                poses[bone].rotation = slerp(_reach.fades_from[bone].rotation, poses[bone].rotation, share);
            }
        });
    }
    if (airborne) {
        const double tuck = std::sin(PI * clamp(_catch.jump.air_time / _flight_time(), 0.0, 1.0)) * weight;
        const Limb &left = _bones.leg.left, &right = _bones.leg.right;
        for (const auto& [bone, angle] : {std::pair(left.upper, -0.3), {left.lower, 0.58}, {left.end, -0.2},
                                          {right.upper, 0.1}, {right.lower, 0.3}, {right.end, -0.12}}) {
            const Quat turn = glm::angleAxis(float(angle * tuck), Vec3(1, 0, 0));
            _skeleton->set_pose_rotation(bone, _skeleton->pose(bone).rotation * turn);
        }
    }
}

void Player::_reach_for_target(double fraction, double weight, double dt) {
    if (!_reach.target && _reach.led == Vec3(0.0f)) return;
    const int glove = _bones.pocket >= 0 ? _bones.pocket : _bones.arm.left.end;
    const double contact = catch_facts(_catch.kind).contact;
    if (_reach.target && !_reach.locked) {
        _reach.local = _skeleton->to_local(*_reach.target);
        const bool fixed = !_reach.predicted && !_reach.given && !_catch.follows;
        if (fixed && fraction >= contact) _reach.locked = true;
    }
    // A prediction that is still followed keeps the reach up.
    const double followed = _reach.locked ? _reach.lock_fraction : fraction;
    const double settled = _reach.predicted ? std::max(contact, followed) : contact;
    const double reach =
        smoothstep(0, 0.65 * contact, fraction) * (1 - smoothstep(settled + 0.14, settled + 0.46, fraction)) * weight;
    if (reach <= 0) return;

    const bool diving = is_diving();
    // A ball that he follows comes within his reach, and leaves it, from one moment to the next: the glove glides.
    const Vec3 above_ball(0, diving ? 0 : GLOVE_ABOVE, 0);
    const Vec3 way = _reach.target ? _reach.local + above_ball - _at(glove) : Vec3(0.0f);
    _reach.led = _reach.followed ? lerp(_reach.led, way, ease_fraction(1 / 0.07, dt)) : way;
    const Vec3 wanted = _at(glove) + _reach.led;
    const double above = _at(glove).y - wanted.y;
    _reach.down = move_toward(_reach.down, above > NEAR_ABOVE && !diving ? above * reach : 0, GET_DOWN * dt);
    if (_reach.down > 0) _get_down(_reach.down, wanted, dt);
    const float limit = !diving ? 0.7f : _reach.local.y < 0.45f ? 1.1f : 0.75f;
    const Vec3 offset = limit_length(wanted - _at(glove), limit) * float(reach), met = _at(glove) + offset;

    // The elbow leaves the clip's way as its hand does, round the line between shoulder and hand.
    const auto pole = [this](Side side, const Vec3& hand, double share) {
        const Limb& arm = _bones.arm[side];
        const Vec3 shoulder = _at(arm.upper), line = normalized_or(hand - shoulder, {0, 0, 1});
        const Vec3 aside = slide(Vec3(side == Side::L ? 0.35f : -0.35f, -0.35f, -0.05f), line);
        const Vec3 now = slide(_at(arm.lower) - shoulder, line), out = normalized_or(aside, {0, -1, 0});
        return shoulder + slerp(normalized_or(now, out), out, share);
    };
    const auto move_hand = [this](Side side, const Vec3& by, const Vec3& towards) {
        bone_ik::solve(*_skeleton, _bones.arm[side], _at(_bones.arm[side].end) + by, towards);
    };
    // The glove turns with the forearm: once more, and its pocket is there.
    const Vec3 elbow = pole(Side::L, met, reach);
    for (int pass = 0; pass < 3; ++pass) move_hand(Side::L, met - _at(glove), elbow);
    // The throwing hand joins late, to cover the ball.
    const double joined = smoothstep(0.43, 0.59, fraction);
    const Vec3 out = pole(Side::R, _at(_bones.arm.right.end), reach * joined);
    if (joined > 0) move_hand(Side::R, offset * float(joined), out);
}

// Low balls bend the body instead of stretching the arm.
void Player::_get_down(double drop, const Vec3& target, double dt) {
    struct Stoop {
        double least_hip, factor, most;  // m above the lower foot, share of the drop, m
    };
    const bool underhand = _reaches_low();
    Stoop stoop{0.56, 0.46, 0.29};
    if (_reach.followed) stoop = underhand ? Stoop{0.32, 1.25, 0.45} : Stoop{0.4, 0.8, 0.34};
    const double ground = std::min(_at(_bones.leg.left.end).y, _at(_bones.leg.right.end).y);
    const double room = std::max(_at(_bones.pelvis).y - ground - stoop.least_hip, 0.0);
    _reach.sunk = move_toward(_reach.sunk, clamp(drop * stoop.factor, 0.0, std::min(stoop.most, room)), GET_DOWN * dt);
    _sink_hips(_reach.sunk);
    const double rest = std::max(drop - _reach.sunk, 0.0), bend = clamp(rest / 0.62, 0.0, 0.6);
    const double lean = clamp(0.35 * (target.x - _at(_bones.pelvis).x), -0.18, 0.18) * smoothstep(0, 0.3, bend);
    for (const auto& [bone, share] : {std::pair(_bones.spine, 0.55), {_bones.chest, 0.45}}) {
        _bend(bone, {1, 0, 0}, bend * share);
        _bend(bone, {0, 0, -1}, lean * share);
    }
    _bend(_bones.neck, {1, 0, 0}, -0.65 * bend);
}
