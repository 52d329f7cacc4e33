/*
 * Makes the plain materials of the park and later swaps some of them for shader versions. material
 * and retint work on the plain kind; apply then replaces entries of the table by key, carrying
 * over nothing but their colour. It has to run before meshes take their materials from the table,
 * as those that already hold a plain one keep it.
 */
#include "scripts/ballpark/stadium_finish.h"

using namespace engine;

namespace stadium_finish {

static std::shared_ptr<Texture> grain() { return Texture::load("assets/ground_grain.png", false); }

std::shared_ptr<StandardMaterial> material(const Color& color, double roughness, double metallic) {
    auto made = std::make_shared<StandardMaterial>();
    made->albedo = color;
    made->roughness = float(roughness);
    made->metallic = float(metallic);
    made->cull = Cull::none;
    made->vertex_color = true;
    return made;
}

// Null for a missing key and also for a material of another kind, so entries that apply has
// replaced are passed over by retint and by a second apply.
static StandardMaterial* standard(const MaterialTable& materials, const char* key) {
    const auto at = materials.find(key);
    return at == materials.end() ? nullptr : dynamic_cast<StandardMaterial*>(at->second.get());
}

void retint(MaterialTable& materials, std::initializer_list<std::pair<const char*, const char*>> colors) {
    for (const auto& [key, color] : colors) {
        // Changes the shared material in place: whatever already uses it changes too.
        if (StandardMaterial* shared = standard(materials, key)) shared->albedo = Color::hex(color);
    }
}

std::shared_ptr<ShaderMaterial> grained(const char* shader) {
    auto made = std::make_shared<ShaderMaterial>(shader);
    made->cull = Cull::none;
    made->set("grain_tex", grain());
    return made;
}

std::shared_ptr<Texture> clamped(const char* resource_name) {
    auto picture = Texture::load(resource_name, false);
    if (picture) picture->repeat = false;
    return picture;
}

void apply(MaterialTable& materials, const std::string& park_id) {
    for (const char* key : {"concrete", "concrete_dark", "pad", "dome_ceiling", "dome_panel", "dome_shell",
                            "park_building", "park_ground", "roof", "shadow"}) {
        const StandardMaterial* plain = standard(materials, key);
        if (!plain) continue;
        const bool dome = std::string_view(key).starts_with("dome_"),
                   padded = std::string_view(key) == "pad" || std::string_view(key) == "shadow";
        auto surface = grained("stadium_surface");
        // Read the old colour before the assignment below, which may free the plain material.
        surface->set("tint", plain->albedo);
        // Pads come first, then dome parts; the rest, such as concrete and roof, gets 0.94.
        surface->set("finish", padded ? 0.78f : dome ? 0.67f : 0.94f);
        surface->set("padded", padded);
        surface->set("metal", dome ? 0.18f : 0.0f);
        materials[key] = surface;
    }
    // Steel stays a standard material and is merely adjusted in place, as is the river of the
    // community park.
    if (auto* steel = standard(materials, "steel")) {
        steel->metallic = 0.62f;
        steel->roughness = 0.48f;
    }
    if (auto* river = park_id == "community" ? standard(materials, "park_river") : nullptr) {
        river->roughness = 0.38f;
        river->specular = 0.45f;
    }
}

}  // namespace stadium_finish
