/*
 * Turns simple shapes into triangles and sorts them into one surface a batch key. The flat shapes
 * pass through triangle and the round ones through round_quad, and both end in add, which drops
 * slivers, derives texture coordinates and asks stream for the surface to append to. commit_to or
 * as_mesh then finishes the surfaces, moves them out and empties the builder. Sector settings have
 * to stand before the first shape, as the wedge is chosen while a triangle is added.
 */
#include "scripts/ballpark/mesh_builder.h"

#include <algorithm>
#include <array>

using namespace engine;

// Finds or opens the surface for a key, with "#" and the wedge number appended where the key is
// cut into wedges. The reference holds until the next call, since a new batch may move the whole
// vector; _places therefore keeps indices, not pointers.
Surface& MeshBuilder::stream(std::string_view key, const Vec3& middle) {
    std::string batch(key);
    if (sectors > 0 && std::find(sector_keys.begin(), sector_keys.end(), key) != sector_keys.end()) {
        const double angle = std::atan2(middle.x - sector_origin.x, middle.z - sector_origin.z);
        // With 8 sectors a middle straight along +z has angle 0 and falls in wedge 4. Straight
        // along -z the angle can be +PI, which gives 8; the remainder below brings it back to
        // wedge 0.
        const int sector = int(std::floor((angle + PI) / TAU * sectors));
        batch += "#" + std::to_string(((sector % sectors) + sectors) % sectors);
    }
    const auto [at, is_new] = _places.try_emplace(batch, _streams.size());
    if (is_new) _streams.emplace_back(batch, Surface());
    return _streams[at->second].second;
}

void MeshBuilder::triangle(std::string_view key, Vec3 a, Vec3 b, Vec3 c, Vec3 normal, const Color& tint) {
    // Squared length, so the limit is about 0.32. The cross product points to the side from which
    // a, b, c run counter-clockwise; a triangle without area falls back to straight up and is
    // dropped in add.
    if (glm::dot(normal, normal) < 0.1f) normal = normalized_or(glm::cross(b - a, c - a), {0, 1, 0});
    add(key, {{{a, normal}, {b, normal}, {c, normal}}}, normal, tint);
}

void MeshBuilder::add(std::string_view key, const std::array<Corner, 3>& corners, const Vec3& facing,
                      const Color& tint) {
    const auto& [a, b, c] = corners;
    const Vec3 across = glm::cross(b.place - a.place, c.place - a.place);
    // The cross product is twice the area: anything below about 5e-6 square metres is left out and
    // not counted. Ellipsoids rely on this at their poles.
    if (glm::dot(across, across) < 1e-10f) return;
    Surface& surface = stream(key, (a.place + b.place + c.place) / 3.0f);
    for (const auto& [p, normal] : corners) {
        surface.positions.push_back(p);
        surface.normals.push_back(normal);
        surface.colors.push_back(tint.vec4());
        // Texture coordinates are the position itself, seen along the main direction of facing, so
        // a pattern runs on unbroken between neighbouring pieces that face alike.
        surface.uvs.push_back(std::abs(facing.y) > 0.5f                  ? Vec2(p.x, p.z)
                              : std::abs(facing.z) >= std::abs(facing.x) ? Vec2(p.x, p.y)
                                                                         : Vec2(p.z, p.y));
    }
    ++triangle_count;
}

void MeshBuilder::quad(std::string_view key, Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 normal, const Color& tint) {
    triangle(key, a, b, c, normal, tint);
    triangle(key, a, c, d, normal, tint);
}

void MeshBuilder::round_quad(std::string_view key, const Corner& a, const Corner& b, const Corner& c, const Corner& d,
                             const Color& tint) {
    // Both halves share one facing; with one each, they could take different texture projections
    // and show a seam along the diagonal.
    const Vec3 facing = normalized_or(a.normal + b.normal + c.normal + d.normal, a.normal);
    add(key, {a, b, c}, facing, tint);
    add(key, {a, c, d}, facing, tint);
}

void MeshBuilder::box(std::string_view key, Vec3 center, Vec3 size, double yaw, const Color& tint) {
    static constexpr std::array<std::array<int, 3>, 8> corners{{{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1},
                                                                {-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}}};
    struct Face {
        std::array<size_t, 4> corners;
        Vec3 normal;
    };
    static const std::array<Face, 6> faces{{{{0, 3, 2, 1}, {0, 0, -1}},
                                            {{4, 5, 6, 7}, {0, 0, 1}},
                                            {{0, 4, 7, 3}, {-1, 0, 0}},
                                            {{1, 2, 6, 5}, {1, 0, 0}},
                                            {{3, 7, 6, 2}, {0, 1, 0}},
                                            {{0, 1, 5, 4}, {0, -1, 0}}}};
    const Basis turn = turn_y(yaw);
    const auto corner = [&](size_t i) {
        // The signs of the corner table times half the size, turned about the centre, so size is
        // the full extent.
        return center + turn * (Vec3(corners[i][0], corners[i][1], corners[i][2]) * size * 0.5f);
    };
    for (const Face& face : faces) {
        quad(key, corner(face.corners[0]), corner(face.corners[1]), corner(face.corners[2]), corner(face.corners[3]),
             turn * face.normal, tint);
    }
}

void MeshBuilder::beam(std::string_view key, Vec3 a, Vec3 b, double radius, int sides, const Color& tint) {
    const Vec3 axis = normalized_or(b - a, {0, 1, 0});
    // A nearly upright beam takes x as its reference, because the cross product of its axis with y
    // would shrink towards zero and could not be normalised.
    const Vec3 reference = std::abs(axis.y) > 0.95f ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
    const Vec3 u = glm::normalize(glm::cross(axis, reference)), v = glm::normalize(glm::cross(axis, u));
    const auto rim = [&](int i) {
        const double t = TAU * i / sides;
        return u * float(std::cos(t)) + v * float(std::sin(t));
    };
    const float r = float(radius);
    for (int i = 0; i < sides; ++i) {
        const Vec3 w0 = rim(i), w1 = rim(i + 1);
        // Each side is flat, with the normal halfway between its two rims. Six sides give 12
        // triangles for the mantle and 6 for each end, 24 in all.
        quad(key, a + r * w0, a + r * w1, b + r * w1, b + r * w0, glm::normalize(w0 + w1), tint);
        triangle(key, a, a + r * w1, a + r * w0, -axis, tint);
        triangle(key, b, b + r * w0, b + r * w1, axis, tint);
    }
}

void MeshBuilder::ellipsoid(std::string_view key, Vec3 center, Vec3 size, const Color& tint, int rings, int sides) {
    const auto corner = [&](int ring, int side) -> Corner {
        const double p = PI * ring / rings, t = TAU * side / sides;
        const Vec3 out(DVec3(std::sin(p) * std::cos(t), std::cos(p), std::sin(p) * std::sin(t)));
        // Dividing by the size tilts the normal to suit a squashed shape: for size (2, 1, 2) the
        // direction (0.71, 0.71, 0) becomes (0.45, 0.89, 0). No part of the size may be zero.
        return {center + out * size * 0.5f, glm::normalize(out / size)};
    };
    for (int j = 0; j < rings; ++j) {
        for (int i = 0; i < sides; ++i) {
            // At the poles two corners coincide and add drops that half, so 5 rings of 8 sides
            // leave 64 triangles instead of 80.
            round_quad(key, corner(j, i), corner(j, i + 1), corner(j + 1, i + 1), corner(j + 1, i), tint);
        }
    }
}

void MeshBuilder::finish(const std::string& key, Surface& surface) const {
    surface.name = key;
    surface.weld();
    if (!materials) return;
    // The wedge suffix is cut off for the lookup: "roof#3" takes the material of "roof". A key
    // that the table lacks keeps the surface's default.
    const auto at = materials->find(key.substr(0, key.find('#')));
    if (at != materials->end()) surface.material = at->second;
}

void MeshBuilder::commit_to(Node& parent, const std::string& label) {
    for (auto& [key, surface] : _streams) {
        finish(key, surface);
        std::string name = label + "_" + key;
        if (const size_t mark = name.find('#'); mark != std::string::npos) name.replace(mark, 1, "_s");
        parent.make<MeshInstance>(name, Mesh::of(std::move(surface)));
    }
    // Both go together: an index left in _places would point past the emptied list when the
    // builder is filled again.
    _streams.clear();
    _places.clear();
}

std::shared_ptr<Mesh> MeshBuilder::as_mesh() {
    auto mesh = std::make_shared<Mesh>();
    for (auto& [key, surface] : _streams) {
        finish(key, surface);
        mesh->surfaces.push_back(std::move(surface));
    }
    _streams.clear();
    _places.clear();
    return mesh;
}
