/*
 * Colours a model by a dye, a function that gets a surface's material and answers with a tinted
 * one, or with null where nothing is to change. All of it lies in the personal layer, so restore
 * can lift it off and leave the other layers alone. A look that is not enabled takes the same way
 * out.
 */
#include "scripts/players/personal_look.h"

#include <algorithm>

#include "scripts/players/look_layers.h"

using namespace engine;
using look_layers::Layer;

namespace character_appearance {

namespace {

// Hands are skin whatever their material is called. A body counts only where the material's name
// says so, so its other surfaces keep their colour.
bool is_skin(const std::string& instance, const std::string& own) {
    if (instance.starts_with("Hand_") || instance.starts_with("BatHand_")) return true;
    if (instance.starts_with("FP_")) return own.starts_with("Skin") || own == "Zentrofal_FP_Skin";
    return instance.starts_with("Body") &&
           (own.starts_with("Skin") || own.starts_with("Kov_") || own.starts_with("Zentrofal_"));
}

bool is_hair(const std::string& instance) {
    static constexpr std::string_view NAMES[] = {"Hair", "CreatorHair", "Eyebrows", "Eyelashes"};
    return std::ranges::find(NAMES, instance) != std::end(NAMES);
}

// Skin tone runs from 0, slightly brighter than the base, to 1, dark: 0.5 gives (0.74, 0.66,
// 0.605). The hair colour is an index into the palette, so the look has to be sanitized before.
look_layers::Dye personal_colours(const std::string& instance, const Appearance& look) {
    const Vec3 tone = lerp(Vec3(1.1f, 1.07f, 1.02f), Vec3(0.38f, 0.25f, 0.19f), look.skin_tone);
    const Color hair = Color::hex(PALETTE[size_t(look.hair_color)]);
    const bool navy = active_skin() == NAVY_SKIN;
    // Captures by value, the instance's name too, so the dye may outlive this call.
    return [=](const Material& base, const Material& own, size_t) -> std::shared_ptr<Material> {
        if (is_skin(instance, own.name)) return look_layers::tinted(base, tone);
        if (is_hair(instance)) return look_layers::tinted(base, hair.linear());
        if (!navy || !instance.starts_with("Glove")) return nullptr;
        const Color leather = Color::hex(own.name == "laces" ? "#d9c6a4" : "#1d354f");
        return look_layers::tinted(base, leather.linear());
    };
}

}  // namespace

void restore(Node* model) {
    if (!model) return;
    for (MeshInstance* instance : model->all<MeshInstance>()) look_layers::take_off(*instance, Layer::personal);
}

void apply(Node* model, const Appearance& appearance) {
    if (!model) return;
    const Appearance look = sanitize(appearance);
    if (look.enabled) {
        for (MeshInstance* instance : model->all<MeshInstance>()) {
            if (instance->mesh)
                look_layers::put_on(*instance, Layer::personal, {.dye = personal_colours(instance->name, look)});
        }
    } else {
        restore(model);
    }
}

}  // namespace character_appearance
