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
    made->set("number_color", brightness(*cloth) > 0.25f ? ON_WHITE : ON_COLOUR);
    return known = made;
}

}  // namespace

int of(bool opponent, int place) { return NUMBERS[opponent][size_t(place)]; }

void wear(Node* body, int number) {
    if (!body) return;
    body->visit([&](Node& node) {
        auto* instance = dynamic_cast<MeshInstance*>(&node);
        if (!instance || !instance->mesh || look_layers::shown_part(instance->name) != "Uniform_Shirt") return true;
        if (instance->marks.get<int>(WORN, -1) == number) return true;
        instance->marks.set(WORN, number);
        const auto with_number = [number](const Material& base, const Material&, size_t) { return numbered(base, number); };
        look_layers::put_on(*instance, Layer::number, {.dye = with_number});
        return true;
    });
}

}  // namespace shirt_number
