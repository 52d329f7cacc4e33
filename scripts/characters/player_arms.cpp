// What the fielder has the arms before his eye do. They come after the body: their shoulders are its own.
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

void Player::_make_arms() { fp_arms = &camera->make<FpArms>("FPArms"); }

void Player::_show_arms() { fp_arms->visible = !inspecting && !loading; }

void Player::_show_arm_sleeves(bool shown) {
    for (const char* name : {"FP_Sleeves", "FP_Trim"}) {
        if (auto* mesh = fp_arms->find_first<MeshInstance>(name)) mesh->visible = shown;
    }
}

void Player::set_equipment_role(std::string_view role) {
    for (Node* model : {avatar, fp_arms->model}) zentrofal_equipment::set_glove(model, role);
}

void Player::reset_first_person_pose() {
    if (!fp_arms) return;
    const bool stepped = std::exchange(externally_stepped_physics, true);
    stable_eye.reset();
    body_offset = 0;
    fp_arms->begin_anew();
    frame_step(0);
    _update_camera(0);
    fp_arms->shoulder_offset = {};
    fp_arms->fit_ready();
    _refit_frames = 0;
    externally_stepped_physics = stepped;
}

Vec3 Player::glove_pocket_world() const {
    if (inspecting) return avatar_skeleton->world_pose(bones.pocket).origin;
    return fp_arms->skeleton->world_pose(fp_arms->bones.pocket).origin;
}

Vec3 Player::throw_hand_world() const {
    if (special_throw == "glove_toss") return glove_pocket_world();
    if (!inspecting && fp_arms->visible) return fp_arms->right_hand_world();
    return avatar_skeleton->world_pose(bones.arm.right.end) * Vec3(0, 0.06f, 0);
}

void Player::_pose_arms(double dt) {
    if (_refit_frames > 0) {
        --_refit_frames;
        if (_refit_frames == 70 || _refit_frames == 0) fp_arms->fit_ready();
    }
    if (inspecting) return;
    fp_arms->pose_delta = dt;
    const bool bare_hand = holding_barehand && holding_ball;
    if (throw_active && special_throw == "glove_toss") {
        fp_arms->update_glove_toss(throw_time, throw_release);
    } else if (throw_active) {
        fp_arms->update_throw(_throw_sample_time(), throw_length, throw_release);
    } else if (barehand_held || bare_hand) {
        fp_arms->update_barehand(fp_receive.value_or(manual_receive_reference()), bare_hand);
    } else if (holding_ball) {
        fp_arms->pose_hold(hold_time);
    } else {
        _pose_catching_arms();
    }

    // In a dive, too, his arms reach for the ball before his eye: the body's own are beside or above it.
    fp_arms->follow_body(home_tag.weight);
}

void Player::_pose_catching_arms() {
    const CatchKind kind = low_backhand() ? CatchKind::low : catch_facts(action_kind).arms;
    const double duration = jump_started && jump_landed_time >= 0 ? jump_landed_time + LANDING : action_duration;
    // The arms meet the ball at a moment of their own: it falls on the body's. Over the fence they keep the jump's
    // time.
    const double contact = catch_facts(kind).arms_contact;
    const double pace = action_active && !wall_jump ? contact / std::max(_hold_point(), 0.05) : 1;
    std::optional<Vec3> target = fp_receive;
    if (!target) target = adaptive_catch && kind == CatchKind::low ? manual_receive_reference() : catch_target_world;
    fp_arms->update_pose(kind, action_time * pace, duration * pace, target);
}
