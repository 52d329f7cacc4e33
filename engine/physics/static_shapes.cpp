/*
 * Tells how far an upright capsule is from a box or a mound, and which way leads out. Both shapes
 * reduce the capsule to its axis, find the nearest place on their own surface and take the radius
 * off that distance. If the axis is inside the shape, the result is negative and the normal
 * belongs to the shortest way out among those the shape offers.
 */
#include "engine/physics/static_shapes.h"

#include <algorithm>
#include <array>

namespace engine {

namespace {

// The capsule's axis: an upright segment.
struct Axis {
    Vec3 middle;
    float half;
};

// A capsule of 1.8 m with radius 0.32 has a half axis of 0.9 - 0.32 = 0.58 m. One lower than two
// radii gets an axis of length 0 and acts as a ball round its middle.
Axis axis_of(const Capsule& capsule) {
    return {capsule.foot + Vec3(0, capsule.height * 0.5f, 0), std::max(capsule.height * 0.5f - capsule.radius, 0.0f)};
}

}  // namespace

std::optional<Contact> BoxShape::contact(const Capsule& capsule, float reach) const {
    const Transform& frame = world_transform();
    const Axis axis = axis_of(capsule);
    // Flattened and set to length 1, so tilt and scale of the node do not count; the fallback
    // serves a box whose x axis stands upright.
    const Vec3 x = normalized_or(Vec3(frame.basis[0].x, 0, frame.basis[0].z), {1, 0, 0});
    const Vec3 z(-x.z, 0, x.x);
    const Vec3 to = axis.middle - frame.origin, half = size * 0.5f;
    const float along = glm::dot(to, x), across = glm::dot(to, z);

    // Gaps between the ends of the axis and the box's top and underside; where both are negative
    // the heights overlap and only the sideways distance is left.
    const float above = to.y - axis.half - half.y, below = -half.y - (to.y + axis.half);
    const float rise = above > 0 ? above : below > 0 ? -below : 0.0f;
    const Vec3 away =
        x * (along - clamp(along, -half.x, half.x)) + z * (across - clamp(across, -half.z, half.z)) + Vec3(0, rise, 0);
    // At almost no length there is no direction to divide out, so such an axis counts as inside.
    if (const float length = glm::length(away); length > 1e-6f) {
        if (length - capsule.radius > reach) return std::nullopt;
        return Contact{length - capsule.radius, away / length};
    }
    // The axis itself is inside: out by the shortest way.
    const std::array<std::pair<float, Vec3>, 5> ways{{{half.x - along, x},
                                                      {half.x + along, -x},
                                                      {half.z - across, z},
                                                      {half.z + across, -z},
                                                      {-above, Vec3(0, 1, 0)}}};
    // The underside is not among the ways, so nobody is pushed down through a box.
    const auto& way =
        *std::min_element(ways.begin(), ways.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    return Contact{-way.first - capsule.radius, way.second};
}

std::optional<Contact> MoundShape::contact(const Capsule& capsule, float reach) const {
    const Axis axis = axis_of(capsule);
    const Vec3 to = axis.middle - world_position();
    const float distance = std::hypot(to.x, to.z);
    // Compares with the widest part only, to spare far mounds the rest.
    if (distance - rim_radius - capsule.radius > reach) return std::nullopt;
    const Vec3 out = distance > 1e-5f ? Vec3(to.x / distance, 0, to.z / distance) : Vec3(1, 0, 0);
    const float low = to.y - axis.half, high = to.y + axis.half;

    // Everything happens in the upright plane through both axes: the outline of the hill, from the middle of its top
    // outwards and down, against an upright segment at `distance`.
    const std::array<Vec2, 4> outline{Vec2(0, top), Vec2(top_radius, top), Vec2(rim_radius, rim),
                                      Vec2(rim_radius, bottom)};
    // Needs rim_radius greater than top_radius. The defaults give (0 - 0.25) / (2 - 1) = -0.25, so
    // at distance 1.5 the surface lies at 0.125.
    const float slope = (rim - top) / (rim_radius - top_radius);
    const float surface = top + slope * std::max(distance - top_radius, 0.0f);
    const bool inside = distance < rim_radius && low < surface && high > bottom;
    float best = 1e9f;
    Vec2 way(0, 1);
    for (size_t i = 0; i + 1 < outline.size(); ++i) {
        const Vec2 start = outline[i], edge = outline[i + 1] - start;
        // The outline runs outwards and down, so this turn of the edge points out of the hill: up
        // on the top, sideways on the rim.
        const Vec2 normal = glm::normalize(Vec2(-edge.y, edge.x));
        Vec2 point(distance, inside ? low : clamp(start.y + edge.y * 0.5f, low, high)), on = start;
        for (int round = 0; round < 3; ++round) {  // to and fro between both lines settles on the nearest pair
            on = start + edge * clamp(glm::dot(point - start, edge) / glm::dot(edge, edge), 0.0f, 1.0f);
            // Inside, the point stays at the axis's lower end, whose depth is what counts; outside
            // it slides along the axis towards the edge.
            if (!inside) point.y = clamp(on.y, low, high);
        }
        const float length = glm::length(point - on);
        if (length >= best) continue;
        best = length;
        // Inside, the line from edge to point leads into the hill, and at no length it leads
        // nowhere; the edge's normal serves for both.
        way = inside || length < 1e-5f ? normal : (point - on) / length;
    }
    const float gap = (inside ? -best : best) - capsule.radius;
    if (gap > reach) return std::nullopt;
    // Turns the plane's way back into the world: its x runs along out, its y upwards.
    return Contact{gap, normalized_or(out * way.x + Vec3(0, way.y, 0), {0, 1, 0})};
}

}  // namespace engine
