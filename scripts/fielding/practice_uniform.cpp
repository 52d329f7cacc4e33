#include "scripts/fielding/practice_uniform.h"

#include "scripts/players/look_layers.h"

using namespace engine;

namespace practice_uniform {

static void dye(MeshInstance& garment, const Color& color) {
    const auto cloth = [color](const Material& base, const Material&, size_t) {
        const auto dyed = base.copy();
        if (auto* shaded = dynamic_cast<ShaderMaterial*>(dyed.get())) shaded->set("tint", color);
        if (auto* standard = dynamic_cast<StandardMaterial*>(dyed.get())) standard->albedo = color;
        return dyed;
    };
    look_layers::put_on(garment, look_layers::Layer::personal, {.dye = cloth});
}

void wear(Node& body, const Color& shirt, std::optional<Color> pants) {
    for (MeshInstance* mesh : body.all<MeshInstance>()) {
        if (mesh->name.starts_with("Uniform_Shirt")) dye(*mesh, shirt);
        if (mesh->name == "Uniform_Pants" && pants) dye(*mesh, *pants);
        if (mesh->name.starts_with("Jersey_")) mesh->visible = false;  // the team's name
    }
}

void wear_as_runner(Node& body) { wear(body, {0.55f, 0.57f, 0.6f}, Color(0.62f, 0.63f, 0.66f)); }

}  // namespace practice_uniform
