// What a mesh instance of a body shows, in layers. Each component lays its own over the model and takes it off again;
// what is seen is worked out from all that are on, so they may come and go in any order. Marks and overrides of the
// file stay untouched below.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/visual/visual_nodes.h"

namespace look_layers {

// Later ones lie over earlier ones.
enum class Layer : uint8_t {
    prepared, model, complexion, role_glove, shape, personal, shop_glove, wardrobe, gear, team, number, count
};

// Another material for a surface that shows `base` and came with `own`; none leaves it.
using Dye = std::function<std::shared_ptr<engine::Material>(const engine::Material& base, const engine::Material& own,
                                                            size_t surface)>;

struct Look {
    std::shared_ptr<engine::Mesh> mesh;  // none: the one below
    std::shared_ptr<engine::Skin> skin;  // likewise
    std::vector<std::shared_ptr<engine::Material>> materials;  // of each surface; none: as below
    bool another_model = false;          // has surfaces of its own: materials from below do not reach it
    Dye dye;                             // over what lies below, also when that changes later
    std::shared_ptr<engine::Material> material(size_t surface) const {
        return surface < materials.size() ? materials[surface] : nullptr;
    }
};

void put_on(engine::MeshInstance& instance, Layer layer, Look look);
void take_off(engine::MeshInstance& instance, Layer layer);
bool wears(const engine::MeshInstance& instance, Layer layer);
// What would be seen without this layer and all above it: the full mesh, its skin, and the materials that are not the
// mesh's own.
Look below(const engine::MeshInstance& instance, Layer layer);

// The material in another colour (linear light), shared by all who wear it.
std::shared_ptr<engine::Material> tinted(const engine::Material& base, const engine::Vec3& light);
// What part of a body an instance shows: its name without the endings of copies that are made for one view.
std::string_view shown_part(std::string_view instance);

}  // namespace look_layers
