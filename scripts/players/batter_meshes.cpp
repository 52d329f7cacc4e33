#include "scripts/players/batter_meshes.h"

#include <map>

#include "scripts/players/arm_vertices.h"

using namespace engine;

namespace batter_meshes {

namespace {

constexpr float ON_ARMS = 0.55f;            // least weight of a vertex on the arms' bones
const Aabb REACH{{-2, -1, -2}, {2, 3, 2}};  // m: arms are never culled, however they reach

// With no more vertices than the arms use.
Surface arms_of(const Surface& surface, const Skin& skin) {
    Surface part;
    part.name = surface.name;
    part.material = surface.material;
    part.weights_per_vertex = surface.weights_per_vertex;
    const std::vector<bool> arm = arm_vertices::find(surface, skin, "LR", ON_ARMS);
    const auto slots = size_t(surface.weights_per_vertex);
    std::map<uint32_t, uint32_t> taken;
    const auto take = [&](uint32_t vertex) {
        const auto [known, fresh] = taken.try_emplace(vertex, uint32_t(part.positions.size()));
        const auto copy = [&](auto& to, const auto& from, size_t entries = 1) {
            if (!from.empty()) to.insert(to.end(), from.begin() + long(vertex * entries), from.begin() + long((vertex + 1) * entries));
        };
        if (fresh) {
            copy(part.positions, surface.positions);
            copy(part.normals, surface.normals);
            copy(part.tangents, surface.tangents);
            copy(part.uvs, surface.uvs);
            copy(part.colors, surface.colors);
            copy(part.bones, surface.bones, slots);
            copy(part.weights, surface.weights, slots);
        }
        return known->second;
    };
    for (size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
        const uint32_t* corner = &surface.indices[i];
        if (!arm[corner[0]] || !arm[corner[1]] || !arm[corner[2]]) continue;
        for (size_t k = 0; k < 3; ++k) part.indices.push_back(take(corner[k]));
    }
    part.generate_lods();
    return part;
}

// What a player sees of himself takes no shadows: his whole body would throw them.
std::shared_ptr<Material> before_the_eye(const std::shared_ptr<Material>& shown) {
    static std::map<uint64_t, std::shared_ptr<Material>> cache;
    if (!shown) return nullptr;
    std::shared_ptr<Material>& made = cache[shown->id()];
    if (made) return made;
    made = shown->copy();
    if (auto* shaded = dynamic_cast<ShaderMaterial*>(made.get())) {
        static constexpr std::pair<std::string_view, const char*> OWN[] = {
            {"garment", "fp_garment"}, {"skin", "fp_skin"}, {"player_surface", "fp_cloth"}};
        for (const auto& [others, own] : OWN) {
            if (shaded->shader == others) {
                shaded->shader = own;
                break;
            }
        }
    } else {
        made->receives_shadows = false;
        made->cull = Cull::none;
    }
    return made;
}

}  // namespace

MeshInstance* add_arm_copy(MeshInstance& source, Skeleton& poses) {
    if (!source.mesh || !source.skin) return nullptr;
    struct Arms {
        std::shared_ptr<Mesh> mesh = std::make_shared<Mesh>();
        std::vector<int> from;  // the place of each surface's source: by these the materials shown are found
    };
    static std::map<uint64_t, Arms> cache;
    const auto [known, fresh] = cache.try_emplace(source.mesh->id());
    const auto& [mesh, from] = known->second;
    if (fresh) {
        mesh->name = source.mesh->name + "_BatFP";
        for (size_t i = 0; i < source.mesh->surfaces.size(); ++i) {
            Surface arms = arms_of(source.mesh->surfaces[i], *source.skin);
            if (arms.indices.empty()) continue;
            mesh->surfaces.push_back(std::move(arms));
            known->second.from.push_back(int(i));
        }
    }
    if (from.empty()) return nullptr;
    auto& copy = source.parent()->make<MeshInstance>(source.name + "_BatFP", mesh);
    for (size_t i = 0; i < from.size(); ++i) copy.set_surface_override(int(i), before_the_eye(source.active_material(from[i])));
    copy.set_transform(source.transform());
    copy.skin = source.skin;
    copy.set_skeleton(&poses);
    copy.layers = layers::first_person;
    copy.shadows = ShadowMode::off;
    copy.cull_margin = 2;
    copy.fixed_bounds = REACH;
    return &copy;
}

}  // namespace batter_meshes
