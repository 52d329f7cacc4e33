// What there is of the runner's body, and which eyes see what of it.
#include <algorithm>

#include "engine/visual/model.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/bare_left_hand.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/own_view.h"
#include "scripts/players/player_materials.h"

using namespace engine;

namespace {

// Only the shadow copies are thinned; the copies before his own eye keep their triangles.
constexpr double FOR_SHADOWS = 0.12;  // of the triangles

template <size_t count> bool is_one_of(std::string_view name, const std::string_view (&names)[count]) {
    return std::ranges::find(names, name) != std::end(names);
}

}  // namespace

// Without a model or skeleton this ends early: camera and sounds exist, but skeleton stays null
// and _awake holds back each step. Otherwise order matters: bones, locomotion and markers are set
// up before the first pose.
void FpRunner::_build() {
    camera = &make<Camera>("Eye");
    camera->fov = 80;
    camera->near_plane = 0.03f;
    camera->far_plane = 450;
    camera->sees = layers::world | layers::first_person;
    _steps = &make<SoundPlayer>("Steps");
    _steps->sound = sfx::bounce(true);
    _steps->set_volume_db(-17);
    _bag_sound = &make<SoundPlayer>("Bag");
    _bag_sound->sound = sfx::bounce(false);
    _bag_sound->set_pitch(0.66);
    _bag_sound->set_volume_db(-7);

    auto body = models::instance("assets/player/fielder.glb");
    if (!body) return;
    model = &add(std::move(body));
    bare_left_hand::add(*model);
    player_materials::apply(*model);
    animation = model->find_first<AnimationPlayer>();
    skeleton = animation ? model->find_first<Skeleton>() : nullptr;
    if (!skeleton) return;
    animation->stop();
    animation->set_active(false);
    bones = PlayerBones(*skeleton);
    locomotion.setup(*skeleton, *animation);
    _motion = std::make_unique<ActionMotion>(*skeleton);
    home_hands.setup(*skeleton, *animation);
    _soles = base_contact::markers(*model, *skeleton);
    _soles_and_hands = base_contact::markers(*model, *skeleton, true);
    _share_out_meshes();

    _pose_running(0);
    // Measured in the running pose just set, 0.08 m above the head bone: a bone at 1.62 m puts the
    // eye at 1.70. configure_stats later scales this by the model's height.
    _standing_eye = clamp(skeleton->global_pose(bones.head).origin.y + 0.08, 1.5, 1.85);
    _standing_roll = _head_roll();
    eye_height = _standing_eye;
}

// Splits the body by who sees it. His camera sees the layers world and first_person, so the shared
// meshes get world, too, while the upper body stays on third_person, with one copy for its shadow
// and, for some meshes, another for his own eye.
void FpRunner::_share_out_meshes() {
    static constexpr std::string_view SEEN_BY_ALL[] = {"Uniform_Pants", "Cleat_Pair",  "Cleat_Detail",
                                                       "Belt",          "Belt_Buckle", "Uniform_ShirtLower"};
    static constexpr std::string_view BEFORE_HIS_EYE[] = {"Body", "BatHand_Left", "Uniform_Shirt", "Sleeve_Trim",
                                                          "Collar"};
    for (MeshInstance* mesh : model->all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove")) mesh->visible = false;
        // Hidden meshes, the gloves among them, must get no copies.
        if (!mesh->visible) continue;
        mesh->layers = layers::third_person;
        if (is_one_of(mesh->name, SEEN_BY_ALL)) {
            mesh->layers |= layers::world;
            _legs.push_back(mesh);
            continue;
        }
        mesh->shadows = ShadowMode::off;
        _upper.push_back(mesh);
        if (MeshInstance* shadow = own_view::add_copy(*mesh, "_RunnerShadow")) {
            shadow->shadows = ShadowMode::only;
            mesh_lod::lighten(*shadow, FOR_SHADOWS);
        }
        MeshInstance* own = is_one_of(mesh->name, BEFORE_HIS_EYE) ? own_view::add_copy(*mesh, "_RunnerFP") : nullptr;
        if (!own) continue;
        own->layers = layers::first_person;
        own->shadows = ShadowMode::off;
        own->cull_margin = 2;
        _own_copies.push_back(own);
        if (mesh->name != "Uniform_Shirt") continue;
        look_layers::Look look{.materials = look_layers::below(*own, look_layers::Layer::model).materials};
        for (std::shared_ptr<Material>& cloth : look.materials) {
            // Materials are held by shared pointers: without a copy, the new cull mode would reach
            // whatever else uses the same cloth.
            cloth = cloth->copy();
            cloth->cull = Cull::back;  // he would look down into it
        }
        look_layers::put_on(*own, look_layers::Layer::prepared, std::move(look));
    }
}

void FpRunner::set_first_person(bool enabled) {
    _looks_back = false;
    _show_own_body(enabled);
    // Must follow _show_own_body, which for false leaves the legs as mere shadows; here they are
    // to be seen in both modes.
    for (MeshInstance* mesh : _legs) mesh->shadows = ShadowMode::on;
    for (MeshInstance* mesh : _upper) mesh->layers = layers::third_person | (enabled ? 0 : layers::world);
}

// Leaves _upper alone, so other cameras see the same upper body either way. Hidden legs still cast
// their shadow, as the upper body does through its copies.
void FpRunner::_show_own_body(bool shown) {
    for (MeshInstance* copy : _own_copies) copy->visible = shown;
    for (MeshInstance* mesh : _legs) mesh->shadows = shown ? ShadowMode::on : ShadowMode::only;
}
