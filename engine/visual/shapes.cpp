/*
 * Builds simple forms as indexed triangle surfaces with normals and uvs. Flat faces go through
 * add_quad; round walls are laid out row by row from the top and then joined by add_net, which
 * relies on exactly that order of vertices. Neighbouring faces do not share vertices at hard
 * edges, because each side needs its own normal there. Triangles are wound counter-clockwise seen
 * from the front.
 */
#include <array>

#include "engine/visual/mesh.h"

namespace engine::shapes {

namespace {

void add_vertex(Surface& surface, const Vec3& position, const Vec3& normal, const Vec2& uv) {
    surface.positions.push_back(position);
    surface.normals.push_back(normal);
    surface.uvs.push_back(uv);
}

// Corners around the middle; right x up is the normal.
void add_quad(Surface& surface, const Vec3& middle, const Vec3& right, const Vec3& up) {
    // Taken before the corners are added: the indices below count from here, so a surface can hold
    // several quads.
    const uint32_t first = uint32_t(surface.positions.size());
    const Vec3 normal = glm::normalize(glm::cross(right, up));
    // right and up are half edges, so the corners lie at plus and minus one of each. The picture's
    // v runs down: the upper corners get v = 0, the lower ones 1.
    for (const Vec2 corner : {Vec2(-1, -1), Vec2(1, -1), Vec2(1, 1), Vec2(-1, 1)}) {
        add_vertex(surface, middle + right * corner.x + up * corner.y, normal,
                   {0.5f + corner.x * 0.5f, 0.5f - corner.y * 0.5f});
    }
    for (const uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) surface.indices.push_back(first + corner);
}

// A net of rows (counted down) and columns (counted round against the clock seen from above), columns + 1 vertices a
// row.
void add_net(Surface& surface, uint32_t first, int columns, int rows) {
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            // a lies in the upper row and b right below it. With 24 columns a row has 25 vertices,
            // so a = 0 gives b = 25, and the first square becomes (0, 25, 1) and (1, 25, 26).
            const uint32_t a = first + uint32_t(row * (columns + 1) + column), b = a + uint32_t(columns + 1);
            for (const uint32_t corner : {a, b, a + 1, a + 1, b, b + 1}) surface.indices.push_back(corner);
        }
    }
}

// Unit vector of a column, from +z over +x.
Vec2 around(int column, int columns) {
    // x is the sine and y, used as z by the callers, the cosine: column 0 of 4 is (0, 1), column 1
    // is (1, 0).
    const double angle = TAU * column / columns;
    return {float(std::sin(angle)), float(std::cos(angle))};
}

}  // namespace

Surface box(const Vec3& size) {
    Surface surface;
    const Vec3 h = size * 0.5f;
    const std::array<std::pair<Vec3, Vec3>, 6> faces{{{{0, 0, -1}, {0, 1, 0}},
                                                      {{0, 0, 1}, {0, 1, 0}},
                                                      {{1, 0, 0}, {0, 0, -1}},
                                                      {{1, 0, 0}, {0, 0, 1}},
                                                      {{1, 0, 0}, {0, 1, 0}},
                                                      {{-1, 0, 0}, {0, 1, 0}}}};
    // right x up is the face's outward axis; times h it becomes the face's middle. For size (2, 4,
    // 6) the first face sits at (1, 0, 0) with half edges of 3 along z and 2 along y.
    for (const auto& [right, up] : faces) add_quad(surface, glm::cross(right, up) * h, right * h, up * h);
    return surface;
}

Surface sphere(float radius, int segments, int rings) {
    Surface surface;
    // rings counts the rows between the poles, which are rows of their own: 12 rings make 14 rows
    // and 13 bands.
    for (int row = 0; row <= rings + 1; ++row) {
        const double down = PI * row / (rings + 1);
        // The last column repeats the place of the first, because u is 1 there and 0 at the start.
        for (int column = 0; column <= segments; ++column) {
            const Vec2 side = around(column, segments) * float(std::sin(down));
            const Vec3 normal(side.x, float(std::cos(down)), side.y);
            add_vertex(surface, normal * radius, normal,
                       {float(column) / float(segments), float(row) / float(rings + 1)});
        }
    }
    add_net(surface, 0, segments, rings + 1);
    return surface;
}

Surface cylinder(float top_radius, float bottom_radius, float height, int segments, int rings, bool caps) {
    Surface surface;
    // The wall's normal leans up where the form narrows towards the top: radii 0 and 1 at height 1
    // give slope 1, that is 45 degrees.
    const float slope = height > 0 ? (bottom_radius - top_radius) / height : 0.0f;
    // At least one band, or share below would divide by zero.
    rings = std::max(rings, 1);
    for (int row = 0; row <= rings; ++row) {
        const float share = float(row) / float(rings), radius = top_radius + (bottom_radius - top_radius) * share;
        for (int column = 0; column <= segments; ++column) {
            const Vec2 side = around(column, segments);
            add_vertex(surface, {side.x * radius, height * (0.5f - share), side.y * radius},
                       glm::normalize(Vec3(side.x, slope, side.y)), {float(column) / float(segments), share});
        }
    }
    add_net(surface, 0, segments, rings);
    for (const float end : {1.0f, -1.0f}) {
        const float radius = end > 0 ? top_radius : bottom_radius;
        // The tip of a cone has no cap.
        if (!caps || radius <= 0) continue;
        const uint32_t middle = uint32_t(surface.positions.size());
        const Vec3 normal(0, end, 0);
        add_vertex(surface, normal * (height * 0.5f), normal, {0.5f, 0.5f});
        for (int column = 0; column <= segments; ++column) {
            const Vec2 side = around(column, segments);
            // The factor end flips v on the lower cap, so that its picture is not mirrored when
            // seen from below.
            add_vertex(surface, Vec3(side.x * radius, height * 0.5f * end, side.y * radius), normal,
                       Vec2(0.5f) + side * Vec2(0.5f, 0.5f * end));
        }
        for (uint32_t i = 1; i <= uint32_t(segments); ++i) {
            const uint32_t a = middle + i, b = a + 1;
            // Columns run counter-clockwise seen from above, so the lower cap swaps a and b to
            // face down.
            for (const uint32_t corner : {middle, end > 0 ? a : b, end > 0 ? b : a}) surface.indices.push_back(corner);
        }
    }
    return surface;
}

Surface flat_quad(float width, float depth) {
    Surface surface;
    // up points to -z, which makes right x up point to +y.
    add_quad(surface, Vec3(0.0f), {width * 0.5f, 0, 0}, {0, 0, -depth * 0.5f});
    return surface;
}

Surface upright_quad(float width, float height) {
    Surface surface;
    add_quad(surface, Vec3(0.0f), {width * 0.5f, 0, 0}, {0, height * 0.5f, 0});
    return surface;
}

}  // namespace engine::shapes
