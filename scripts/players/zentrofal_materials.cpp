// The models that bring a whole look of their own, and what the game still does to their materials.
#include <map>
#include <tuple>

#include "engine/visual/model.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace zentrofal_equipment {

namespace {

// Set by prepare_materials, so that is_new_model can answer for such a body without looking at its
// materials.
constexpr const char* INTEGRATED = "zentrofal_integrated";

// Skin, hair and garments with a normal texture are handed to player_materials; what is left is a
// corrected copy. The result depends on the material, the instance name and the view alone, which
// is what the cache in prepare_materials relies on.
std::shared_ptr<Material> prepared(const StandardMaterial& own, const std::string& instance, bool first_person) {
    if (own.name.ends_with("Skin")) return player_materials::skin(own, first_person);
    if (own.name.ends_with("Hair")) return player_materials::hair();
    if (own.name.starts_with("Zentrofal_") && own.normal_texture && instance.starts_with("Uniform_")) {
        return player_materials::garment(own, own.albedo, first_person);
    }
    const auto made = std::dynamic_pointer_cast<StandardMaterial>(own.copy());
    const bool sleeve = instance.starts_with("ArmSleeve");
    made->receives_shadows = !first_person;
    // Both sides are drawn, as one can look into a shirt or sleeve through its openings.
    if (instance.starts_with("Uniform_Shirt") || instance == "FP_Sleeves") made->cull = Cull::none;
    if (sleeve && own.name == "Zentrofal_ArmSleeve_Anatomical") {
        made->normal_texture = Texture::load("assets/surfaces/cloth_weave_normal.png", false);
        made->normal_scale = 0.1f;
        // Repeats the weave eight times across the uv range, which makes its threads fine.
        made->uv_scale = Vec2(8);
    }
    if (own.name.starts_with("Zentrofal_") && !sleeve && !instance.starts_with("Glove")) {
        made->specular = 0.28f;
        made->normal_scale = 0.5f;
        // Without the texture the plain value below holds for the whole surface. Sleeves and
        // gloves keep their own roughness.
        made->roughness_texture = nullptr;
        made->roughness = 0.78f;
    }
    return made;
}

void hang_necklace(Node& root) {
    // The empty node made at the end marks the body as done, so preparing it again does not hang a
    // second necklace.
    if (root.find_child("NecklaceAttached") || root.marks.get<bool>("is_umpire")) return;
    auto* skeleton = root.find_first<Skeleton>();
    if (skeleton && skeleton->find_bone("Chest") >= 0) {
        // The height is in the skeleton's space with the body at rest; attach_prop converts it to
        // the chest bone.
        attach_prop(*skeleton, "Chest", "Necklace", Transform(Vec3(0, 1.515f, 0.005f)), "Necklace");
    }
    root.make<Node>("NecklaceAttached");  // done, with or without a chest
}

}  // namespace

bool is_new_model(const Node& root) {
    if (root.marks.get<bool>(INTEGRATED)) return true;
    // "Body" is tried first, then "FP_Skin". One that is absent or has no surface does not settle
    // the matter, and the next is looked at.
    for (const char* name : {"Body", "FP_Skin"}) {
        const auto* skin = dynamic_cast<const MeshInstance*>(root.find(name));
        if (!skin || !skin->mesh || skin->mesh->surfaces.empty()) continue;
        const auto& material = skin->mesh->surfaces.front().material;
        if (material && material->name.starts_with("Zentrofal_")) return true;
    }
    return false;
}

void prepare_materials(Node& root, bool first_person) {
    // The instance name belongs in the key because one material is prepared differently on a
    // shirt, a sleeve or a glove.
    static std::map<std::tuple<uint64_t, std::string, bool>, std::shared_ptr<Material>> cache;
    root.marks.set(INTEGRATED, true);
    for (MeshInstance* instance : root.all<MeshInstance>()) {
        if (!instance->mesh) continue;
        look_layers::Look look;
        for (const Surface& surface : instance->mesh->surfaces) {
            const auto* own = dynamic_cast<const StandardMaterial*>(surface.material.get());
            // Every surface gets an entry, a null one too where its material is not a
            // StandardMaterial, so that the entries stay in step with the surface indices.
            std::shared_ptr<Material>& made = look.materials.emplace_back();
            if (!own) continue;
            std::shared_ptr<Material>& known = cache[{own->id(), instance->name, first_person}];
            if (!known) known = prepared(*own, instance->name, first_person);
            made = known;
        }
        look_layers::put_on(*instance, look_layers::Layer::prepared, std::move(look));
    }
    if (!first_person) hang_necklace(root);
}

}  // namespace zentrofal_equipment
