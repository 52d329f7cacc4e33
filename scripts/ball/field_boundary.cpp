/*
 * Bounds positions by a polygon drawn from ball_physics::wall_radius and moved inwards by a
 * margin. clamp_position lets points well inside through on their distance alone and sends only
 * those near the wall to the polygon; move_position and pickup_root build on it. inset_polygon
 * keeps the polygons in static storage without a lock, one for each margin, and rebuilds them when
 * the wall changes, so calls belong on one thread.
 */
#include "scripts/ball/field_boundary.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/batting_physics.h"

using engine::DVec2;
using engine::DVec3;

namespace field_boundary {
namespace {

constexpr int CORNERS = 180;  // every two degrees round home plate
using Polygon = std::vector<DVec2>;

DVec2 nearest_on_edge(const DVec2& p, const DVec2& a, const DVec2& b) {
    // Borrows the search in space by laying the plane's y on z at height 0.
    const DVec3 nearest = batting_physics::closest({p.x, 0.0, p.y}, {a.x, 0.0, a.y}, {b.x, 0.0, b.y}).p;
    return {nearest.x, nearest.z};
}

// Of the closed outline. The first edge wins a tie.
DVec2 nearest_on(const Polygon& outline, const DVec2& p) {
    DVec2 best(0.0);
    double least = std::numeric_limits<double>::infinity();
    for (size_t i = 0; i < outline.size(); ++i) {
        const DVec2 point = nearest_on_edge(p, outline[i], outline[(i + 1) % outline.size()]);
        const DVec2 apart = point - p;
        const double squared = glm::dot(apart, apart);
        if (squared < least) {
            least = squared;
            best = point;
        }
    }
    return best;
}

bool contains(const Polygon& outline, const DVec2& p) {
    bool inside = false;
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
        const DVec2 &a = outline[i], &b = outline[j];
        // Counts the edges crossed by a ray towards +x; an odd count means inside. The first test
        // also rules out level edges, on which the division would fail.
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
    }
    return inside;
}

Polygon wall_polygon() {
    Polygon wall(CORNERS);
    for (int i = 0; i < CORNERS; ++i) {
        // Starts on the left field line and turns clockwise seen from above, the order on which
        // shrunk relies for its inward normals.
        const double angle = (-45.0 + 2.0 * i) * engine::PI / 180.0;
        const DVec2 direction(std::sin(angle), -std::cos(angle));
        wall[size_t(i)] = direction * ball_physics::wall_radius(direction.x, direction.y);
    }
    return wall;
}

// Every edge moved inwards by the margin, corners where neighbours meet. Corners that the shrinking swallowed fall out;
// where nothing is left the wall itself stands.
Polygon shrunk(const Polygon& wall, double margin) {
    Polygon inset;
    for (size_t i = 0; i < wall.size(); ++i) {
        const DVec2& corner = wall[i];
        const DVec2 in = glm::normalize(corner - wall[(i + wall.size() - 1) % wall.size()]);
        const DVec2 out = glm::normalize(wall[(i + 1) % wall.size()] - corner);
        // The corners run clockwise seen from above (x right, z down the page), so inside lies on this hand.
        const DVec2 in_normal(-in.y, in.x), out_normal(-out.y, out.x);
        // One plus the cosine of the turn between the edges. On a straight wall it is 2 and the
        // corner moves by the margin; at a right angle it is 1 and the corner moves by the margin
        // along both normals.
        const double meeting = 1.0 + glm::dot(in_normal, out_normal);
        // The wall nearly doubles back here, and the division would throw the corner far away.
        if (meeting < 0.01) continue;
        const DVec2 moved = corner + (in_normal + out_normal) * (margin / meeting);
        // A corner may clear its own two edges and still come too near another, so it is measured
        // against the whole wall.
        const bool clear = glm::distance(moved, nearest_on(wall, moved)) > margin - 1e-6;
        if (clear && contains(wall, moved)) inset.push_back(moved);
    }
    return inset.size() < 3 ? wall : inset;
}

// The reference holds until a call finds another wall and clears the map; adding other margins
// does not disturb it.
const Polygon& inset_polygon(double margin) {
    // The wall in four directions tells the parks apart.
    using Signature = std::array<double, 4>;
    static Signature built_for{};
    static Polygon wall;
    static std::map<int64_t, Polygon> insets;  // by margin in mm
    const Signature signature = {ball_physics::wall_radius(0, -1), ball_physics::wall_radius(1, -1),
                                 ball_physics::wall_radius(1, 0), ball_physics::wall_radius(0, 1)};
    if (signature != built_for) {
        built_for = signature;
        wall = wall_polygon();
        insets.clear();
    }
    // Whole millimetres make a dependable key, 300 for 0.3 m. Margins below half a millimetre,
    // negative ones too, use the wall itself.
    const int64_t key = std::llround(std::max(0.0, margin) * 1000.0);
    const auto [entry, is_new] = insets.try_emplace(key);
    if (is_new) entry->second = key > 0 ? shrunk(wall, double(key) / 1000.0) : wall;
    return entry->second;
}

}  // namespace

DVec3 clamp_position(const DVec3& point, double margin) {
    if (!engine::is_finite(point)) return DVec3(0.0);
    const double distance = std::hypot(point.x, point.z);
    // The spare metre covers edges that cut inside the curve and a margin measured square to the
    // wall instead of along the radius. With the wall at 100 m and margin 0.3, points short of
    // 98.7 m pass.
    if (distance < ball_physics::wall_radius(point.x, point.z) - margin - 1.0) return point;
    const Polygon& inset = inset_polygon(margin);
    const DVec2 at(point.x, point.z);
    if (contains(inset, at)) return point;
    const DVec2 edge = nearest_on(inset, at);
    // A millimetre towards home plate, so that the result does not lie on the edge itself, where
    // contains could go either way.
    const DVec2 inside = edge - glm::normalize(edge) * 0.001;
    return {inside.x, point.y, inside.y};
}

DVec3 move_position(const DVec3& from, const DVec3& requested, double margin) {
    // The start is brought inside first, then the full step is added and its end brought inside.
    // Only the end is checked, not the way there.
    return clamp_position(clamp_position(from, margin) + (requested - from), margin);
}

DVec3 pickup_root(const DVec3&, const DVec3& proposed) {
    DVec3 root = clamp_position(proposed);
    // Read after the clamp, since the ground height belongs to the final spot.
    root.y = ball_physics::ground_height(root.x, root.z);
    return root;
}

}  // namespace field_boundary
