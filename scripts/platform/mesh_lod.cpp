/*
 * Swaps the mesh of an instance for a copy with shorter index lists and remembers, in marks on the
 * instance, which full mesh it stands for. lighten and show both go through full_mesh, so a
 * reduced mesh is not reduced again. The cache behind reduced is one static map shared by all
 * callers, with no lock around it.
 */
#include "scripts/platform/mesh_lod.h"

#include <map>

using namespace engine;

namespace mesh_lod {

using MeshMark = std::shared_ptr<Mesh>;

std::shared_ptr<Mesh> reduced(const std::shared_ptr<Mesh>& mesh, double ratio) {
    struct Known {
        std::weak_ptr<Mesh> full;
        std::shared_ptr<Mesh> light;  // none: the full one
    };
    static std::map<std::pair<uint64_t, double>, Known> cache;
    for (const Surface& surface : mesh->surfaces) {
        if (!surface.shapes.empty()) return mesh;
    }
    // An entry without a light mesh is an answer too: reducing gained nothing, so the work is not
    // repeated.
    if (const auto known = cache.find({mesh->id(), ratio}); known != cache.end()) {
        return known->second.light ? known->second.light : mesh;
    }

    const std::shared_ptr<Mesh> light = mesh->copy();
    bool smaller = false;
    for (Surface& surface : light->surfaces) {
        const Surface::Lod* taken = nullptr;
        for (const Surface::Lod& lod : surface.lods) {
            if (lod.indices.size() < 3) continue;
            taken = &lod;
            // With 3000 indices and a ratio of 0.5 the first list of 1500 or fewer ends the
            // search; if none is that short, the last usable one stays taken.
            if (double(lod.indices.size()) <= double(surface.indices.size()) * ratio) break;
        }
        if (!taken) continue;
        smaller |= taken->indices.size() < surface.indices.size();
        surface.indices = std::vector<uint32_t>(taken->indices);
        surface.lods.clear();
    }
    // Meshes of one man come and go with his clothes.
    std::erase_if(cache, [](const auto& entry) { return entry.second.full.expired(); });
    cache[{mesh->id(), ratio}] = {mesh, smaller ? light : nullptr};
    return smaller ? light : mesh;
}

bool lighten(MeshInstance& instance, double ratio) {
    if (!instance.mesh) return false;
    const MeshMark full = full_mesh(instance), wanted = ratio >= 1 ? full : reduced(full, ratio);
    instance.marks.set("full_mesh", full);
    instance.marks.set("light_mesh", wanted);
    instance.marks.set("light_ratio", ratio);
    if (wanted == instance.mesh) return false;
    instance.mesh = wanted;
    return true;
}

MeshMark full_mesh(const MeshInstance& instance) {
    // If the instance no longer shows the marked light mesh, someone has replaced it, and what it
    // shows now counts as full.
    const bool light = instance.mesh && instance.mesh == instance.marks.get<MeshMark>("light_mesh");
    return light ? instance.marks.get<MeshMark>("full_mesh") : instance.mesh;
}

void show(MeshInstance& instance, MeshMark mesh) {
    // Asked before the mesh is replaced, since the marks describe the old one.
    const bool light = full_mesh(instance) != instance.mesh;
    instance.mesh = std::move(mesh);
    if (light) lighten(instance, instance.marks.get<double>("light_ratio"));
}

}  // namespace mesh_lod
