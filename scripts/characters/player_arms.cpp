// What the fielder has the arms before his eye do. They come after the body: their shoulders are its own.
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

void Player::_make_arms() { _arms = &_camera->make<FpArms>("FPArms"); }

void Player::_show_arms() { _arms->visible = !_inspecting && !_loading; }

void Player::_show_arm_sleeves(bool shown) {
    for (const char* name : {"FP_Sleeves", "FP_Trim"}) {
        if (auto* mesh = _arms->find_first<MeshInstance>(name)) mesh->visible = shown;
    }
}

void Player::set_equipment_role(std::string_view role) {
    for (Node* model : {_avatar, _arms->model}) zentrofal_equipment::set_glove(model, role);
}

void Player::reset_first_person_pose() {
    if (!_arms) return;
    const bool stepped = std::exchange(_stepped_from_outside, true);
    _eye.steady.reset();
    _body_offset = 0;
    _arms->begin_anew();
    frame_step(0);
    update_camera(0);
    _arms->shoulder_offset = {};
    _arms->fit_ready();
    _refit_frames = 0;
    _stepped_from_outside = stepped;
}

Vec3 Player::glove_pocket_world() const {
    if (_inspecting) return _skeleton->world_pose(_bones.pocket).origin;
    return _arms->skeleton->world_pose(_arms->bones.pocket).origin;
}

Vec3 Player::throw_hand_world() const {
    if (_throw.tosses()) return glove_pocket_world();
    if (!_inspecting && _arms->visible) return _arms->right_hand_world();
    return _skeleton->world_pose(_bones.arm.right.end) * Vec3(0, 0.06f, 0);
}

void Player::_pose_arms(double dt) {
    if (_refit_frames > 0) {
        --_refit_frames;
        if (_refit_frames == 70 || _refit_frames == 0) _arms->fit_ready();
    }
    if (_inspecting) return;
    _arms->pose_delta = dt;
    if (_throw.tosses()) {
        _arms->update_glove_toss(_throw.time, _throw.release);
    } else if (_throw) {
        _arms->update_throw(_throw.sample_time(), _throw.length, _throw.release);
    } else if (bare_handed()) {
        _arms->update_barehand(_glove_to.value_or(manual_receive_reference()), _held.bare);
    } else if (_held.ball) {
        _arms->pose_hold(_held.time);
    } else {
        _pose_catching_arms();
    }

    // In a dive, too, his arms reach for the ball before his eye: the body's own are beside or above it.
    _arms->follow_body(_tag.weight);
}

void Player::_pose_catching_arms() {
    const CatchKind kind = _low_backhand() ? CatchKind::low : catch_facts(_catch.kind).arms;
    const double duration = _catch.jump.landed >= 0 ? _catch.jump.landed + LANDING : _catch.duration;
    // The arms meet the ball at a moment of their own: it falls on the body's. Over the fence they keep the jump's
    // time.
    const double contact = catch_facts(kind).arms_contact;
    const double pace = _catch && !_catch.jump.over_wall ? contact / std::max(_hold_point(), 0.05) : 1;
    _arms->update_pose(kind, _catch.time * pace, duration * pace, _glove_before_eye());
}

// Up to a ball in the air it goes as that comes nearer: out of reach below its way, so that he sees it until it is in.
std::optional<Vec3> Player::_glove_before_eye() const {
    if (_catch.follows && !_reaches_low() && _coming && !_camera->is_behind(*_coming)) return _coming;
    if (_glove_to) return _glove_to;
    return _catch.follows && _reaches_low() ? manual_receive_reference() : _reach.target;
}
