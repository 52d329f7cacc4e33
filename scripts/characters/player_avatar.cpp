// What there is of the fielder's body, and how much of it his own eye may see.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/visual/model.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/surface_parts.h"

using namespace engine;

namespace {

constexpr float CUT_WEIGHT = 0.6f;  // of a vertex on bones that his own eye must not see
constexpr double degrees(double angle) { return angle * PI / 180; }

// A state that is entered at one limit and left at a lower one.
bool latch(bool on, double value, double enter, double leave) { return value > (on ? leave : enter); }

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

bool is_cut_bone(std::string_view bone, std::string_view mesh) {
    static constexpr std::string_view NAMES[] = {
        "Head",   "UpperArm.L", "UpperArm.R",    "Forearm.L",   "Forearm.R",
        "Hand.L", "Hand.R",     "Glove_Fingers", "Glove_Thumb", "ReceivePocket"};
    return std::ranges::find(NAMES, bone) != std::end(NAMES) || bone.starts_with("Finger") ||
           (bone == "Neck" && mesh == "Body");
}

}  // namespace

void Player::_load_avatar() {
    auto model = models::instance("assets/player/fielder.glb");
    if (!model) return;
    avatar = &add(std::move(model));
    avatar->name = "Avatar";
    avatar->set_rotation({0, PI, 0});
    player_materials::apply(*avatar);
    for (MeshInstance* mesh : avatar->all<MeshInstance>()) {
        mesh->layers = layers::world;
        if (mesh->name == "FungoBat" || mesh->name == "Hand_Left") {
            mesh->visible = false;
        } else if (is_lower_mesh(mesh->name)) {
            lower_meshes.push_back(mesh);
        } else {
            upper_meshes.push_back(mesh);
            mesh->shadows = ShadowMode::only;
        }
    }
    for (MeshInstance* mesh : upper_meshes) {
        if (is_torso_mesh(mesh->name)) _cut_torso(*mesh);
    }

    avatar_skeleton = avatar->find_first<Skeleton>();
    avatar_animation = avatar->find_first<AnimationPlayer>();
    if (!avatar_skeleton) return;
    bones = PlayerBones(*avatar_skeleton);
    for (MeshInstance* mesh : upper_meshes) {
        if (mesh->name.starts_with("Glove_Left")) glove_fit::native(*mesh, *avatar_skeleton);
    }
    _hand_frames = hand_frames(*avatar_skeleton);
    _lower_bones.resize(size_t(avatar_skeleton->bone_count()));
    const Limb &left = bones.leg.left, &right = bones.leg.right;
    for (const int bone : {bones.pelvis, left.upper, left.lower, left.end, right.upper, right.lower, right.end}) {
        if (bone >= 0) _lower_bones[size_t(bone)] = true;
    }
    if (avatar_animation) _find_clips();

    if (bones.head < 0) log_error("Animated head joint is required for the first-person camera");
    const std::string head = bones.head < 0 ? "" : avatar_skeleton->bone_name(bones.head);
    head_attachment = &avatar_skeleton->make<BoneAttachment>("EyeAnchor", head);
}

void Player::_find_clips() {
    AnimationPlayer& player = *avatar_animation;
    const auto motion = [&](std::string_view name) {
        const auto clip = player.clip(name);
        return clip && clip->length > 0 ? BodyMotion(MotionFrames::of(clip), *avatar_skeleton) : BodyMotion();
    };
    for (const CatchFacts& kind : all_catches()) {
        if (BodyMotion found = motion(kind.clip)) _catches.emplace(kind.kind, std::move(found));
    }
    _standing_throw = motion("Throw");
    _running_throw = motion("ThrowRun");

    locomotion.setup(*avatar_skeleton, player);
    for (const std::string& name : player.clip_names()) {
        if (_idle_clip.empty() && name.find("Ready") != name.npos) _idle_clip = name;
    }
    if (locomotion.has_clips() || _idle_clip.empty()) _idle_clip = player.full_name("Idle");
    _walk_clip = player.full_name("Walk");
    _run_clip = player.full_name("Run");
    _stance_clip = player.full_name("FieldStance");
    if (!_idle_clip.empty()) {
        player.play(_idle_clip);
        player.seek(0);
    }
    player.set_active(!locomotion.has_clips());
}

void Player::_cut_torso(MeshInstance& source) {
    if (!source.mesh || !source.skin) return;
    std::vector<bool> cut;
    for (const Skin::Bind& bind : source.skin->binds) cut.push_back(is_cut_bone(bind.bone, source.name));
    auto mesh = std::make_shared<Mesh>();
    for (size_t i = 0; i < source.mesh->surfaces.size(); ++i) {
        const Surface& surface = source.mesh->surfaces[i];
        if (surface.weights_per_vertex == 0 || surface.strip) continue;
        Surface left = surface;
        left.indices = surface_parts::triangles(surface, surface_parts::hung_on(surface, cut, CUT_WEIGHT), 0, 0);
        left.lods.clear();
        if (left.indices.empty()) continue;
        left.material = source.active_material(int(i));
        mesh->surfaces.push_back(std::move(left));
    }
    if (mesh->surfaces.empty()) return;
    mesh->name = source.name + "_FP";
    MeshInstance& copy = source.parent()->make<MeshInstance>(mesh->name, mesh);
    copy.skin = source.skin;
    copy.set_transform(source.transform());
    copy.set_skeleton(source.skeleton());
    copy.shadows = ShadowMode::off;
    if (source.marks.get<bool>("kov_obsolete")) {
        copy.marks.set("kov_obsolete", true);
        copy.visible = false;
    }
    fp_torso.push_back(&copy);
}

bool Player::_torso_allowed(const MeshInstance& copy) const {
    return !copy.marks.get<bool>("kov_obsolete") || avatar->marks.get<std::string>("character_id") == "photo_174_90";
}

void Player::_show_lower(bool shown) {
    for (MeshInstance* mesh : lower_meshes) mesh->shadows = shown ? ShadowMode::on : ShadowMode::only;
}

void Player::_show_torso(bool shown) {
    for (MeshInstance* copy : fp_torso) copy->visible = shown && _torso_allowed(*copy);
}

void Player::set_inspection(bool enabled) {
    set_pitch_view_culling(false);
    inspecting = enabled;
    for (MeshInstance* mesh : upper_meshes) mesh->shadows = enabled ? ShadowMode::on : ShadowMode::only;
    if (enabled) {
        _show_lower(true);
        _lower_hidden = false;
    }
    _show_torso(!enabled);
    lighten_avatar();
    _show_arms();
}

int Player::lighten_avatar() {
    constexpr double FOR_SHADOWS = 0.12;
    int changed = 0;
    for (MeshInstance* mesh : upper_meshes) changed += mesh_lod::lighten(*mesh, inspecting ? 1 : FOR_SHADOWS);
    for (MeshInstance* mesh : fp_arms->all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove_Left")) changed += mesh_lod::lighten(*mesh, mesh_glove_ratio);
    }
    return changed;
}

void Player::_update_visibility() {
    _body_turned = latch(_body_turned, std::abs(wrap_angle(body_offset)), degrees(65), degrees(50));
    const bool low_in_dive = is_diving() && action_time > 0.25 && action_time < action_duration - 0.45;
    const bool hidden = !inspecting && (_body_turned || low_in_dive);
    if (hidden != _lower_hidden) _show_lower(!hidden);
    _lower_hidden = hidden;
    // Looking down he sees his own shirt, unless he bends over: then the eye would be in it. Looking ahead he sees none
    // of it, however a run turns and leans his trunk.
    _bent_over = latch(_bent_over, _at(bones.neck).z - _at(bones.pelvis).z, 0.26, 0.22);
    _low_view = latch(_low_view, -pitch, 0.58, 0.46);
    _looks_down = latch(_looks_down, -pitch, 0.28, 0.2);
    const bool wall_jumping = wall_jump && action_active;
    _show_torso(!hidden && !inspecting && !_body_turned && _looks_down && !(_low_view && _bent_over) && !wall_jumping);
}

void Player::set_pitch_view_culling(bool enabled, double look_pitch, double look_yaw) {
    if (!enabled && !_pitch_view_culling) return;
    _pitch_view_culling = enabled && !inspecting;
    const bool was = _pitch_view_body_hidden, down = latch(was, -look_pitch, 0.95, 0.8);
    const bool aside = latch(was, std::abs(wrap_angle(look_yaw)), degrees(65), degrees(50));
    _pitch_view_body_hidden = _pitch_view_culling && (down || aside);
    _show_arm_sleeves(!_pitch_view_body_hidden);
    _lower_hidden = _pitch_view_body_hidden;
    _show_lower(!_lower_hidden);
    _show_torso(!inspecting && !_pitch_view_body_hidden);
}
