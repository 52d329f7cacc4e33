/*
 * Works out which skeleton, material and bounds a mesh instance uses, and holds the instances of a
 * multi-mesh. Skinned bounds come from binding(), which caches the bone of each bind and how far
 * its vertices reach from it, so that world_bounds() need not go through the vertices each time.
 * Caches are renewed on the next request, by comparing ids and versions or by emptying the bounds.
 */
#include "engine/visual/visual_nodes.h"

#include <algorithm>

namespace engine {

Skeleton* MeshInstance::skeleton() const {
    if (!skin) return nullptr;
    return _skeleton ? _skeleton.get() : ancestor<Skeleton>();
}

void MeshInstance::set_surface_override(int surface, std::shared_ptr<Material> material) {
    if (surface < 0) return;
    // Surfaces skipped by the growth get null, which counts as no override.
    if (size_t(surface) >= _surface_overrides.size()) _surface_overrides.resize(size_t(surface) + 1);
    _surface_overrides[size_t(surface)] = std::move(material);
}

std::shared_ptr<Material> MeshInstance::surface_override(int surface) const {
    return surface >= 0 && size_t(surface) < _surface_overrides.size() ? _surface_overrides[size_t(surface)] : nullptr;
}

void MeshInstance::clear_overrides() {
    override_material.reset();
    overlay_material.reset();
    _surface_overrides.clear();
}

// The override for the whole mesh wins, then that of the surface, then the mesh's own material.
std::shared_ptr<Material> MeshInstance::active_material(int surface) const {
    if (override_material) return override_material;
    if (auto material = surface_override(surface)) return material;
    return mesh && surface >= 0 && size_t(surface) < mesh->surfaces.size() ? mesh->surfaces[size_t(surface)].material
                                                                           : nullptr;
}

void MeshInstance::set_shape_weight(int shape, float weight) {
    if (shape < 0) return;
    if (size_t(shape) >= _shape_weights.size()) _shape_weights.resize(size_t(shape) + 1, 0.0f);
    _shape_weights[size_t(shape)] = weight;
}

float MeshInstance::shape_weight(int shape) const {
    return shape >= 0 && size_t(shape) < _shape_weights.size() ? _shape_weights[size_t(shape)] : 0.0f;
}

// Needs a skin, as it is dereferenced without a check; callers make sure of that.
const MeshInstance::Binding& MeshInstance::binding() const {
    const Skeleton* bones = skeleton();
    const uint64_t skeleton_id = bones ? bones->id() : 0, mesh_id = mesh ? mesh->id() : 0;
    const int bone_count = bones ? bones->bone_count() : 0;
    if (_binding.skin != skin->id() || _binding.skeleton != skeleton_id || _binding.bone_count != bone_count) {
        // Empties the reach too, and the zeros make the block below measure it again.
        _binding = {skin->id(), skeleton_id, 0, bone_count, 0, {}, {}};
        for (const Skin::Bind& bind : skin->binds) {
            int bone = bones ? bones->find_bone(bind.bone) : -1;
            if (bone < 0 && bind.bone_index >= 0 && bind.bone_index < bone_count) bone = bind.bone_index;
            // Added even when it is -1, so that positions here match those of the skin's binds.
            _binding.bones.push_back(bone);
        }
    }
    if (mesh && (_binding.mesh != mesh_id || _binding.mesh_version != mesh->version())) {
        _binding.mesh = mesh_id, _binding.mesh_version = mesh->version();
        _binding.reach.assign(skin->binds.size(), -1.0f);
        for (const Surface& surface : mesh->surfaces) {
            const auto width = size_t(surface.weights_per_vertex);
            for (size_t i = 0; i < surface.weights.size(); ++i) {
                // Weights lie vertex after vertex: with 4 per vertex, entry 9 belongs to vertex 2.
                const size_t bind = surface.bones[i];
                // Faint influences would stretch the bounds for little movement. A bind without
                // any stronger one keeps a reach of -1 and is left out of the bounds.
                if (surface.weights[i] < 0.05f || bind >= skin->binds.size()) continue;
                const Vec3 on_bone = skin->binds[bind].inverse_rest * surface.positions[i / width];
                _binding.reach[bind] = std::max(_binding.reach[bind], glm::length(on_bone));
            }
        }
    }
    return _binding;
}

const std::vector<int>& MeshInstance::bound_bones() const {
    static const std::vector<int> none;
    return skin ? binding().bones : none;
}

Aabb MeshInstance::world_bounds() const {
    if (fixed_bounds) return fixed_bounds->transformed(world_transform()).grown(cull_margin);
    if (!mesh) return Aabb::empty();
    const Skeleton* bones = skeleton();
    // A skeleton is only returned where there is a skin, so binding() may be called after this.
    if (!bones) return mesh->bounds().transformed(world_transform()).grown(cull_margin);
    const Binding& bound = binding();
    Aabb box = Aabb::empty();
    for (size_t i = 0; i < bound.bones.size(); ++i) {
        if (bound.bones[i] < 0 || bound.reach[i] < 0) continue;
        const Vec3& origin = bones->drawn_pose(bound.bones[i]).origin;
        // A distance from the bone's origin holds whichever way the bone turns, so the vertices
        // need not be posed.
        box.merge(Aabb{origin, origin}.grown(bound.reach[i]));
    }
    if (box.is_empty()) box = mesh->bounds();
    return box.transformed(world_transform()).grown(cull_margin);
}

void MultiMesh::set_instances(std::vector<Instance> instances) {
    _instances = std::move(instances);
    // Empty marks the bounds as out of date; bounds() merges them anew when next asked.
    _bounds = Aabb::empty();
    ++_version;
}

void MultiMesh::set_instance(int at, const Instance& instance) {
    if (at < 0 || size_t(at) >= _instances.size()) return;
    _instances[size_t(at)] = instance;
    _bounds = Aabb::empty();
    ++_version;
}

const Aabb& MultiMesh::bounds() const {
    if (_bounds.is_empty() && mesh && !mesh->bounds().is_empty()) {
        for (const Instance& instance : _instances) _bounds.merge(mesh->bounds().transformed(instance.transform));
    }
    return _bounds;
}

}  // namespace engine
