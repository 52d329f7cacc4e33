#include "scripts/practice/computer_pitcher.h"

#include "scripts/ball/pitch_physics.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

static constexpr double WINDS_UP = 0.4, FOLLOWED = 2.2;  // s of the delivery: he holds his breath; he stands again

void ComputerPitcher::on_enter_tree() {
    if (!_take_model(0)) return;
    shirt_number::wear(model, shirt_number::of(false, 1));
    animation->set_active(false);
    zentrofal_equipment::set_glove(model, "P");
    _rig = std::make_unique<PitchPose>(*skeleton, hand_frames(*skeleton));
    pose(0);
}

const PitchRelease& ComputerPitcher::prepare(const Order& order) {
    _deliver(PitchPose::RELEASE);
    _plan = {};
    _plan.kind = _rig->pitch_kind = order.kind;
    _plan.target = order.target + order.nerves.extra_error;
    _plan.origin = DVec3(ball_point());
    const double pace = pitch_physics::speed(order.kind, false, 100) * order.pace * order.nerves.speed_multiplier;
    _plan.velocity = pitch_physics::aim_velocity(_plan.origin, DVec3(_plan.target, 0), pace, order.kind);
    return _plan;
}

void ComputerPitcher::pose(double clock, double dt) {
    if (!_rig) return;
    _deliver(makes_way ? std::min(clock, FOLLOWED) : clock);
    if (makes_way && clock > FOLLOWED) _duck(clock - FOLLOWED);
    _breath += dt;
    if (clock < WINDS_UP) _rig->breathe(_breath, 1 - smoothstep(0, WINDS_UP, clock));
    _taken_over.apply(*skeleton, dt);
}

// Two steps towards third base, the right foot first, and down.
void ComputerPitcher::_duck(double t) {
    constexpr float ASIDE = 1, DEEP = 0.36f, LIFT = 0.12f;  // m
    const auto share = [t](double from, double to) { return float(smoothstep(from, to, t)); };
    const float gone = share(0, 0.7), low = share(0.15, 0.7);
    const Sided<Vec3> feet{skeleton->global_pose(bones.leg.left.end).origin,
                           skeleton->global_pose(bones.leg.right.end).origin};
    const Vec3 hips = skeleton->pose(bones.pelvis).position - Vec3(ASIDE * gone, DEEP * low, 0);
    skeleton->set_pose_position(bones.pelvis, hips);
    for (const Side side : BOTH_SIDES) {
        const float step = side == Side::R ? share(0, 0.4) : share(0.35, 0.75);
        const Vec3 foot = feet[side] + Vec3(-ASIDE * step, LIFT * std::sin(float(PI) * step), 0);
        _rig->leg(side, foot, hips + Vec3(side == Side::L ? 0.25f : -0.25f, -0.2f, 0.8f));
    }
    _rig->orient(bones.spine, {0.45 * low, 0, 0});
    _rig->orient(bones.chest, {0.45 * low, 0, 0});
}

void ComputerPitcher::begin_anew() {
    _breath = 0;
    _taken_over.clear();
    pose(0);
}

void ComputerPitcher::settle() {
    if (_rig) _taken_over.begin(*skeleton, 0.7);
}

void ComputerPitcher::take_over(const ComputerBody& before) {
    if (!_rig || !before.skeleton) return;
    skeleton->set_poses(before.skeleton->poses());
    _taken_over.begin(*skeleton, 0.45);
}

void ComputerPitcher::_deliver(double clock) {
    _rig->delivery_style = delivery_style;
    _rig->pitch_kind = _plan.kind;
    _rig->delivery(std::min(clock, PitchPose::DURATION));
}

Vec3 ComputerPitcher::ball_point() const { return _rig ? _rig->ball_point() : world_position(); }
