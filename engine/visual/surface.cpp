// What is done to the arrays of one surface.
#include <meshoptimizer.h>

#include <algorithm>
#include <numeric>

#include "engine/visual/mesh.h"

namespace engine {

namespace {

// Runs over the triangles of an index list, or of plain vertices in their order.
template <class Do>
void each_triangle(const Surface& surface, Do&& act) {
    const bool plain = surface.indices.empty();
    const size_t count = plain ? surface.positions.size() : surface.indices.size();
    const auto at = [&](size_t i) { return plain ? uint32_t(i) : surface.indices[i]; };
    if (surface.strip) {
        // Every second triangle of a strip runs the other way round, so its first two corners are
        // swapped to keep all fronts alike: 0, 1, 2, 3 gives (0, 1, 2) and (2, 1, 3).
        for (size_t i = 0; i + 2 < count; ++i)
            i % 2 ? act(at(i + 1), at(i), at(i + 2)) : act(at(i), at(i + 1), at(i + 2));
    } else {
        // One or two corners left over at the end make no triangle and are passed over.
        for (size_t i = 0; i + 2 < count; i += 3) act(at(i), at(i + 1), at(i + 2));
    }
}

// Joins an array that both, one or none of two surfaces have.
template <class T, class Map>
void join(std::vector<T>& mine, size_t my_count, const std::vector<T>& others, size_t other_count, const T& missing,
          Map&& map) {
    // An array that neither has stays empty. Otherwise the result has one entry for each vertex of
    // both, with missing for the side that lacks it: 3 vertices here without colors and 2 there
    // with them give three fillers, then two mapped values.
    if (mine.empty() && others.empty()) return;
    mine.resize(my_count, missing);
    mine.reserve(my_count + other_count);
    if (others.empty()) mine.resize(my_count + other_count, missing);
    for (const T& value : others) mine.push_back(map(value));
}

// Gives each vertex more places for bones; the new ones hold bone 0 at weight 0 and so pull
// nothing. From 4 to 8, the first weight of vertex 2 moves from place 8 to place 16. The count
// comes from positions, so this has to run before new positions are added.
void widen_weights(Surface& surface, int to) {
    const int from = surface.weights_per_vertex;
    if (from >= to) return;
    const size_t count = surface.positions.size();
    std::vector<uint16_t> bones(count * size_t(to), 0);
    std::vector<float> weights(count * size_t(to), 0.0f);
    for (size_t v = 0; v < count; ++v) {
        for (int i = 0; i < from; ++i) {
            bones[v * size_t(to) + size_t(i)] = surface.bones[v * size_t(from) + size_t(i)];
            weights[v * size_t(to) + size_t(i)] = surface.weights[v * size_t(from) + size_t(i)];
        }
    }
    surface.bones = std::move(bones), surface.weights = std::move(weights);
    surface.weights_per_vertex = to;
}

}  // namespace

size_t Surface::triangle_count() const {
    const size_t count = indices.empty() ? positions.size() : indices.size();
    // The max keeps the unsigned subtraction from wrapping below two vertices; 5 in a strip make 3
    // triangles.
    return strip ? std::max<size_t>(count, 2) - 2 : count / 3;
}

Aabb Surface::bounds() const {
    Aabb box = Aabb::empty();
    for (const Vec3& position : positions) box.add(position);
    return box;
}

// Name and material stay those of this surface. Bone numbers are joined unchanged, so both
// surfaces must mean the same skin.
void Surface::append(const Surface& other, const Transform& by) {
    if (other.positions.empty()) return;
    const size_t before = positions.size(), added = other.positions.size();
    // Lists of their own first: what follows only joins them.
    const auto listed = [](const Surface& surface) {
        std::vector<uint32_t> list;
        if (!surface.strip && !surface.indices.empty()) return surface.indices;
        list.reserve(surface.triangle_count() * 3);
        each_triangle(surface, [&](uint32_t a, uint32_t b, uint32_t c) { list.insert(list.end(), {a, b, c}); });
        return list;
    };
    std::vector<uint32_t> joined = listed(*this), others = listed(other);
    // A mirroring transform turns triangles inside out; swapping two corners turns their fronts
    // back.
    if (by.mirrored()) {
        for (size_t i = 0; i + 2 < others.size(); i += 3) std::swap(others[i + 1], others[i + 2]);
    }
    // The other's vertices will stand behind the ones here: with 100 before, its index 3 becomes
    // 103.
    for (const uint32_t index : others) joined.push_back(index + uint32_t(before));

    if (weights_per_vertex || other.weights_per_vertex) {
        const int width = std::max(weights_per_vertex, other.weights_per_vertex);
        widen_weights(*this, width);
        Surface wide;
        // Only the number of positions matters here: widen_weights sizes its arrays by it. The
        // copy is needed because other may not be changed.
        wide.positions.resize(added);
        wide.weights_per_vertex = other.weights_per_vertex, wide.bones = other.bones, wide.weights = other.weights;
        widen_weights(wide, width);
        bones.insert(bones.end(), wide.bones.begin(), wide.bones.end());
        weights.insert(weights.end(), wide.weights.begin(), wide.weights.end());
    }

    // Normals need the inverse transpose to stay upright on the surface under uneven scale.
    // Stretching x by 2 turns normal (1, 1, 0) into (0.5, 1, 0) and the tangent (1, -1, 0) into
    // (2, -1, 0), still at right angles. Tangents lie in the surface and take the basis itself.
    const Basis turned = glm::transpose(glm::inverse(by.basis));
    const auto same = [](const auto& value) { return value; };
    join(normals, before, other.normals, added, Vec3(0, 1, 0),
         [&](const Vec3& n) { return normalized_or(turned * n, n); });
    join(tangents, before, other.tangents, added, Vec4(1, 0, 0, 1),
         [&](const Vec4& t) { return Vec4(normalized_or(by.basis * Vec3(t), Vec3(t)), t.w); });
    join(uvs, before, other.uvs, added, Vec2(0.0f), same);
    join(colors, before, other.colors, added, Vec4(1.0f), same);
    for (const Vec3& position : other.positions) positions.push_back(by * position);
    for (Shape& shape : shapes) {
        // Shapes are matched by name. Where the other has none of that name, its vertices get
        // zeros and stay still when the shape is blended in.
        const auto theirs = std::find_if(other.shapes.begin(), other.shapes.end(),
                                         [&](const Shape& s) { return s.name == shape.name; });
        const bool found = theirs != other.shapes.end();
        join(shape.positions, before, found ? theirs->positions : std::vector<Vec3>(added), added, Vec3(0.0f),
             [&](const Vec3& p) { return by.basis * p; });
        join(shape.normals, before, found ? theirs->normals : std::vector<Vec3>(), added, Vec3(0.0f),
             [&](const Vec3& n) { return turned * n; });
    }
    indices = std::move(joined);
    strip = false;
    // The old lists know nothing of the added triangles.
    lods.clear();
}

void Surface::generate_normals() {
    normals.assign(positions.size(), Vec3(0.0f));
    each_triangle(*this, [&](uint32_t a, uint32_t b, uint32_t c) {
        // The cross product is as long as twice the triangle's area, so large triangles count for
        // more in the sum.
        const Vec3 area = glm::cross(positions[b] - positions[a], positions[c] - positions[a]);
        for (const uint32_t corner : {a, b, c}) normals[corner] += area;
    });
    // Vertices on no triangle, or whose sum cancels out, point up.
    for (Vec3& normal : normals) normal = normalized_or(normal, {0, 1, 0});
}

void Surface::generate_tangents() {
    tangents.clear();
    // Without one uv a vertex there is no direction to find, and the tangents stay empty.
    if (uvs.size() != positions.size()) return;
    if (normals.size() != positions.size()) generate_normals();
    std::vector<Vec3> along(positions.size(), Vec3(0.0f)), across(positions.size(), Vec3(0.0f));
    each_triangle(*this, [&](uint32_t a, uint32_t b, uint32_t c) {
        const Vec3 e1 = positions[b] - positions[a], e2 = positions[c] - positions[a];
        const Vec2 u1 = uvs[b] - uvs[a], u2 = uvs[c] - uvs[a];
        const float area = u1.x * u2.y - u2.x * u1.y;
        // A triangle without area in the picture would divide by nearly zero.
        if (std::abs(area) < 1e-12f) return;
        // Solves e1 = u * u1.x + v * u1.y and the same for e2: u and v are the ways in space along
        // which the picture's axes run. Edges (2, 0, 0) and (0, 1, 0) with uv steps (1, 0) and (0,
        // 1) give u = (2, 0, 0) and v = (0, 1, 0).
        const Vec3 u = (e1 * u2.y - e2 * u1.y) / area, v = (e2 * u1.x - e1 * u2.x) / area;
        // Every triangle counts by its size in space, not in the picture.
        const float size = glm::length(glm::cross(e1, e2));
        for (const uint32_t corner : {a, b, c}) {
            along[corner] += normalized_or(u, Vec3(0.0f)) * size;
            across[corner] += normalized_or(v, Vec3(0.0f)) * size;
        }
    });
    tangents.reserve(positions.size());
    for (size_t i = 0; i < positions.size(); ++i) {
        const Vec3& n = normals[i];
        // Takes out the part along the normal, so that both stand at right angles; where nothing
        // is left, one perpendicular is as good as another.
        const Vec3 t = normalized_or(along[i] - n * glm::dot(n, along[i]), any_perpendicular(n));
        // v runs down the picture, the normal map's green up.
        tangents.emplace_back(t, glm::dot(glm::cross(n, t), across[i]) > 0 ? -1.0f : 1.0f);
    }
}

// Vertices are equal only if all their arrays agree byte for byte, so a corner with two normals or
// two uvs remains two vertices. Strips are left as they are.
void Surface::weld() {
    const size_t count = positions.size();
    if (!count || strip) return;
    std::vector<meshopt_Stream> streams;
    const auto stream = [&](const auto& values, size_t per_vertex = 1) {
        using Value = typename std::decay_t<decltype(values)>::value_type;
        if (!values.empty()) streams.push_back({values.data(), sizeof(Value) * per_vertex, sizeof(Value) * per_vertex});
    };
    const auto width = size_t(weights_per_vertex);
    stream(positions), stream(normals), stream(tangents), stream(uvs), stream(colors), stream(bones, width),
        stream(weights, width);
    // Shapes count as well, or vertices that part when a shape is blended in would become one.
    for (const Shape& shape : shapes) stream(shape.positions), stream(shape.normals);

    const bool plain = indices.empty();
    const size_t index_count = plain ? count : indices.size();
    std::vector<uint32_t> remap(count);
    // remap gives the new place of each old vertex, and unique is how many remain. Two plain
    // triangles forming a square with matching values go from 6 vertices to 4.
    const size_t unique = meshopt_generateVertexRemapMulti(remap.data(), plain ? nullptr : indices.data(), index_count,
                                                           count, streams.data(), streams.size());
    std::vector<uint32_t> joined(index_count);
    meshopt_remapIndexBuffer(joined.data(), plain ? nullptr : indices.data(), index_count, remap.data());
    const auto move = [&](auto& values, size_t per_vertex = 1) {
        if (values.empty()) return;
        std::decay_t<decltype(values)> kept(unique * per_vertex);
        // Equal vertices write the same values to the same place, so their order does not matter.
        for (size_t v = 0; v < count; ++v) {
            if (remap[v] == ~0u) continue;  // on no triangle
            std::copy_n(values.begin() + ptrdiff_t(v * per_vertex), per_vertex,
                        kept.begin() + ptrdiff_t(remap[v] * per_vertex));
        }
        values = std::move(kept);
    };
    move(positions), move(normals), move(tangents), move(uvs), move(colors), move(bones, width), move(weights, width);
    for (Shape& shape : shapes) move(shape.positions), move(shape.normals);
    indices = std::move(joined);
    // Their indices still count the old vertices.
    lods.clear();
}

void Surface::generate_lods() {
    lods.clear();
    if (strip || triangle_count() < 64) return;
    std::vector<uint32_t> full = indices;
    if (full.empty()) {
        full.resize(positions.size());
        std::iota(full.begin(), full.end(), 0u);
    }
    size_t last = full.size();
    // Each list is made from the one before: quicker, and the small errors add up to an honest sum.
    const std::vector<uint32_t>* from = &full;
    float error_so_far = 0;
    for (const double share : {0.5, 0.25, 0.12, 0.05}) {
        // Cut down to whole triangles: 201 indices at 0.25 give 50, then 48.
        const size_t wanted = size_t(double(full.size()) * share) / 3 * 3;
        std::vector<uint32_t> list(from->size());
        float error = 0;
        // The simplifier may need room for as many indices as it is given, so the list starts at
        // that size and is then cut to what was written. It only picks among existing vertices,
        // which is why all lods can share the arrays.
        list.resize(meshopt_simplify(list.data(), from->data(), from->size(), &positions[0].x, positions.size(),
                                     sizeof(Vec3), wanted, 0.1f, 0, &error));
        // A list that saves less than a tenth is not worth keeping: after 300 indices, 271 or more
        // end the loop.
        if (list.size() < 3 || list.size() > last * 9 / 10) break;  // the form allows no less
        last = list.size();
        error_so_far += error;
        lods.push_back({error_so_far, std::move(list)});
        // Set anew after each push_back, because growing lods may move its entries.
        from = &lods.back().indices;
    }
}

}  // namespace engine
