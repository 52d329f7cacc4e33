/*
 * Works out a mesh's bounds on first use, and wraps a single surface as a mesh.
 */
#include "engine/visual/mesh.h"

namespace engine {

const Aabb& Mesh::bounds() const {
    if (_bounds.is_empty()) {
        for (const Surface& surface : surfaces) _bounds.merge(surface.bounds());
    }
    return _bounds;
}

void Mesh::surfaces_changed() {
    // Empty bounds make the next bounds() merge all surfaces again.
    _bounds = Aabb::empty();
    ++_version;
}

std::shared_ptr<Mesh> Mesh::of(Surface surface) {
    auto mesh = std::make_shared<Mesh>();
    mesh->name = surface.name;
    mesh->surfaces.push_back(std::move(surface));
    return mesh;
}

}  // namespace engine
