// What there is of the fielder's body, and how much of it his own eye may see.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/visual/model.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/own_view.h"
#include "scripts/players/player_materials.h"

using namespace engine;

namespace {

constexpr double degrees(double angle) { return angle * PI / 180; }

// A state that is entered at one limit and left at a lower one.
bool latch(bool on, double value, double enter, double leave) { return value > (on ? leave : enter); }

// Five names must match whole, the rest by their beginnings. A mesh that matches neither counts as
// upper and is kept from his eye, so a new trouser or shoe mesh needs its name here.
bool is_lower_mesh(std::string_view name) {
    static constexpr std::string_view NAMES[] = {"Uniform_Pants", "Uniform_ShirtLower", "Waistband", "Belt",
                                                 "Belt_Buckle"};
    static constexpr std::string_view BEGINNINGS[] = {"Cleat_", "Sole_", "Lace_"};
    return std::ranges::find(NAMES, name) != std::end(NAMES) ||
           std::ranges::any_of(BEGINNINGS, [&](std::string_view part) { return name.starts_with(part); });
}

bool is_torso_mesh(std::string_view name) {
    return name == "Body" || name == "Uniform_Shirt" || name == "Jersey_Decal" || name == "Collar";
}

}  // namespace

// The meshes are sorted first and the torso copied afterwards, so no copy lands in the upper or
// lower list. Without a model _avatar stays unset; without a skeleton the bones, clips and head
// anchor do.
void Player::_load_avatar() {
    auto model = models::instance("assets/player/fielder.glb");
    if (!model) return;
    _avatar = &add(std::move(model));
    _avatar->name = "Avatar";
    _avatar->set_rotation({0, PI, 0});
    player_materials::apply(*_avatar);
    for (MeshInstance* mesh : _avatar->all<MeshInstance>()) {
        mesh->layers = layers::world;
        if (is_lower_mesh(mesh->name)) {
            _meshes.lower.push_back(mesh);
        } else {
            _meshes.upper.push_back(mesh);
            // His eye sits inside these, so they only cast a shadow, and his shadow on the ground
            // stays whole.
            mesh->shadows = ShadowMode::only;
        }
    }
    for (MeshInstance* mesh : _meshes.upper) {
        if (is_torso_mesh(mesh->name)) _cut_torso(*mesh);
    }

    _skeleton = _avatar->find_first<Skeleton>();
    _animation = _avatar->find_first<AnimationPlayer>();
    if (!_skeleton) return;
    _bones = PlayerBones(*_skeleton);
    for (MeshInstance* mesh : _meshes.upper) {
        if (mesh->name.starts_with("Glove_Left")) glove_fit::native(*mesh, *_skeleton);
    }
    _hand_frames = hand_frames(*_skeleton);
    // One flag for each bone of the skeleton. _pose_catch reads them to give the legs and pelvis a
    // weight of their own, so the gait can keep them while the arms catch. A bone that was not
    // found has a negative index and must be skipped.
    _lower_bones.resize(size_t(_skeleton->bone_count()));
    const Limb &left = _bones.leg.left, &right = _bones.leg.right;
    for (const int bone : {_bones.pelvis, left.upper, left.lower, left.end, right.upper, right.lower, right.end}) {
        if (bone >= 0) _lower_bones[size_t(bone)] = true;
    }
    if (_animation) _find_clips();

    if (_bones.head < 0) log_error("Animated head joint is required for the first-person camera");
    const std::string head = _bones.head < 0 ? "" : _skeleton->bone_name(_bones.head);
    _head = &_skeleton->make<BoneAttachment>("EyeAnchor", head);
}

void Player::_find_clips() {
    AnimationPlayer& player = *_animation;
    // A clip that is absent or has no length gives an empty motion. The loop below then leaves
    // that catch out of the map, and _start_catch and start_dive refuse it.
    const auto motion = [&](std::string_view name) {
        const auto clip = player.clip(name);
        return clip && clip->length > 0 ? BodyMotion(MotionFrames::of(clip), *_skeleton) : BodyMotion();
    };
    for (const CatchFacts& kind : all_catches()) {
        if (BodyMotion found = motion(kind.clip)) _catch_motions.emplace(kind.kind, std::move(found));
    }
    _standing_throw = motion("Throw");
    _running_throw = motion("ThrowRun");

    _gait.setup(*_skeleton, player);
    player.play("Idle");
    player.seek(0);
    player.set_active(false);  // the gait poses him
}

// The source goes on casting the shadow while the copy is what his own eye sees. The copy casts
// none, or the shirt would shade twice.
void Player::_cut_torso(MeshInstance& source) {
    MeshInstance* copy = own_view::add_copy(source, "_FP");
    if (!copy) return;
    copy->shadows = ShadowMode::off;
    // The mark has to go along, since _torso_allowed asks the copy and not its source.
    if (source.marks.get<bool>("kov_obsolete")) {
        copy->marks.set("kov_obsolete", true);
        copy->visible = false;
    }
    _meshes.torso.push_back(copy);
}

// A marked copy shows only on the one character named here. It is asked at each _show_torso, so a
// later change of the avatar's mark counts from the next call.
bool Player::_torso_allowed(const MeshInstance& copy) const {
    return !copy.marks.get<bool>("kov_obsolete") || _avatar->marks.get<std::string>("character_id") == "photo_174_90";
}

// Hidden means shadow only, not invisible: his legs still darken the ground when he cannot see
// them.
void Player::_show_lower(bool shown) {
    for (MeshInstance* mesh : _meshes.lower) mesh->shadows = shown ? ShadowMode::on : ShadowMode::only;
}

void Player::_show_torso(bool shown) {
    for (MeshInstance* copy : _meshes.torso) copy->visible = shown && _torso_allowed(*copy);
}

// Culling is undone first because it sets the legs, sleeves and torso itself, and what follows
// must have the last word. _lighten and _show_arms read _inspecting, so they come after it is set.
void Player::set_inspection(bool enabled) {
    set_pitch_view_culling(false);
    _inspecting = enabled;
    for (MeshInstance* mesh : _meshes.upper) mesh->shadows = enabled ? ShadowMode::on : ShadowMode::only;
    if (enabled) {
        _show_lower(true);
        _lower_hidden = false;
    }
    _show_torso(!enabled);
    _lighten();
    _show_arms();
}

int Player::lighten_avatar(double glove) {
    _glove_detail = glove;
    return _lighten();
}

// Upper meshes that only cast shadows get by with a small share of detail; under inspection they
// get it all. The glove before his eye keeps the share last given to lighten_avatar, also when
// set_inspection calls this.
int Player::_lighten() {
    constexpr double FOR_SHADOWS = 0.12;
    int changed = 0;
    for (MeshInstance* mesh : _meshes.upper) changed += mesh_lod::lighten(*mesh, _inspecting ? 1 : FOR_SHADOWS);
    for (MeshInstance* mesh : _arms->all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove_Left")) changed += mesh_lod::lighten(*mesh, _glove_detail);
    }
    return changed;
}

void Player::_update_visibility() {
    // Two limits keep the legs from flickering: the body counts as turned beyond 65 degrees and
    // stays so until it is back to 50. At 60 the answer is whatever it was before.
    _body_turned = latch(_body_turned, std::abs(wrap_angle(_body_offset)), degrees(65), degrees(50));
    // Who bends for a ball has knees and shirt between his face and his glove.
    _bent_for_ball = (_catch || _held.ball) && latch(_bent_for_ball, -_raw_eye.y, -1.42, -1.5);
    const bool for_ball = _bent_for_ball || _reaches_low() || is_diving();
    const bool hidden = !_inspecting && (_body_turned || for_ball);
    // The meshes are touched only on a change, so whoever else shows or hides the legs must keep
    // _lower_hidden in step.
    if (hidden != _lower_hidden) _show_lower(!hidden);
    _lower_hidden = hidden;
    // Looking down he sees his own shirt, unless he bends over: then the eye would be in it. Looking ahead he sees none
    // of it, however a run turns and leans his trunk.
    _bent_over = latch(_bent_over, _at(_bones.neck).z - _at(_bones.pelvis).z, 0.26, 0.22);
    // Pitch is negative downwards. The low view begins at 0.58 rad, about 33 degrees down, and
    // ends at 0.46, about 26.
    _low_view = latch(_low_view, -_pitch, 0.58, 0.46);
    _looks_down = latch(_looks_down, -_pitch, 0.28, 0.2);
    const bool in_view = _looks_down && !(_low_view && _bent_over) && !_catch.jump.over_wall;
    _show_torso(!hidden && !_inspecting && !_body_turned && in_view);
}

void Player::set_pitch_view_culling(bool enabled, double look_pitch, double look_yaw) {
    // Switching off what is already off must do nothing, or it would show legs that
    // _update_visibility has hidden.
    if (!enabled && !_pitch_view_culling) return;
    _pitch_view_culling = enabled && !_inspecting;
    // Both latches start from the one shared state. Once a steep look has hidden the body, a look
    // 55 degrees aside is enough to keep it hidden, though it would not have hidden it.
    const bool was = _pitch_view_body_hidden, down = latch(was, -look_pitch, 0.95, 0.8);
    const bool aside = latch(was, std::abs(wrap_angle(look_yaw)), degrees(65), degrees(50));
    _pitch_view_body_hidden = _pitch_view_culling && (down || aside);
    _show_arm_sleeves(!_pitch_view_body_hidden);
    _lower_hidden = _pitch_view_body_hidden;
    _show_lower(!_lower_hidden);
    _show_torso(!_inspecting && !_pitch_view_body_hidden);
}
