// What stops bodies that walk: boxes turned about the vertical, and round mounds. They never move. A capsule that
// stands upright asks each shape how far away it is; that is all the collision there is.
#pragma once

#include <optional>

#include "engine/scene/node3d.h"

namespace engine {

// Upright. Metres, world frame.
struct Capsule {
    Vec3 foot{0.0f};      // lowest point
    float radius = 0.32f;
    float height = 1.8f;  // in all
};

struct Contact {
    float distance;  // surface to surface; negative inside
    Vec3 normal;     // from the shape towards the capsule
};

class StaticShape : public Node3D {
public:
    using Node3D::Node3D;
    uint32_t layers = 1;
    // Nothing where it is farther away than reach.
    virtual std::optional<Contact> contact(const Capsule& capsule, float reach) const = 0;
    void on_enter_tree() override { join_group("static_shapes"); }
};

// Round its own middle. Of its turns only the one about the vertical counts.
class BoxShape : public StaticShape {
public:
    explicit BoxShape(const Vec3& box_size = Vec3(1.0f)) : size(box_size) {}
    Vec3 size;
    std::optional<Contact> contact(const Capsule& capsule, float reach) const override;
};

// A round hill: flat within top_radius, falling evenly to the rim, upright below it. The node stands in its middle.
class MoundShape : public StaticShape {
public:
    float top_radius = 1, rim_radius = 2;        // m
    float top = 0.25f, rim = 0, bottom = -0.2f;  // heights above the node, m
    std::optional<Contact> contact(const Capsule& capsule, float reach) const override;
};

}  // namespace engine
