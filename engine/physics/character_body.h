// A body that walks: an upright capsule that is moved by its owner, slides along what it hits and keeps its feet on the
// floor. Gravity, speed and everything else are the owner's.
#pragma once

#include <vector>

#include "engine/physics/static_shapes.h"

namespace engine {

class CharacterBody : public Node3D {
public:
    using Node3D::Node3D;

    float radius = 0.32f, height = 1.8f;    // m
    float foot = 0;                         // height of the capsule's lowest point above the node, m
    uint32_t hits = 1;                      // layers of the shapes that stop it
    float floor_snap = 0.3f;                // m: follows a floor that falls away by less; 0 in a jump
    double steepest_floor = 48 * PI / 180;  // steeper is a wall

    Vec3 velocity{0.0f};                    // m/s, world
    bool on_floor() const { return _on_floor; }
    void leave_floor() { _on_floor = false; }  // put elsewhere, he falls until he is on one

    // Moves by velocity * dt and leaves in velocity what the hits let through.
    void move_and_slide(double dt);
    // For bodies that float: goes as far as it can; the normal of what stopped it, if anything did.
    std::optional<Vec3> move_until_hit(const Vec3& motion);

private:
    using Shapes = std::vector<const StaticShape*>;
    Capsule capsule(const Vec3& at) const { return {at + Vec3(0, foot, 0), radius, height}; }
    Shapes near_shapes(const Vec3& motion) const;
    void push_out(const Shapes& shapes, Vec3& at, Vec3& motion);
    void snap_to_floor(const Shapes& shapes, Vec3& at);
    float floor_y() const { return float(std::cos(steepest_floor)); }

    bool _on_floor = false;
};

}  // namespace engine
