#include "scripts/practice/computer_pitcher.h"

#include "scripts/ball/pitch_physics.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

static constexpr double WINDS_UP = 0.4;  // s of the delivery: then he holds his breath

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
    _deliver(clock);
    _breath += dt;
    if (clock < WINDS_UP) _rig->breathe(_breath, 1 - smoothstep(0, WINDS_UP, clock));
    _taken_over.apply(*skeleton, dt);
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
