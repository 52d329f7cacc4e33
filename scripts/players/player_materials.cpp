/*
 * Swaps the materials that a player's model brings for the game's own, chosen by the name of each
 * material. A new model goes to zentrofal_equipment at once; for the others, apply first marks and
 * hides doubled parts, then has meshes repaired and details prepared, and only then puts the
 * materials on. That order counts, because the marks have to be there before the repairs look for
 * them. Each material is made once for the run and shared by all models that use it, so nobody may
 * change one for a single player.
 */
#include "scripts/players/player_materials.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "scripts/players/look_layers.h"
#include "scripts/players/player_anatomy.h"
#include "scripts/players/player_mesh_repair.h"
#include "scripts/players/player_surface_detail.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace player_materials {

static std::shared_ptr<Texture> weave_normal() {
    return Texture::load("assets/surfaces/cloth_weave_normal.png", false);
}
static std::shared_ptr<Texture> grain() { return Texture::load("assets/ground_grain.png", false); }

// Only the two pictures come over from the file's material; its colour and roughness are left
// behind.
std::shared_ptr<Material> skin(const StandardMaterial& own, bool first_person) {
    const auto made = std::make_shared<ShaderMaterial>(first_person ? "fp_skin" : "skin");
    made->set("albedo_tex", own.albedo_texture);
    made->set("form_normal", own.normal_texture);
    made->set("tint", Vec3(0.88f, 0.85f, 0.82f));
    return made;
}

// Two normal maps work together: the folds are the garment's own, the weave is one picture for all
// cloth.
std::shared_ptr<Material> garment(const StandardMaterial& own, const ShaderValue& tint, bool first_person) {
    const auto made = std::make_shared<ShaderMaterial>(first_person ? "fp_garment" : "garment");
    made->cull = Cull::none;  // one looks into sleeves
    made->set("albedo_tex", own.albedo_texture);
    made->set("fold_normal", own.normal_texture);
    made->set("weave_normal", weave_normal());
    made->set("tint", tint);
    return made;
}

std::shared_ptr<Material> letters(std::shared_ptr<Texture> picture, const Color& color) {
    const auto made = std::make_shared<ShaderMaterial>("team_fabric");
    made->blend = Blend::alpha;  // cut out, a word breaks up from some way off
    made->set("albedo_tex", std::move(picture));
    made->set("team_color", color);
    made->set("solid_marking", true);
    return made;
}

std::shared_ptr<Material> hair() {
    const auto made = std::make_shared<ShaderMaterial>("hair");
    made->set("grain_tex", grain());
    return made;
}

// Hair that lies in locks; where they end, the skin shows between them.
static std::shared_ptr<Material> locks(bool ends) {
    // The cast to a reference would throw on another kind of material, so hair has to go on making
    // a ShaderMaterial.
    const auto made = hair();
    dynamic_cast<ShaderMaterial&>(*made).set("locks", true);
    if (ends) made->blend = Blend::alpha;
    return made;
}

namespace {

std::shared_ptr<Texture> leather_normal() { return Texture::load("assets/surfaces/leather_normal.jpg", false); }

// The file's material may be shared by other meshes and must stay as it is, so changes go into a
// copy. The callers use the result unchecked.
std::shared_ptr<StandardMaterial> copy_of(const StandardMaterial& own) {
    return std::dynamic_pointer_cast<StandardMaterial>(own.copy());
}

std::shared_ptr<Material> leather(const StandardMaterial& own, bool first_person) {
    const auto made = copy_of(own);
    // Laces and details are rougher than the large pieces, 0.87 against 0.66.
    const bool trim = own.name == "laces" || own.name == "details";
    made->cull = Cull::none;
    made->receives_shadows = !first_person;
    made->albedo = Color::hex(own.name == "body"      ? "#8b623f"
                              : own.name == "details" ? "#66452c"
                              : own.name == "laces"   ? "#3b2a21"
                                                      : "#b29e76");
    made->metallic = 0;
    made->roughness = trim ? 0.87f : 0.66f;
    // With the file's picture gone, the number above alone sets how rough the leather is.
    made->roughness_texture = nullptr;
    made->specular = 0.32f;
    made->albedo_texture = Texture::load("assets/surfaces/leather_tone.jpg");
    made->normal_texture = leather_normal();
    made->normal_scale = first_person ? 0.38f : 0.24f;
    // Repeats both leather pictures five times along each direction of the glove's texture
    // coordinates.
    made->uv_scale = Vec2(5);
    return made;
}

// Keeps nothing of the file's material but its colour; the grain picture gives the structure.
std::shared_ptr<Material> plain_cloth(const StandardMaterial& own, bool first_person) {
    const auto made = std::make_shared<ShaderMaterial>(first_person ? "fp_cloth" : "player_surface");
    made->set("tint", own.albedo);
    made->set("grain_tex", grain());
    return made;
}

// Small parts keep the file's material with a few values of the game's.
std::shared_ptr<Material> small_part(const StandardMaterial& own) {
    const std::string& name = own.name;
    const auto made = copy_of(own);
    // Cut out at 0.45, a pixel is either drawn solid or not at all, so strands need no sorting by
    // depth. Brows and lashes get no more than this, while Hair_mh goes on to its colour below.
    // Belt_navy meets none of the cases and comes back as a plain copy.
    if (name == "Hair_mh" || name == "Brow" || name == "Lash") {
        made->blend = Blend::cut_out;
        made->cut_at = 0.45f;
        made->cull = Cull::none;
    }
    if (name == "Hair_mh") {
        made->albedo = Color(0.55f, 0.5f, 0.48f);
        made->roughness = 0.6f;
    } else if (name == "Eye_brown") {
        made->albedo_texture = Texture::load("assets/player/eye_dark_brown.png");
        made->albedo = Color(0.7f, 0.69f, 0.68f);
        made->roughness = 0.12f;
        made->specular = 0.08f;  // under a brim they would mirror more sky than there is
    } else if (name.starts_with("Cap")) {
        made->roughness = 0.84f;
        made->specular = 0.21f;
        made->normal_texture = weave_normal();
        made->normal_scale = 0.08f;
    } else if (name == "Cleat_mat") {
        made->albedo = Color(0.46f, 0.48f, 0.53f);
        made->roughness = 0.52f;
        made->specular = 0.32f;
        made->normal_texture = leather_normal();
        made->normal_scale = 0.08f;
    }
    return made;
}

// Nothing where the file's own material is right.
std::shared_ptr<Material> prepared(const StandardMaterial& own, bool first_person, bool glove) {
    static constexpr std::string_view SMALL_PARTS[] = {"Hair_mh",   "Brow",      "Lash",       "Cap_fabric", "Cap_brim",
                                                       "Cap_under", "Cleat_mat", "Belt_navy", "Eye_brown"};
    const std::string& name = own.name;
    // Has to come first: on a glove every material turns to leather, whatever its name, and
    // leather itself tells the pieces apart.
    if (glove) return leather(own, first_person);
    if (name == "Jersey_letters") return letters(own.albedo_texture, Color::hex("#131d3c"));
    // Goes by the beginning of the name, so variants with something added after "Skin_warm" are
    // skin as well.
    if (name.starts_with("Skin_warm")) return skin(own, first_person);
    if (name == "Uniform_cloth") return garment(own, Vec3(0.9f, 0.9f, 0.88f), first_person);
    if (std::ranges::find(SMALL_PARTS, name) != std::end(SMALL_PARTS)) return small_part(own);
    if (name == "Hair_dark") return hair();
    if (name == "Hair_full" || name == "Hair_ends") return locks(name == "Hair_ends");
    if (name == "Uniform_ivory" || name == "Undershirt_navy") return plain_cloth(own, first_person);
    return nullptr;
}

// Where the shirt's cloth is a "Kov_" one, body and clothes have these parts in them: those apart would show twice. Its
// marks keep others from mending or trimming such a model, and from showing the parts.
void hide_doubled_parts(Node& root) {
    static constexpr std::string_view DOUBLED[] = {
        "Belt",           "Belt_Buckle", "Collar",       "Eyebrows",    "Eyelashes",           "Eyes",        "Hair",
        "Head_CapButton", "Head_Visor",  "Jersey_Decal", "Sleeve_Trim", "Uniform_ShirtDetail", "Cleat_Detail"};
    const auto* shirt = root.find_first<MeshInstance>("Uniform_Shirt");
    // Only the shirt's first surface is asked. A model without a shirt, or with one that has no
    // mesh or no surface, is left as it is.
    const auto* cloth =
        shirt && shirt->mesh && !shirt->mesh->surfaces.empty() ? shirt->mesh->surfaces.front().material.get() : nullptr;
    if (!cloth || !cloth->name.starts_with("Kov_")) return;
    root.marks.set("surface_detail_v080", true);
    for (MeshInstance* part : root.all<MeshInstance>()) {
        // Shirt and cleats are not among the doubled parts: they get their mark here and stay
        // visible, so both marks have to be set before the list is asked.
        if (part->name == "Uniform_Shirt") part->marks.set("shirt_topology_repaired", true);
        if (part->name == "Cleat_Pair") part->marks.set("cleat_collar_repaired", true);
        if (std::ranges::find(DOUBLED, part->name) == std::end(DOUBLED)) continue;
        part->visible = false;
        part->marks.set("kov_obsolete", true);
    }
}

}  // namespace

void apply(Node& root, bool first_person) {
    // One material of the file can give up to four results, by view and by glove or not, so both
    // flags belong to the key.
    static std::map<std::tuple<uint64_t, bool, bool>, std::shared_ptr<Material>> cache;
    if (zentrofal_equipment::is_new_model(root)) return zentrofal_equipment::prepare_materials(root, first_person);
    // A first-person model has its neck left as posed.
    if (!first_person) player_anatomy::install(root);
    hide_doubled_parts(root);
    player_mesh_repair::apply(root);
    player_surface_detail::prepare(root);
    for (MeshInstance* instance : root.all<MeshInstance>()) {
        const bool glove = instance->name.starts_with("Glove");
        look_layers::Look look;
        for (size_t i = 0; instance->mesh && i < instance->mesh->surfaces.size(); ++i) {
            const auto* own = dynamic_cast<const StandardMaterial*>(instance->mesh->surfaces[i].material.get());
            // Surfaces with another kind of material are passed over and keep an empty place in
            // the look.
            if (!own) continue;
            const auto [known, fresh] = cache.try_emplace({own->id(), first_person, glove});
            // Null is remembered, too: a material that stays as it is goes through the names only
            // once.
            if (fresh) {
                known->second = prepared(*own, first_person, glove);
                // The new material bears the file's name, so a test by name answers alike for
                // both.
                if (known->second) known->second->name = own->name;
            }
            // Places in the look match the mesh's surfaces by index. It grows only once a fitting
            // surface is found, so an instance without one puts on an empty look.
            look.materials.resize(instance->mesh->surfaces.size());
            look.materials[i] = known->second;
        }
        look_layers::put_on(*instance, look_layers::Layer::prepared, std::move(look));
    }
    player_surface_detail::apply(root, first_person);
}

}  // namespace player_materials
