/*
 * Keeps a local transform and a world transform that is worked out only when read. Changes end in
 * _place(), which marks this node and those that follow it stale; the next world_transform() pulls
 * the parents' values first. A whole new transform drops the remembered scale, while a new
 * position, rotation or scale leaves one standing.
 */
#include "engine/scene/node3d.h"

namespace engine {

Node3D* Node3D::parent3d() const { return parent() ? parent()->node3d() : nullptr; }

// Goes one level down only, as parent3d() looks one level up: a child without a place in space
// ends the chain for both.
static void mark_below(const Node& node, void (*mark)(const Node3D&)) {
    for (const auto& child : node.children()) {
        if (const Node3D* node3d = std::as_const(*child).node3d()) mark(*node3d);
    }
}

void Node3D::mark_moved() const {
    // Reading a child's world transform reads its parent's first, so a fresh follower never stands
    // below a stale parent.
    if (_world_stale) return;  // then everything below is stale as well
    _world_stale = true;
    mark_below(*this, [](const Node3D& child) {
        if (!child._top_level) child.mark_moved();
    });
}

void Node3D::_place(const Transform& transform) {
    _local = transform;
    _local_stale = false;
    mark_moved();
}

void Node3D::set_transform(const Transform& transform) {
    _scale.reset();
    _place(transform);
}

void Node3D::set_position(const Vec3& position) { _place({transform().basis, position}); }
void Node3D::set_basis(const Basis& basis) { set_transform({basis, transform().origin}); }

Vec3 Node3D::scale() const {
    // Fetched before _scale is tested, because transform() may refresh a stale place and drop the
    // scale.
    const Basis& b = transform().basis;
    if (_scale) return *_scale;
    const float hand = transform().mirrored() ? -1.0f : 1.0f;
    return Vec3(glm::length(b[0]), glm::length(b[1]), glm::length(b[2])) * hand;
}

void Node3D::set_rotation(const Vec3& pitch_yaw_roll) {
    const Vec3 size = scale();
    const Basis turned = basis_from_euler(pitch_yaw_roll);
    _place({Basis(turned[0] * size.x, turned[1] * size.y, turned[2] * size.z), transform().origin});
    // Set after _place(), so the numbers stay exact however often the node turns.
    _scale = size;
}

void Node3D::set_scale(const Vec3& scale) {
    Basis b = orthonormalized(transform().basis);
    // Turning all three axes round flips the sign of the determinant and leaves a pure rotation to
    // be scaled.
    if (glm::determinant(b) < 0.0f) b = Basis(-b[0], -b[1], -b[2]);
    _place({Basis(b[0] * scale.x, b[1] * scale.y, b[2] * scale.z), transform().origin});
    // A scale of (-1, 2, 3) has a negative product and is remembered as (-1, -2, -3), just as
    // scale() would read it from the basis.
    _scale = glm::abs(scale) * (scale.x * scale.y * scale.z < 0 ? -1.0f : 1.0f);  // the side that a mirrored one reads
}

const Transform& Node3D::world_transform() const {
    if (_world_stale) {
        const Node3D* above = _top_level ? nullptr : parent3d();
        _world = above ? above->world_transform() * transform() : transform();
        _world_stale = false;
    }
    return _world;
}

void Node3D::set_world_transform(const Transform& world) {
    const Node3D* above = _top_level ? nullptr : parent3d();
    set_transform(above ? above->world_transform().inverse() * world : world);
}

void Node3D::set_world_position(const Vec3& position) { set_world_transform({world_transform().basis, position}); }

void Node3D::look_at(const Vec3& world_target, const Vec3& up) {
    set_world_transform(Transform::looking_at(world_position(), world_target, up));
}

void Node3D::set_top_level(bool on) {
    if (on == _top_level) return;
    _top_level = on;
    mark_moved();
}

// Nodes without a place are passed over here, and top level is not heeded. If root is not above
// the node, the product runs to the topmost parent.
Transform transform_below(const Node3D& node, const Node& root) {
    Transform product = node.transform();
    for (const Node* up = node.parent(); up && up != &root; up = up->parent()) {
        if (const Node3D* node3d = up->node3d()) product = node3d->transform() * product;
    }
    return product;
}

}  // namespace engine
