/*
 * Walks a node tree and puts a red team layer on the meshes of the uniform, or takes it off again.
 * For each surface, a dye callback handed to look_layers works out a kind of clothing from
 * instance and material names. No kind means no dye, and a kind leads to a red material from a
 * cache shared by all bodies. The change lives in the layer, so taking it off is enough to bring
 * the own clothes back.
 */
#include "scripts/players/team_appearance.h"

#include <map>
#include <tuple>

#include "scripts/players/look_layers.h"
#include "scripts/players/player_materials.h"

using namespace engine;
using look_layers::Layer;

namespace team_appearance {

namespace {

// Written here but not read: whether a mesh is already red is asked of its layer.
constexpr const char* SIDE = "team_appearance_opponent";
const Color RED = Color::hex("#8e2530"), DARK_RED = Color::hex("#5c1e28"), IVORY = Color::hex("#eee9dc");

// The first match wins, so a shirt is "jersey" whatever its material is called. An empty result
// means that the surface is no uniform and stays undyed.
std::string uniform_kind(const std::string& instance, const Material& own, size_t surface) {
    if (instance.starts_with("Uniform_Shirt")) return "jersey";
    if (own.name == "Jersey_letters") return "letters";
    if (own.name.starts_with("Cap_") || instance == "Head_Cap") return "cap";
    if (own.name == "Cleat_mat") return "cleats";
    if (instance.starts_with("Sleeve_Trim")) return "trim";
    if (own.name.starts_with("Undershirt_navy") || own.name == "Belt_navy") return "undershirt";
    // Of protection only the first surface is dyed: surface 0 of "Protection_Head" gives
    // "protection_helmet", surface 1 falls through to the empty kind.
    if (instance.starts_with("Protection_") && surface == 0) {
        return instance == "Protection_Head"    ? "protection_helmet"
               : instance == "Protection_Chest" ? "protection_chest"
                                                : "protection_leg";
    }
    return {};
}

// Letters and a cap with a picture get new materials that take nothing else from the base. The
// rest, a cap without a picture among them, is a dyed copy.
std::shared_ptr<Material> made_red(const Material& base, const std::shared_ptr<Texture>& picture,
                                   const std::string& kind) {
    if (kind == "letters") return player_materials::letters(Texture::load("assets/player/opponent_letters.png"), IVORY);
    if (picture && kind == "cap") {
        const auto marked = std::make_shared<ShaderMaterial>("team_fabric");
        marked->set("albedo_tex", picture);
        marked->set("letter_tex", Texture::load("assets/player/opponent_cap_letter.png"));
        marked->set("team_color", RED);
        marked->set("keep_white", true);
        return marked;
    }
    const Color& color = kind == "jersey" ? RED : kind == "trim" ? IVORY : DARK_RED;
    // Dyed as a copy, because the base is still what the body wears in its own colours.
    const auto dyed = base.copy();
    if (auto* shaded = dynamic_cast<ShaderMaterial*>(dyed.get())) shaded->set("tint", color);
    if (auto* standard = dynamic_cast<StandardMaterial*>(dyed.get())) standard->albedo = color;
    return dyed;
}

std::shared_ptr<Material> red_variant(const Material& base, const std::string& kind) {
    const auto* shaded = dynamic_cast<const ShaderMaterial*>(&base);
    const auto* standard = dynamic_cast<const StandardMaterial*>(&base);
    const auto picture = shaded     ? shaded->get<std::shared_ptr<Texture>>("albedo_tex")
                         : standard ? standard->albedo_texture
                                    : nullptr;
    // The base is not in the key: materials of one kind with the same shader and picture share the
    // variant made from the first of them. A picture id of 0 stands for none.
    static std::map<std::tuple<std::string, std::string, uint64_t>, std::shared_ptr<Material>> cache;
    std::shared_ptr<Material>& variant =
        cache[{kind, shaded ? shaded->shader : "standard", picture ? picture->id() : 0}];
    if (!variant) {
        variant = made_red(base, picture, kind);
        variant->name = "Opponent_" + kind;
    }
    return variant;
}

void make_red(MeshInstance& instance) {
    // What is dyed is the base, but what it counts as is decided by the surface's own material.
    const auto red = [name = instance.name](const Material& base, const Material& own, size_t surface) {
        const std::string kind = uniform_kind(name, own, surface);
        return kind.empty() ? nullptr : red_variant(base, kind);
    };
    look_layers::put_on(instance, Layer::team, {.dye = red});
}

}  // namespace

void apply(Node* root, bool opponent) {
    if (!root) return;
    root->visit([&](Node& node) {
        auto* instance = dynamic_cast<MeshInstance*>(&node);
        if (!instance || !instance->mesh) return true;
        // A mesh that already wears the layer is passed over, so a repeated call does not dye it
        // twice.
        if (!opponent) look_layers::take_off(*instance, Layer::team);
        else if (!look_layers::wears(*instance, Layer::team)) make_red(*instance);
        return true;
    });
    root->marks.set(SIDE, opponent);
}

}  // namespace team_appearance
