/*
 * Moves an upright capsule among the static shapes, using nothing but the distance and normal that
 * each shape reports. Both ways of moving first gather the shapes within range and then ask only
 * those. Walking goes in short steps, is pushed out of what it enters and may at last be drawn
 * down to the floor; floating advances by the free distance and stops at the first hit.
 */
#include "engine/physics/character_body.h"

#include <algorithm>

#include "engine/scene/tree.h"

namespace engine {

constexpr float TOUCH = 1e-4f;  // m: nearer than this counts as touching

CharacterBody::Shapes CharacterBody::near_shapes(const Vec3& motion) const {
    Shapes near;
    if (!tree()) return near;
    // Must cover the whole move and the snap after it, as the list is not renewed: a motion of 0.1
    // m with the default sizes gives 0.1 + 0.3 + 0.32 = 0.72 m.
    const float reach = glm::length(motion) + floor_snap + radius;
    for (const Node* node : tree()->group("static_shapes")) {
        // The cast is unchecked, so nothing but a StaticShape may join this group.
        const auto* shape = static_cast<const StaticShape*>(node);
        if ((shape->layers & hits) && shape->contact(capsule(world_position()), reach)) near.push_back(shape);
    }
    return near;
}

void CharacterBody::move_and_slide(double dt) {
    Vec3 motion = velocity * float(dt);
    const Shapes shapes = near_shapes(motion);
    const bool was_on_floor = _on_floor;
    _on_floor = false;
    Vec3 at = world_position();
    // Short steps, so that nothing thinner than the body is jumped over.
    const int steps = std::max(1, int(std::ceil(glm::length(motion) / (radius * 0.5f))));
    // With a radius of 0.32 a step is at most 0.16 m, so 1 m takes 7 steps. A body at rest still
    // takes one, which pushes it out and finds its floor again.
    motion /= float(steps);
    for (int step = 0; step < steps; ++step) {
        at += motion;
        push_out(shapes, at, motion);
    }
    // Only for a body that walked off its floor: one that rises or was already falling is not
    // pulled down.
    if (floor_snap > 0 && velocity.y <= 0 && was_on_floor && !_on_floor) snap_to_floor(shapes, at);
    set_world_position(at);
}

// Each round cures the deepest contact only, because leaving one shape can lead into another.
// Changes to motion reach the caller and so steer the steps that remain.
void CharacterBody::push_out(const Shapes& shapes, Vec3& at, Vec3& motion) {
    for (int round = 0; round < 6; ++round) {
        Contact hit{-TOUCH, {}};
        for (const StaticShape* shape : shapes) {
            const auto contact = shape->contact(capsule(at), 0.0f);
            if (contact && contact->distance < hit.distance) hit = *contact;
        }
        if (hit.distance >= -TOUCH) return;
        if (hit.normal.y >= floor_y()) {
            // The distance is negative here. A depth of 0.04 m on a slope whose normal.y is 0.8
            // lifts the body by 0.05 m.
            at.y -= hit.distance / hit.normal.y;  // straight up, or one would creep down every slope
            velocity.y = std::max(velocity.y, 0.0f);
            motion.y = std::max(motion.y, 0.0f);
            _on_floor = true;
            continue;
        }
        // A steep face is a wall: it pushes sideways, so that nobody climbs it.
        const Vec3 normal = hit.normal.y > 0 ? normalized_or({hit.normal.x, 0, hit.normal.z}, hit.normal) : hit.normal;
        at -= normal * hit.distance;
        if (glm::dot(velocity, normal) < 0) velocity = slide(velocity, normal);
        if (glm::dot(motion, normal) < 0) motion = slide(motion, normal);
    }
}

void CharacterBody::snap_to_floor(const Shapes& shapes, Vec3& at) {
    float drop = 0;
    for (int round = 0; round < 12; ++round) {
        // Stands for no floor: its distance alone exceeds floor_snap, so the first round gives up
        // and the body stays where it was.
        Contact floor{floor_snap + 1, {0, 1, 0}};
        for (const StaticShape* shape : shapes) {
            const auto contact = shape->contact(capsule(at - Vec3(0, drop, 0)), floor_snap);
            if (contact && contact->normal.y >= floor_y() && contact->distance < floor.distance) floor = *contact;
        }
        // Goes down by the height at which a plane with this normal would be met, then measures
        // again from there, since the shape may curve or end before that.
        drop += floor.distance / floor.normal.y;
        if (drop > floor_snap) return;
        if (std::abs(floor.distance) > TOUCH) continue;
        at.y -= drop;
        _on_floor = true;
        return;
    }
}

// A motion of zero returns before the division by its length. If the rounds run out first, the
// body stays as far as it got and no hit is returned.
std::optional<Vec3> CharacterBody::move_until_hit(const Vec3& motion) {
    const float length = glm::length(motion);
    if (length == 0) return std::nullopt;
    const Shapes shapes = near_shapes(motion);
    const Vec3 way = motion / length, from = world_position();
    std::optional<Vec3> hit;
    float gone = 0;
    // As far as the nearest shape is away one can always go without asking again.
    for (int round = 0; round < 64 && gone < length && !hit; ++round) {
        float free = length - gone;
        for (const StaticShape* shape : shapes) {
            const auto contact = shape->contact(capsule(from + way * gone), free);
            // A shape that the motion leaves or runs along does not stop it, so a touching body
            // can get away.
            if (!contact || glm::dot(way, contact->normal) >= 0) continue;
            if (contact->distance <= TOUCH) hit = contact->normal;
            free = std::min(free, std::max(contact->distance, 0.0f));
        }
        gone += hit ? 0.0f : free;
    }
    set_world_position(from + way * std::min(gone, length));
    return hit;
}

}  // namespace engine
