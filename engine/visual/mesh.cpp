#include "engine/visual/mesh.h"

namespace engine {

const Aabb& Mesh::bounds() const {
    if (_bounds.is_empty()) {
        for (const Surface& surface : surfaces) _bounds.merge(surface.bounds());
    }
    return _bounds;
}

void Mesh::surfaces_changed() {
    _bounds = Aabb::empty();
    ++_version;
}

std::shared_ptr<Mesh> Mesh::copy() const {
    auto other = std::make_shared<Mesh>();
    other->marks = marks;
    other->name = name;
    other->path = path;
    other->surfaces = surfaces;
    return other;
}

std::shared_ptr<Mesh> Mesh::of(Surface surface) {
    auto mesh = std::make_shared<Mesh>();
    mesh->name = surface.name;
    mesh->surfaces.push_back(std::move(surface));
    return mesh;
}

std::shared_ptr<Skin> Skin::copy() const {
    auto other = std::make_shared<Skin>();
    other->marks = marks;
    other->binds = binds;
    return other;
}

}  // namespace engine
