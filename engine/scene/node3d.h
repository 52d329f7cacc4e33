// A node with a place in space. Transforms are full matrices (they may mirror); the world transform is right in the
// line after any change, in or out of a tree.
#pragma once

#include <optional>

#include "engine/scene/node.h"

namespace engine {

class Node3D : public Node {
public:
    using Node::Node;
    Node3D* node3d() override { return this; }
    using Node::node3d;

    const Transform& transform() const {
        if (_local_stale) {
            refresh_local();
            _scale.reset();
        }
        return _local;
    }
    void set_transform(const Transform& transform);
    const Vec3& position() const { return transform().origin; }
    void set_position(const Vec3& position);
    void set_basis(const Basis& basis);
    Vec3 rotation() const { return euler_from_basis(transform().basis); }  // pitch, yaw, roll
    void set_rotation(const Vec3& pitch_yaw_roll);                         // keeps the scale
    Vec3 scale() const;
    void set_scale(const Vec3& scale);

    const Transform& world_transform() const;
    void set_world_transform(const Transform& transform);
    Vec3 world_position() const { return world_transform().origin; }
    void set_world_position(const Vec3& position);
    void look_at(const Vec3& world_target, const Vec3& up = {0, 1, 0});  // -z towards it
    Vec3 to_world(const Vec3& local_point) const { return world_transform() * local_point; }
    Vec3 to_local(const Vec3& world_point) const { return world_transform().inverse() * world_point; }

    // In world coordinates, whatever the parents do.
    void set_top_level(bool on);
    bool top_level() const { return _top_level; }

    bool visible = true;
    bool visible_self() const override { return visible; }

protected:
    // For nodes whose place follows from something else (a bone): called before the place is read.
    virtual void refresh_local() const { _local_stale = false; }
    void mark_moved() const;  // this one's and every lower world transform is to be worked out anew
    void parent_changed() override { mark_moved(); }
    mutable Transform _local;
    mutable bool _local_stale = false;

private:
    Node3D* parent3d() const;
    void _place(const Transform& transform);  // keeps the scale
    // As it was given: read from the basis anew at each turn, it would gather rounding for as long as the node lives.
    mutable std::optional<Vec3> _scale;
    mutable Transform _world;
    mutable bool _world_stale = true;
    bool _top_level = false;
};

// Product of the local transforms from the node up to the given root, the root's own left out.
Transform transform_below(const Node3D& node, const Node& root);

}  // namespace engine
