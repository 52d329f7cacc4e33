/*
 * Sews and softens one skinned mesh in two passes, run in a fixed order by the node function at
 * the end. First triangles are taken out and put in by a table read from a resource, then bone
 * weights are spread from vertex to vertex. Both passes join vertices by rounded position, so
 * those split along a seam count as one. A table that does not fit leaves the triangles alone, and
 * the second pass still runs. Results are kept by mesh id, so further instances of a mesh only
 * look theirs up.
 */
#include "scripts/players/player_mesh_repair.h"

#include <algorithm>
#include <map>
#include <set>

#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/io/json.h"

using namespace engine;

namespace player_mesh_repair {

namespace {

constexpr const char* REPAIRED = "shirt_topology_repaired";  // mark of a shirt without open seams

// --- the table

std::vector<std::array<int, 3>> triples(const Json& list) {
    std::vector<std::array<int, 3>> made;
    for (const Json& triangle : list) {
        if (triangle.size() == 3)
            made.push_back(
                {int(json::whole(triangle[0])), int(json::whole(triangle[1])), int(json::whole(triangle[2]))});
    }
    return made;
}

const Patch& table() {
    // Read once, at the first call. A missing or unreadable resource gives an empty patch, whose
    // counts of 0 match no mesh that has vertices, so nothing is sewn.
    static const Patch kept = [] {
        Patch patch;
        const auto text = files::read_resource_text("assets/player/shirt_topology_patch.json");
        const auto stored = text ? json::parse(*text) : std::nullopt;
        if (!stored) return patch;
        patch.vertex_count = size_t(json::whole(json::at(*stored, "VERTEX_COUNT")));
        patch.index_count = size_t(json::whole(json::at(*stored, "INDEX_COUNT")));
        for (const Json& point : json::at(*stored, "POINTS")) {
            if (point.size() == 3)
                patch.points.emplace_back(json::real(point[0]), json::real(point[1]), json::real(point[2]));
        }
        patch.remove = triples(json::at(*stored, "REMOVE"));
        for (const Json& ring : json::at(*stored, "CENTERS")) {
            std::vector<int>& made = patch.centers.emplace_back();
            for (const Json& point : ring) made.push_back(int(json::whole(point)));
        }
        const Json& add = json::at(*stored, "ADD");  // a flat list
        for (size_t i = 0; i + 2 < add.size(); i += 3) {
            patch.add.push_back({int(json::whole(add[i])), int(json::whole(add[i + 1])), int(json::whole(add[i + 2]))});
        }
        return patch;
    }();
    return kept;
}

// --- vertices by place

using Place = std::array<int64_t, 3>;  // in hundredths of a millimetre

// Whole numbers make exact keys, where floats that differ in their last digits would not meet:
// 0.19 and 0.190001 m both give 19000.
Place place_of(const Vec3& point) {
    const auto round = [](float value) { return to_int(round_half_away(double(value) * 100000)); };
    return {round(point.x), round(point.y), round(point.z)};
}

using Corners = std::array<uint32_t, 3>;

// The same triangle, whichever way round and wherever it begins.
Corners sorted(Corners corners) {
    std::ranges::sort(corners);
    return corners;
}

// A vertex in the middle of others, hung on the bones that hold them most.
void add_middle(Surface& surface, const std::vector<uint32_t>& ring) {
    const float share = 1 / float(ring.size());
    Vec3 position(0.0f), normal(0.0f), along(0.0f);
    Vec2 uv(0.0f);
    std::map<uint16_t, float> held;
    const auto slots = size_t(surface.weights_per_vertex);
    for (const uint32_t vertex : ring) {
        position += surface.positions[vertex] * share;
        normal += surface.normals[vertex];
        if (!surface.uvs.empty()) uv += surface.uvs[vertex] * share;
        if (!surface.tangents.empty()) along += Vec3(surface.tangents[vertex]);
        // Weights are summed, not averaged: a ring of four whose weights each add up to 1 holds 4
        // in all, and the division by the total further down brings that back to 1.
        for (size_t slot = vertex * slots; slot < (vertex + 1) * slots; ++slot)
            held[surface.bones[slot]] += surface.weights[slot];
    }
    surface.positions.push_back(position);
    surface.normals.push_back(normalized_or(normal, {0, 0, 1}));
    if (!surface.uvs.empty()) surface.uvs.push_back(uv);
    // The fourth number of a tangent is a sign and cannot be averaged, so the first vertex of the
    // ring gives it.
    if (!surface.tangents.empty())
        surface.tangents.emplace_back(normalized_or(along, {1, 0, 0}), surface.tangents[ring.front()].w);

    std::vector<std::pair<uint16_t, float>> bones(held.begin(), held.end());
    std::ranges::stable_sort(bones, std::greater(), &std::pair<uint16_t, float>::second);
    // Every vertex has to fill the same number of slots. Too many bones lose the weakest; too few
    // are filled up with bone 0 at weight 0.
    bones.resize(slots);
    float total = 0;
    for (const auto& [bone, weight] : bones) total += weight;
    for (const auto& [bone, weight] : bones) {
        surface.bones.push_back(bone);
        surface.weights.push_back(weight / std::max(total, 0.00001f));
    }
}

// Triangles may name both kinds of points, rings only the given ones: with 10 points and 2
// centers, 0 to 11 and 0 to 9. `repaired` relies on this, as it indexes by these numbers without
// further checks, and a ring's share needs a ring that is not empty.
bool known_points(const Patch& patch) {
    const int count = int(patch.points.size() + patch.centers.size());
    const auto known = [&](int point) { return point >= 0 && point < count; };
    const auto all_known = [&](const auto& list) { return std::ranges::all_of(list, known); };
    return std::ranges::all_of(patch.remove, all_known) && std::ranges::all_of(patch.add, all_known) &&
           std::ranges::all_of(patch.centers, [&](const std::vector<int>& ring) {
               return !ring.empty() && std::ranges::all_of(ring, [&](int point) {
                   return point >= 0 && point < int(patch.points.size());
               });
           });
}

// --- the hold under the arms

// How deep in the hollow under an arm a point lies, at rest: 0 on the chest, the flank and the hem of the sleeve.
float under_arm(const Vec3& at) {
    // Three factors from 0 to 1 are multiplied: low enough, far enough out, and not far down the
    // sleeve. At x 0.18, y 1.36 `top` is 1.42 and the point lies 0.036 m down the arm, so the
    // result is 1; at x 0.12 the second factor is 0, and with it the whole.
    constexpr Vec2 SHOULDER(0.19f, 1.425f), ALONG(0.748f, -0.663f);  // the upper arm
    const float side = std::abs(at.x), down_the_arm = glm::dot(Vec2(side, at.y) - SHOULDER, ALONG);
    const double top = lerp(1.42, 1.355, smoothstep(0.19, 0.22, side));  // a sleeve must keep over its arm
    return float(smoothstep(top, top - 0.05, at.y) * smoothstep(0.13, 0.17, side) *
                 smoothstep(0.135, 0.09, down_the_arm));
}

// A place of the cloth, whose vertices are held alike.
struct Spot {
    float ease = 0;           // a round: how much of its hold it takes from the spots beside it
    std::vector<float> hold;  // by each bone
    std::set<size_t> beside;
};

// Every spot reads the holds as they stood before the round, so the order of the list does not
// matter. Spots with ease 0 never change and act as a fixed edge. A hold of 1 among neighbours
// that average 0.5 becomes 0.55 at ease 0.9.
void ease(std::vector<Spot>& spots) {
    std::vector<std::vector<float>> before;
    for (const Spot& spot : spots) before.push_back(spot.hold);
    for (Spot& spot : spots) {
        if (spot.ease <= 0 || spot.beside.empty()) continue;
        for (size_t bone = 0; bone < spot.hold.size(); ++bone) {
            float around = 0;
            for (const size_t other : spot.beside) around += before[other][bone];
            spot.hold[bone] = lerp(spot.hold[bone], around / float(spot.beside.size()), spot.ease);
        }
    }
}

// Hangs a vertex on the bones that hold it most.
void hang(Surface& surface, size_t vertex, const std::vector<float>& hold) {
    // Easing may spread a hold over more bones than a vertex has slots, so the weakest are dropped
    // and the rest scaled to a sum of 1 again.
    const auto slots = size_t(surface.weights_per_vertex);
    std::vector<std::pair<float, uint16_t>> most;
    for (size_t bone = 0; bone < hold.size(); ++bone) most.emplace_back(hold[bone], uint16_t(bone));
    std::ranges::stable_sort(most, std::greater(), &std::pair<float, uint16_t>::first);
    most.resize(slots);
    float total = 0;
    for (const auto& [weight, bone] : most) total += weight;
    for (size_t i = 0; i < slots; ++i) {
        surface.bones[vertex * slots + i] = most[i].second;
        surface.weights[vertex * slots + i] = most[i].first / std::max(total, 0.00001f);
    }
}

}  // namespace

// Checks the whole table against the mesh before it copies, so each early return hands back the
// very mesh that came in. `vertex` turns a point of the patch into a vertex, `canonical` turns a
// vertex into the first one at its place; this makes the two comparable.
std::shared_ptr<Mesh> repaired(const std::shared_ptr<Mesh>& shirt, const Patch& patch) {
    const Surface& source = shirt->surfaces.front();
    if (source.positions.size() != patch.vertex_count || source.indices.size() != patch.index_count ||
        !known_points(patch)) {
        log_warning("Garment topology changed: skipping version-specific seam repair.");
        return shirt;
    }
    if (patch.remove.empty() && patch.add.empty()) return shirt;  // sewn shut

    std::map<Place, uint32_t> first_at;
    std::vector<uint32_t> canonical;  // of each vertex, the first one at its place
    for (uint32_t i = 0; i < source.positions.size(); ++i)
        canonical.push_back(first_at.try_emplace(place_of(source.positions[i]), i).first->second);
    std::vector<uint32_t> vertex;  // of each point
    for (const Vec3& point : patch.points) {
        const auto found = first_at.find(place_of(point));
        if (found == first_at.end()) {
            log_warning("Garment positions changed: skipping seam repair.");
            return shirt;
        }
        vertex.push_back(found->second);
    }

    const auto made = shirt->copy();
    made->name = "Uniform_Shirt_closed_seams";
    Surface& closed = made->surfaces.front();
    closed.shapes.clear();
    // New vertices go behind the old ones, so old indices stay valid. Each middle takes the next
    // point number, and its index has to be noted before the list grows.
    for (const std::vector<int>& ring : patch.centers) {
        std::vector<uint32_t> around;
        for (const int point : ring) around.push_back(vertex[size_t(point)]);
        vertex.push_back(uint32_t(closed.positions.size()));
        add_middle(closed, around);
    }
    const auto mapped = [&](const std::array<int, 3>& points) {
        return Corners{vertex[size_t(points[0])], vertex[size_t(points[1])], vertex[size_t(points[2])]};
    };
    std::set<Corners> removed;
    for (const auto& triangle : patch.remove) removed.insert(sorted(mapped(triangle)));

    // Which side of a triangle its normals say is out: above 0 the front.
    const auto facing = [&](const Corners& c, const Vec3& normal) {
        const auto& at = closed.positions;
        return glm::dot(glm::cross(at[c[1]] - at[c[0]], at[c[2]] - at[c[0]]), normal);
    };
    // The first triangle shows whether this mesh winds with its normals or against them. Added
    // triangles whose side disagrees get two corners swapped, or they would face the other way
    // than the rest.
    const Corners first = {source.indices[0], source.indices[1], source.indices[2]};
    const bool flipped = facing(first, source.normals[first[0]]) < 0;

    closed.indices.clear();
    // Compared by sorted first vertices, a triangle is found even if it uses a twin from the other
    // side of a seam. What stays keeps its own corners, with their own normals and uvs.
    for (size_t i = 0; i + 2 < source.indices.size(); i += 3) {
        const uint32_t* corner = &source.indices[i];
        if (!removed.contains(sorted({canonical[corner[0]], canonical[corner[1]], canonical[corner[2]]}))) {
            closed.indices.insert(closed.indices.end(), corner, corner + 3);
        }
    }
    for (const auto& triangle : patch.add) {
        Corners corners = mapped(triangle);
        const float side =
            facing(corners, closed.normals[corners[0]] + closed.normals[corners[1]] + closed.normals[corners[2]]);
        if (flipped ? side > 0 : side < 0) std::swap(corners[1], corners[2]);
        closed.indices.insert(closed.indices.end(), corners.begin(), corners.end());
    }
    closed.generate_lods();
    return made;
}

// Gives each place one list of weights, evens the lists out along triangle edges and writes them
// back. Vertices of one place get equal weights, so the eased cloth cannot part there. Each round
// carries weight one edge further.
std::shared_ptr<Mesh> eased(const std::shared_ptr<Mesh>& shirt) {
    constexpr int ROUNDS = 40;
    const Surface& source = shirt->surfaces.front();
    if (source.bones.empty() || source.indices.empty()) return shirt;
    const auto slots = size_t(source.weights_per_vertex);
    const size_t bones = size_t(std::ranges::max(source.bones)) + 1;

    std::map<Place, size_t> places;
    std::vector<size_t> spot_of;  // each vertex
    std::vector<Spot> spots;
    for (size_t vertex = 0; vertex < source.positions.size(); ++vertex) {
        const Vec3& at = source.positions[vertex];
        // A new place gets the next free number, equal to the count of spots, and goes on to make
        // its spot; a known place has a lower number and is skipped. So the first vertex at a
        // place decides its hold.
        spot_of.push_back(places.try_emplace(place_of(at), spots.size()).first->second);
        if (spot_of.back() < spots.size()) continue;
        Spot& spot = spots.emplace_back(Spot{0.9f * under_arm(at), std::vector<float>(bones), {}});
        for (size_t slot = vertex * slots; slot < (vertex + 1) * slots; ++slot)
            spot.hold[source.bones[slot]] += source.weights[slot];
    }
    for (size_t i = 0; i + 2 < source.indices.size(); i += 3) {
        for (size_t corner = 0; corner < 3; ++corner) {
            const size_t one = spot_of[source.indices[i + corner]],
                         other = spot_of[source.indices[i + (corner + 1) % 3]];
            spots[one].beside.insert(other);
            spots[other].beside.insert(one);
        }
    }
    for (int round = 0; round < ROUNDS; ++round) ease(spots);

    const auto made = shirt->copy();
    for (size_t vertex = 0; vertex < spot_of.size(); ++vertex) {
        const Spot& spot = spots[spot_of[vertex]];
        if (spot.ease > 0) hang(made->surfaces.front(), vertex, spot.hold);
    }
    return made;
}

void apply(Node& model) {
    auto* shirt = model.find_first<MeshInstance>("Uniform_Shirt");
    if (!shirt || !shirt->mesh || shirt->marks.get<bool>(REPAIRED) || shirt->mesh->surfaces.size() != 1) return;
    static std::map<uint64_t, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& closed = cache[shirt->mesh->id()];
    // Seams close before the easing, so that weight also flows across the added triangles. A mesh
    // that came back unsewn is kept too, so a table that does not fit warns once a mesh, not once
    // a player.
    if (!closed) closed = eased(repaired(shirt->mesh, table()));
    shirt->mesh = closed;
    shirt->marks.set(REPAIRED, true);
}

}  // namespace player_mesh_repair
