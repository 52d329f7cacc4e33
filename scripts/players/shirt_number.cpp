/*
 * Dresses the parts of a body for one number, as layers over the materials they have. `wear` walks
 * the nodes: the shirt gets a material with digits, while body, hair and left hand get tints that
 * follow from the number by remainders. Nothing is random, so the same number always gives the
 * same man. Numbered materials are kept by base material and number, and shared.
 */
#include "scripts/players/shirt_number.h"

#include <array>
#include <map>

#include "scripts/players/look_layers.h"

using namespace engine;
using look_layers::Layer;

namespace shirt_number {

namespace {

constexpr const char* WORN = "shirt_number";
constexpr std::array<std::array<int, 11>, 2> NUMBERS{
    {{17, 5, 23, 8, 34, 11, 46, 2, 29, 31, 50}, {1, 13, 7, 52, 24, 9, 38, 4, 61, 45, 19}}};
const Color ON_WHITE = Color::hex("#131d3c"), ON_COLOUR = Color::hex("#eee9dc");

// The tint may be held as a colour, which is made linear first, or as a plain vector, taken as it
// stands. The three shares add up to 1, so white gives 1.
float brightness(const ShaderMaterial& cloth) {
    const auto* color = std::get_if<Color>(&cloth.parameters.at("tint"));
    return glm::dot(color ? color->linear() : cloth.get<Vec3>("tint", Vec3(1.0f)), Vec3(0.2126f, 0.7152f, 0.0722f));
}

std::shared_ptr<Material> numbered(const Material& base, int number) {
    static std::map<std::pair<uint64_t, int>, std::shared_ptr<Material>> cache;
    const auto* cloth = dynamic_cast<const ShaderMaterial*>(&base);
    if (!cloth || cloth->shader != "garment") return nullptr;
    std::shared_ptr<Material>& known = cache[{base.id(), number}];
    if (known) return known;
    const auto made = std::make_shared<ShaderMaterial>(*cloth);
    made->set("number", float(number));
    made->set("digits_tex", Texture::load("assets/player/shirt_digits.svg", false, 128));
    // A linear tint of (0.2, 0.2, 0.2) has brightness 0.2 and gets the light digits.
    made->set("number_color", brightness(*cloth) > 0.25f ? ON_WHITE : ON_COLOUR);
    return known = made;
}

// Against the common player's skin; light of the hair.
struct Man {
    Vec3 skin, hair;
};

Man man_of(int number) {
    static const std::array<Vec3, 7> SKINS{{{1.06f, 1.05f, 1.05f}, {0.95f, 0.91f, 0.87f}, {1, 1, 1},
                                            {0.88f, 0.81f, 0.75f}, {1.03f, 1, 0.97f}, {0.55f, 0.45f, 0.38f},
                                            {0.8f, 0.71f, 0.63f}}};
    // All near black: so is the shaded skin from which hair grows.
    static const std::array<Vec3, 3> HAIRS{
        {{0.007f, 0.007f, 0.007f}, {0.015f, 0.011f, 0.008f}, {0.0097f, 0.0097f, 0.008f}}};
    // Number 8 leaves 1 of 7, the second skin, and 2 of 3, the third hair. Number 5 gets the
    // darkest skin and so the first hair, whatever its remainder. The number must not be negative,
    // which `give_colours` sees to.
    const Vec3& skin = SKINS[size_t(number) % SKINS.size()];
    return {skin, skin.x < 0.7f ? HAIRS[0] : HAIRS[size_t(number) % HAIRS.size()]};
}

void give_colours(MeshInstance& instance, int number) {
    // Number 17, the first at home, and anyone without a number keep the common look: an earlier
    // complexion is taken off, not replaced.
    if (number < 0 || number == of(false, 0)) return look_layers::take_off(instance, Layer::complexion);
    const auto own_tone = [man = man_of(number)](const Material& base, const Material& own,
                                                 size_t) -> std::shared_ptr<Material> {
        const auto* shaded = dynamic_cast<const ShaderMaterial*>(&base);
        if (!shaded) return nullptr;
        if (shaded->shader == "hair") return look_layers::tinted(base, man.hair);
        if (!own.name.starts_with("Skin_warm")) return nullptr;
        return look_layers::tinted(base, shaded->get<Vec3>("tint", Vec3(1.0f)) * man.skin);
    };
    look_layers::put_on(instance, Layer::complexion, {.dye = own_tone});
}

}  // namespace

int of(bool opponent, int place) { return NUMBERS[opponent][size_t(place)]; }

void wear(Node* body, int number) {
    if (!body) return;
    body->visit([&](Node& node) {
        auto* instance = dynamic_cast<MeshInstance*>(&node);
        if (!instance || !instance->mesh) return true;
        const std::string_view part = look_layers::shown_part(instance->name);
        const bool shirt = part == "Uniform_Shirt";
        if (!shirt && part != "Body" && part != "Hair" && part != "Hand_Left") return true;
        // A part without the mark reads as -1, so asking a fresh one to wear -1 changes nothing,
        // and a repeated number makes no new layers.
        if (instance->marks.get<int>(WORN, -1) == number) return true;
        instance->marks.set(WORN, number);
        if (!shirt) {
            give_colours(*instance, number);
            return true;
        }
        const auto with_number = [number](const Material& base, const Material&, size_t) {
            return numbered(base, number);
        };
        look_layers::put_on(*instance, Layer::number, {.dye = with_number});
        return true;
    });
}

}  // namespace shirt_number
