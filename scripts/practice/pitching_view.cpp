// What the pitcher sees of himself, and what others see of him: body, eye, the arms before it, and the catcher whom he
// looks at.
#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/characters/practice_catcher.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/practice/pitching.h"

using namespace engine;

namespace {

constexpr float MITT = 0.43f;              // z at which the catcher receives
constexpr Vec3 HEAD_TO_EYE{0, 0.07f, -0.12f};
constexpr double EYE_PACE = 18, SWAY_PACE = 26;  // 1/s
constexpr double CATCHER_THROWS = Pitching::RETURN_START - 0.78;  // s of the clock at which his throw begins

}  // namespace

// --- the body, taken and given back

template <class Move> void Pitching::_move_walker(Move move) {
    Skeleton& skeleton = *_walker->avatar_skeleton();
    const Transform hips = skeleton.world_pose(_walker->bones().pelvis);
    move();
    _walker->face_ahead();
    skeleton.set_global_pose(_walker->bones().pelvis, skeleton.world_transform().inverse() * hips);
}

void Pitching::_take_body(bool keep_view) {
    Player& walker = *_walker;
    const Vec3 rubber(0, ball_physics::ground_height(0, RUBBER.z), RUBBER.z);
    if (!_rig) {
        _rig = std::make_unique<PitchPose>(*walker.avatar_skeleton(), walker.fp_arms()->hand_frames);
        _fp_rig = std::make_unique<PitchPose>(*walker.fp_arms()->skeleton, walker.fp_arms()->hand_frames);
    }
    walker.visible = true;
    walker.set_paused(false);
    walker.lose_ball();
    walker.end_throw();
    walker.set_frame_steps(false);
    walker.set_physics_steps(false);
    walker.set_inspection(false);
    walker.camera()->make_current();
    walker.camera()->lens_shift = Vec2(0.0f);
    _still_head.reset();
    _head_sway = Vec3(0.0f);
    _fade.clear();
    if (!keep_view) {
        walker.fp_arms()->begin_anew();
        walker.clear_input();
        walker.set_view(rubber, {0, 1, 0});
        _move_walker([] {});
        look_yaw = 0;
        look_pitch = -0.05;
        return;
    }
    const Transform eye = walker.camera()->world_transform();
    const Vec3 seen = euler_from_basis(orthonormalized(eye.basis));
    _move_walker([&] { walker.set_world_transform({turn_y(PI), rubber}); });
    look_yaw = wrap_angle(seen.y - walker.yaw());
    look_pitch = seen.x;
    walker.camera()->set_world_transform(eye);
    _eye = walker.camera()->position();
    _fade.begin(*walker.avatar_skeleton(), 0.4);
}

void Pitching::stop() {
    if (!active) return;
    active = false;
    _walker->set_pitch_view_culling(false);
    const Vec3 hips = _walker->avatar_skeleton()->world_pose(_walker->bones().pelvis).origin;
    const Transform eye = _walker->camera()->world_transform();
    const Vec3 seen = euler_from_basis(orthonormalized(eye.basis));
    const Vec3 feet(hips.x, _walker->world_position().y, hips.z);
    _move_walker([&] { _walker->set_world_transform({turn_y(seen.y), feet}); });
    _walker->set_pitch(clamp(double(seen.x), Player::MIN_PITCH, Player::MAX_PITCH));
    _walker->camera()->set_world_transform(eye);
    if (_feel && std::abs(seen.z) > 0.001) _feel->settling_roll = true;
    _walker->ease_from_pose(0.4);
}

// --- every step

void Pitching::_pose(double dt) {
    const double t = std::min(clock, PitchPose::DURATION);
    _rig->delivery_style = _aims() ? delivery_style : delivery.style;
    _rig->pitch_kind = _aims() ? kind : delivery.kind;
    _rig->custom_form = custom_form;
    _rig->delivery(t, delivery.returned);
    if (_aims() && _walker->inspecting()) _rig->breathe(_sway_clock);
    _fade.apply(*_rig->skeleton, dt);
    _place_eye(dt);
    if (!_walker->inspecting()) _pose_arms(dt);
    _walker->set_pitch_view_culling(!_walker->inspecting(), look_pitch, look_yaw);
    _pose_catcher(dt);
}

// The view rocks with his head from the leg's lift until he has landed.
void Pitching::_place_eye(double dt) {
    Player& walker = *_walker;
    const Transform head = walker.avatar_skeleton()->world_pose(walker.bones().head);
    const Vec3 eye = walker.to_local(head.origin) + HEAD_TO_EYE;
    _eye = fielders_eye && (dt > 0 || _fade.running()) ? lerp(_eye, eye, ease_fraction(EYE_PACE, dt)) : eye;
    walker.camera()->set_position(_eye);

    const Basis facing = orthonormalized(walker.world_transform().basis), now = orthonormalized(head.basis);
    Vec3 wanted(0.0f);
    if (_aims() || clock <= 0.02 || !_still_head) {
        _still_head = now;
    } else if (!walker.inspecting()) {
        const Basis turned = glm::transpose(facing) * now * glm::transpose(*_still_head) * facing;
        const Vec3 angles = euler_from_basis(turned);
        const double weight = smoothstep(0.35, 0.9, clock) * (1 - smoothstep(2.3, 3.0, clock)) * walker.camera_bob();
        wanted = Vec3(clamp(0.55 * angles.x, -0.26, 0.26), clamp(0.22 * angles.y, -0.2, 0.2),
                      clamp(0.45 * angles.z, -0.2, 0.2)) * float(weight);
    }
    _head_sway = lerp(_head_sway, wanted, ease_fraction(SWAY_PACE, dt));
    walker.camera()->set_rotation(Vec3(look_pitch, look_yaw, 0) + _head_sway);
}

// Ball and glove at the chest before and after; his own arms in between, and when he takes the ball back.
void Pitching::_pose_arms(double dt) {
    const double t = clock;
    double shown = 1 - smoothstep(0.68, 1.08, t) + smoothstep(2.45, 2.9, t);
    double grip = 1 - smoothstep(0, 0.075, t - (released() ? delivery.launch_clock : _launch_time()));
    if (delivery.returned) {
        shown *= 1 - smoothstep(3.75, 4.3, t) * (1 - smoothstep(5.55, 5.9, t));
        grip += smoothstep(5.24, 5.33, t);
    } else {
        grip += smoothstep(3.8, 4.3, t);  // another ball
    }
    FpArms& arms = *_walker->fp_arms();
    arms.pose_delta = dt;
    arms.pose_pitch_ready();
    arms.follow_body(1 - shown);
    _fp_rig->pitch_kind = _rig->pitch_kind;
    _fp_rig->grip(grip);
}

void Pitching::_pose_catcher(double dt) {
    if (!poses_catcher) return;
    const bool coming = released() && !delivery.returned;
    const DVec2 course = released() ? _crossing : effective_aim();
    _catcher->pose({course.x, course.y, MITT}, return_time(), dt, coming);
}

double Pitching::return_time() const { return delivery.returned ? std::max(0.0, clock - CATCHER_THROWS) : 0; }

Pitching::Vec3 Pitching::_hand() const { return (_walker->inspecting() ? _rig : _fp_rig)->ball_point(); }
Pitching::Vec3 Pitching::_pocket() const { return (_walker->inspecting() ? _rig : _fp_rig)->pocket_world(); }

void Pitching::look(const Vec2& delta) {
    if (frozen) return;
    const double yaw = look_yaw - 0.0026 * delta.x, pitch = look_pitch - 0.0026 * delta.y;
    look_yaw = fielders_eye ? wrap_angle(yaw) : clamp(yaw, -1.4, 1.4);
    look_pitch = fielders_eye ? clamp(pitch, Player::MIN_PITCH, Player::MAX_PITCH) : clamp(pitch, -1.04, 0.9);
    if (active) _walker->camera()->set_rotation(Vec3(look_pitch, look_yaw, 0) + _head_sway);
}
