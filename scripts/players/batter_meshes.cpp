/*
 * Cuts the arms out of a skinned mesh and shows them as a separate instance for the first-person
 * layer. add_arm_copy cuts each source mesh once and keeps the result by mesh id, then makes a new
 * instance for each call, dressed in materials from before_the_eye. That method has a cache of its
 * own, so bodies with the same material share its changed copy.
 */
#include "scripts/players/batter_meshes.h"

#include <map>

#include "scripts/players/surface_parts.h"

using namespace engine;

namespace batter_meshes {

namespace {

constexpr float ON_ARMS = 0.55f;            // least weight of a vertex on the arms' bones
const Aabb REACH{{-2, -1, -2}, {2, 3, 2}};  // m: arms are never culled, however they reach

// With no more vertices than the arms use.
Surface arms_of(const Surface& surface, const Skin& skin) {
    const std::vector<bool> arms = surface_parts::on_arms(surface, skin, "LR", ON_ARMS);
    Surface part = surface_parts::cut(surface, surface_parts::triangles(surface, arms, 3, 3));
    part.generate_lods();
    return part;
}

}  // namespace

std::shared_ptr<Material> before_the_eye(const std::shared_ptr<Material>& shown) {
    static std::map<uint64_t, std::shared_ptr<Material>> cache;
    if (!shown) return nullptr;
    // The slot is made empty and filled below, so each material is copied once. The copy keeps the
    // changes away from the material that others show.
    std::shared_ptr<Material>& made = cache[shown->id()];
    if (made) return made;
    made = shown->copy();
    if (auto* shaded = dynamic_cast<ShaderMaterial*>(made.get())) {
        static constexpr std::pair<std::string_view, const char*> OWN[] = {
            {"garment", "fp_garment"}, {"skin", "fp_skin"}, {"player_surface", "fp_cloth"}};
        for (const auto& [others, own] : OWN) {
            // A shader that is not in the list keeps its name.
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

MeshInstance* add_arm_copy(MeshInstance& source, Skeleton& poses) {
    if (!source.mesh || !source.skin) return nullptr;
    struct Arms {
        std::shared_ptr<Mesh> mesh = std::make_shared<Mesh>();
        // With arms on surfaces 0 and 2 this holds {0, 2}, and surface 1 of the copy wears the
        // material of source surface 2.
        std::vector<int> from;  // the place of each surface's source: by these the materials shown are found
    };
    static std::map<uint64_t, Arms> cache;
    const auto [known, fresh] = cache.try_emplace(source.mesh->id());
    const auto& [mesh, from] = known->second;
    if (fresh) {
        mesh->name = source.mesh->name + "_BatFP";
        for (size_t i = 0; i < source.mesh->surfaces.size(); ++i) {
            Surface arms = arms_of(source.mesh->surfaces[i], *source.skin);
            // An empty surface is left out, which is why the places in the copy and the source can
            // differ.
            if (arms.indices.empty()) continue;
            mesh->surfaces.push_back(std::move(arms));
            known->second.from.push_back(int(i));
        }
    }
    // A mesh without arms stays in the cache as an empty entry, so it is not cut again.
    if (from.empty()) return nullptr;
    auto& copy = source.parent()->make<MeshInstance>(source.name + "_BatFP", mesh);
    // The materials are read from the instance at each call, not from the cached mesh: two bodies
    // may share a mesh and wear different ones.
    for (size_t i = 0; i < from.size(); ++i)
        copy.set_surface_override(int(i), before_the_eye(source.active_material(from[i])));
    copy.set_transform(source.transform());
    copy.skin = source.skin;
    // The skin is the source's, but the pose comes from the other skeleton, so its bones must
    // match.
    copy.set_skeleton(&poses);
    copy.layers = layers::first_person;
    copy.shadows = ShadowMode::off;
    copy.cull_margin = 2;
    copy.fixed_bounds = REACH;
    return &copy;
}

}  // namespace batter_meshes
