/*
 * Swaps the meshes of a common player's body for those of another character, and reshapes what is
 * worn over them. For a swap, parts_of loads and prepares the character's model, and show lays its
 * parts over the body's instances in the model layer of look_layers, or takes that layer off. For
 * worn pieces, outside_of compares sampled vertices of the two bodies; the offsets it finds bend a
 * mesh in laid_over and give the measure in leg_girth. Loaded parts, repainted materials and
 * offsets sit in static maps that are filled at first need.
 */
#include "scripts/players/custom_player_appearance.h"

#include <algorithm>
#include <map>

#include "engine/visual/model.h"
#include "scripts/players/bare_left_hand.h"
#include "scripts/players/derived_meshes.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/own_view.h"
#include "scripts/players/player_materials.h"

using namespace engine;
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
    // The flag is part of the key because the added arm changes the model itself, so bodies with
    // and without it need separate copies. The map owns what is returned.
    static std::map<std::pair<std::string, bool>, std::unique_ptr<Node3D>> known;
    const std::string path = "assets/player/" + std::string(character) + "/" + file;
    if (!is_known(character) || !models::exists(path)) return nullptr;
    std::unique_ptr<Node3D>& parts = known[{path, bare}];
    // A load that fails leaves the slot null, so the next call tries again.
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
    // One copy for each pair of materials: instances with the same pair share it, and the base
    // keeps its own picture.
    static std::map<std::pair<uint64_t, uint64_t>, std::shared_ptr<ShaderMaterial>> cache;
    std::shared_ptr<ShaderMaterial>& made = cache[{base.id(), own.id()}];
    if (made) return made;
    made = std::make_shared<ShaderMaterial>(*shaded);
    made->set("albedo_tex", brought->albedo_texture);
    return made;
}

// Places on the common player's skin and clothes, and how far from there this body has them.
struct Outside {
    std::vector<Vec3> places, away;

    // What lies over the common player goes with the nearest of them.
    Vec3 moved(const Vec3& at) const {
        // The weight is 1 on a sampled place, 1/16 at 15 mm and 1/625 at 30 mm, so the closest
        // places decide. The added NEAR * NEAR also keeps the divisor above zero.
        constexpr float NEAR = 0.015f;  // m
        Vec3 sum(0.0f);
        float total = 0;
        for (size_t i = 0; i < places.size(); ++i) {
            const Vec3 way = places[i] - at;
            const float distance2 = glm::dot(way, way) + NEAR * NEAR, share = NEAR * NEAR / distance2;
            const float weight = share * share * share * share;
            sum += weight * away[i];
            total += weight;
        }
        // Because of the division by the total, the shift does not fade with distance: a point far
        // out still moves about as much as the skin closest to it. Without places the point stays.
        return total > 0 ? at + sum / total : at;
    }
};

const Outside* outside_of(std::string_view character) {
    constexpr size_t EVERY = 4;  // vertex
    const Node3D* parts = parts_of(character, "fielder.glb");
    const Node3D* common = parts ? models::original("assets/player/fielder.glb") : nullptr;
    if (!common) return nullptr;
    static std::map<std::string, Outside, std::less<>> known;
    const auto [entry, fresh] = known.try_emplace(std::string(character));
    Outside& outside = entry->second;
    // An entry's address stays the same for the run, which lets laid_over use it as a key.
    if (!fresh) return &outside;
    for (const char* name : {"Uniform_Shirt", "Uniform_Pants", "Body"}) {
        // Vertex i must be the same spot on both bodies, as the offset is the plain difference of
        // the two positions.
        const std::vector<Vec3>& here = parts->find_first<MeshInstance>(name)->mesh->surfaces[0].positions;
        const std::vector<Vec3>& there = common->find_first<MeshInstance>(name)->mesh->surfaces[0].positions;
        for (size_t i = 0; i < std::min(here.size(), there.size()); i += EVERY) {
            outside.places.push_back(there[i]);
            outside.away.push_back(here[i] - there[i]);
        }
    }
    return &outside;
}

void show(Node& model, const Node3D* parts) {
    for (MeshInstance* instance : model.all<MeshInstance>()) {
        if (!instance->mesh || instance->name.starts_with("Glove")) continue;
        const std::string_view part = look_layers::shown_part(instance->name);
        const auto* source = parts ? parts->find_first<MeshInstance>(part) : nullptr;
        // Mesh and skin come from one source, since the mesh's bone numbers count the binds of its
        // own skin. Without such a part, or when the cut gives no mesh, the layer comes off, so
        // nothing of an earlier character remains.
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
    // Leaves before show, so a known character without a file changes nothing. An unknown one has
    // no parts either but goes on, and show then takes the layer off.
    if (!model || (is_known(character) && !parts)) return false;
    show(body, parts);
    const bool sturdy = character == STURDY;
    for (MeshInstance* instance : body.all<MeshInstance>()) {
        if (instance->marks.get<bool>("kov_obsolete")) instance->visible = sturdy;
    }
    // Noted once, before the first shrinking; a second apply would otherwise store the reduced
    // scale.
    if (sturdy && !model->marks.has(OWN_SCALE)) model->marks.set(OWN_SCALE, model->scale());
    // Reckoned from the noted scale, so repeated calls do not pile up: two would otherwise give
    // 0.905 instead of 0.952. A model that never was the sturdy man has no mark and keeps its
    // scale.
    if (model->marks.has(OWN_SCALE)) model->set_scale(model->marks.get<Vec3>(OWN_SCALE) * (sturdy ? HEIGHT_SCALE : 1));
    model->marks.set(SHOWN, std::string(parts ? character : "normal"));
    return true;
}

bool apply_first_person(Node& arms, std::string_view character) {
    const Node3D* parts = parts_of(character, "fp_arms.glb");
    show(arms, parts);
    return parts || !is_known(character);
}

std::shared_ptr<Mesh> laid_over(const std::shared_ptr<Mesh>& worn, std::string_view character) {
    const Outside* body = outside_of(character);
    if (!body) return worn;
    static DerivedMeshes<std::pair<uint64_t, const Outside*>> cache;
    // Each vertex is weighed against every sampled place, so the result is worth keeping. The
    // entry may go once the worn mesh is gone.
    return cache.get({worn->id(), body}, {worn}, [&] {
        const auto laid = worn->copy();
        for (Surface& surface : laid->surfaces) {
            for (Vec3& at : surface.positions) at = body->moved(at);
        }
        laid->surfaces_changed();
        return laid;
    });
}

double leg_girth(std::string_view character) {
    constexpr Vec3 SHIN{0.174f, 0.3f, 0.029f};  // m, the left one's middle on the common player
    constexpr float FRONT = 0.07f;              // m before it
    const Outside* body = outside_of(character);
    // Moves a point 7 cm before the shin's middle and compares its distance in z with the old one:
    // from z 0.099 to 0.106 gives 0.077 / 0.07 - 1 = 0.1, a tenth thicker.
    return body ? (body->moved(SHIN + Vec3(0, 0, FRONT)).z - SHIN.z) / FRONT - 1 : 0;
}

}  // namespace custom_player_appearance
