#include "scripts/players/custom_player_appearance.h"

#include <array>
#include <map>

#include "engine/visual/model.h"
#include "scripts/players/bare_left_hand.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/own_view.h"
#include "scripts/players/player_materials.h"

using namespace engine;
using namespace character_appearance;
using look_layers::Layer;

namespace custom_player_appearance {

namespace {

constexpr std::string_view STURDY = "photo_174_90";
constexpr float HEIGHT_SCALE = 0.951568498f;  // of the sturdy man, whose file is as tall as the common player's
// Marks on the model: whom it shows, and its scale as the common player.
constexpr const char *SHOWN = "character_id", *OWN_SCALE = "photo_player_original_scale";

bool is_known(std::string_view character) { return character == STURDY || character == "female"; }

// His parts as the game prepares them; nothing where there is no such file. `bare`: with a left arm that wears no glove.
const Node3D* parts_of(std::string_view character, const char* file, bool bare = false) {
    static std::map<std::pair<std::string, bool>, std::unique_ptr<Node3D>> known;
    const std::string path = "assets/player/" + std::string(character) + "/" + file;
    if (!is_known(character) || !models::exists(path)) return nullptr;
    std::unique_ptr<Node3D>& parts = known[{path, bare}];
    if (parts || !(parts = models::instance(path))) return parts.get();
    if (bare) bare_left_hand::add(*parts);
    player_materials::apply(*parts);
    return parts.get();
}

// The common player's material with the picture that the new mesh brought, if it did.
std::shared_ptr<Material> repainted(const Material& base, const Material& own, size_t) {
    const auto* brought = dynamic_cast<const StandardMaterial*>(&own);
    const auto* shaded = dynamic_cast<const ShaderMaterial*>(&base);
    if (!shaded || !brought || !brought->albedo_texture) return nullptr;
    static std::map<std::pair<uint64_t, uint64_t>, std::shared_ptr<ShaderMaterial>> cache;
    std::shared_ptr<ShaderMaterial>& made = cache[{base.id(), own.id()}];
    if (made) return made;
    made = std::make_shared<ShaderMaterial>(*shaded);
    made->set("albedo_tex", brought->albedo_texture);
    return made;
}

void show(Node& model, const Node3D* parts) {
    for (MeshInstance* instance : model.all<MeshInstance>()) {
        if (!instance->mesh || instance->name.starts_with("Glove")) continue;
        const std::string part(look_layers::shown_part(instance->name));
        const auto* source = parts ? parts->find_first<MeshInstance>(part) : nullptr;
        const auto mesh = source ? own_view::cut(instance->name, source->mesh, *source->skin) : nullptr;
        if (mesh) look_layers::put_on(*instance, Layer::model, {.mesh = mesh, .skin = source->skin, .dye = repainted});
        else look_layers::take_off(*instance, Layer::model);
    }
}

}  // namespace

bool apply(Node& body, std::string_view character) {
    const auto* skeleton = body.find_first<Skeleton>();
    auto* model = skeleton ? dynamic_cast<Node3D*>(skeleton->parent()) : nullptr;
    const Node3D* parts = parts_of(character, "fielder.glb", body.find("BatHand_Left"));
    if (!model || (is_known(character) && !parts)) return false;
    show(body, parts);
    const bool sturdy = character == STURDY;
    for (MeshInstance* instance : body.all<MeshInstance>()) {
        if (instance->marks.get<bool>("kov_obsolete")) instance->visible = sturdy;
    }
    if (sturdy && !model->marks.has(OWN_SCALE)) model->marks.set(OWN_SCALE, model->scale());
    if (model->marks.has(OWN_SCALE)) model->set_scale(model->marks.get<Vec3>(OWN_SCALE) * (sturdy ? HEIGHT_SCALE : 1));
    model->marks.set(SHOWN, std::string(parts ? character : "normal"));
    return true;
}

bool apply_first_person(Node& arms, std::string_view character) {
    const Node3D* parts = parts_of(character, "fp_arms.glb");
    show(arms, parts);
    return parts || !is_known(character);
}

const Measures* room_for(std::string_view character) {
    static const std::array<Measures, 2> measures = [] {
        std::array<Measures, 2> made{};
        auto& [woman, sturdy] = made;
        woman[MASS] = -0.3, woman[MUSCLE] = 0.9, woman[SHOULDERS] = -0.45;
        sturdy[MASS] = 0.35, sturdy[MUSCLE] = 0.3, sturdy[LEGS] = 0.1;
        return made;
    }();
    return is_known(character) ? &measures[character == STURDY] : nullptr;
}

}  // namespace custom_player_appearance
