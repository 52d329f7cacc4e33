/*
 * Measures the skin round a limb with rays and moves the vertices of a ring-shaped mesh in or out
 * to suit, so that it lies close and bends with the same bones. round_limb runs the steps in
 * order: skin_near gathers triangles in the ring's space, feel_round samples them into a Sleeve,
 * fill_gaps and even_out mend the samples, and laid writes the mesh. If some direction meets no
 * skin, the ring is just moved to its place, as on_bone does with stiff props. Results stay in
 * caches and are handed out shared, so changing one changes it for whoever else wears it.
 */
#include "scripts/players/gear_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "engine/core/text.h"
#include "scripts/players/derived_meshes.h"
#include "scripts/players/gear_meshes.h"
#include "scripts/players/look_layers.h"

using namespace engine;
using look_layers::Layer;

namespace gear_fit {

namespace {

// 24 directions lie 15 degrees apart. Twelve rows 1 cm apart reach 11 cm above the ring's lowest
// point; anything higher takes the values of the last row.
constexpr int ROUND = 24, MOST_HIGH = 12;      // places where the skin is felt
constexpr float APART = 0.01f, REACH = 0.13f;  // m: between two of them along the limb; farthest from its middle

struct Corner {
    Vec3 at;                                   // in the ring's space
    Vec3 shares{0.0f};                         // of its bones
};
using Triangle = std::array<Corner, 3>;

// Which of them carries a bone: the nearest one above it, else the first.
size_t carrier(const Skeleton& skeleton, int bone, const Bones& bones) {
    // Climbs towards the root until a name matches: with Forearm and Hand asked for, a finger
    // below the hand counts as Hand, while an upper arm finds no match and falls to 0, Forearm. A
    // negative index skips the loop and gets 0 too.
    for (; bone >= 0; bone = skeleton.bone_parent(bone)) {
        const auto found = std::ranges::find(bones, skeleton.bone_name(bone));
        if (found != bones.end()) return size_t(found - bones.begin());
    }
    return 0;
}

// The skin about the ring.
std::vector<Triangle> skin_near(const Skeleton& skeleton, std::span<const MeshInstance* const> skins,
                                const Transform& place, float low, float high, const Bones& bones) {
    std::vector<Triangle> near;
    // Takes world points through skeleton space into the ring's own space, where y runs along the
    // limb and rays can be cast level.
    const Transform to_ring = place.inverse() * skeleton.world_transform().inverse();
    for (const MeshInstance* instance : skins) {
        // Measures the look below the gear layer, so that a mesh put on by gear does not change
        // the fit.
        const look_layers::Look whole = look_layers::below(*instance, Layer::gear);
        const Transform moved = to_ring * instance->world_transform();
        std::vector<size_t> carriers;
        // Entry i belongs to bind i, because the surfaces name their bones by bind number.
        for (size_t i = 0; i < whole.skin->binds.size(); ++i)
            carriers.push_back(carrier(skeleton, skeleton.find_bone(gear_meshes::bind_name(*instance, int(i))), bones));
        for (const Surface& surface : whole.mesh->surfaces) {
            const auto slots = size_t(surface.weights_per_vertex);
            std::vector<Corner> corners(surface.positions.size());
            for (size_t v = 0; v < corners.size(); ++v) {
                corners[v].at = moved * surface.positions[v];
                // Weights with the same carrier add up. Forearm 0.2, Hand 0.3 and a finger 0.5
                // become shares 0.2, 0.8 and 0 for a ring on Forearm and Hand. A weight whose
                // number has no bind is dropped.
                for (size_t i = v * slots; i < (v + 1) * slots; ++i) {
                    if (surface.bones[i] < carriers.size())
                        corners[v].shares[int(carriers[surface.bones[i]])] += surface.weights[i];
                }
            }
            // One spacing of slack at both ends, since the top row of rays can lie above the ring.
            // Sideways the limit is 19.5 cm, more than a ray's reach, because a ray may hit a
            // triangle well inside its corners.
            const auto close = [&](const Corner& corner) {
                return corner.at.y > low - APART && corner.at.y < high + APART &&
                       std::hypot(corner.at.x, corner.at.z) < 1.5f * REACH;
            };
            for (size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
                const Triangle triangle{corners[surface.indices[i]], corners[surface.indices[i + 1]],
                                        corners[surface.indices[i + 2]]};
                if (std::ranges::any_of(triangle, close)) near.push_back(triangle);
            }
        }
    }
    return near;
}

struct Felt {
    float radius = -1;                         // m from the middle; below 0: no skin there
    Vec3 shares{1, 0, 0};
};

// Where the skin lies that way from the middle of the limb.
Felt feel(const std::vector<Triangle>& skin, const Vec3& middle, const Vec3& way) {
    Felt felt;
    for (const Triangle& triangle : skin) {
        // Solves for the point where the ray meets the triangle's plane: u and v are the shares of
        // corners 1 and 2, far the distance, in metres as long as way has length 1.
        const Vec3 a = triangle[1].at - triangle[0].at, b = triangle[2].at - triangle[0].at, p = glm::cross(way, b);
        const float size = glm::dot(a, p);
        // Near zero the ray runs along the triangle or the triangle has no area, and the divisions
        // below would blow up. The sign is not looked at, so a triangle counts whichever way it
        // faces.
        if (std::abs(size) < 1e-12f) continue;
        const Vec3 from = middle - triangle[0].at, q = glm::cross(from, a);
        const float u = glm::dot(from, p) / size, v = glm::dot(way, q) / size, far = glm::dot(b, q) / size;
        if (u < 0 || v < 0 || u + v > 1 || far < 0.005f || far > REACH) continue;
        // Of several hits the nearest to the middle stays.
        if (felt.radius >= 0 && felt.radius < far) continue;
        // Corner 0 gets what the others leave: u = 0.25 and v = 0.25 mix the shares as 0.5, 0.25
        // and 0.25.
        felt = {far, triangle[0].shares * (1 - u - v) + triangle[1].shares * u + triangle[2].shares * v};
    }
    return felt;
}

struct Sleeve {                                // the skin round the limb, as felt
    float low;
    Vec2 middle;
    int high;
    std::array<std::array<Felt, ROUND>, MOST_HIGH> felt;

    Felt at(const Vec3& point) const {
        // Adding ROUND keeps turn positive, so int() rounds down. A point at -90 degrees gives -6
        // + 24 = 18, the place felt at 270 degrees; the wrap for 24 and above happens in cell.
        const float turn = std::atan2(point.z - middle.y, point.x - middle.x) / float(TAU) * ROUND + ROUND,
                    up = clamp((point.y - low) / APART, 0.0f, float(high - 1));
        // The row stops one short of the last, so that there is one above to mix with: with 5 rows
        // and up = 4, row is 3 and t is 1.
        const int side = int(turn), row = std::min(int(up), std::max(0, high - 2));
        const float s = turn - float(side), t = up - float(row);
        const auto mix = [&](auto Felt::*what) {
            const auto cell = [&](int r, int k) {
                return felt[size_t(std::min(r, high - 1))][size_t(k % ROUND)].*what;
            };
            return (cell(row, side) * (1 - s) + cell(row, side + 1) * s) * (1 - t) +
                   (cell(row + 1, side) * (1 - s) + cell(row + 1, side + 1) * s) * t;
        };
        return {mix(&Felt::radius), mix(&Felt::shares)};
    }
};

// Where the skin ends, or has a hole, the next place along the limb stands in.
bool fill_gaps(Sleeve& sleeve) {
    for (int side = 0; side < ROUND; ++side) {
        const auto cell = [&](int row) -> Felt& { return sleeve.felt[size_t(row)][size_t(side)]; };
        int known = 0;
        while (known < sleeve.high && cell(known).radius < 0) ++known;
        // A direction without skin in any row cannot be filled from its own column, and round_limb
        // then gives up the fit.
        if (known == sleeve.high) return false;
        // Runs downwards so that each row copies one already filled: with known = 2, row 1 takes
        // row 2, then row 0 takes row 1.
        for (int row = known; row-- > 0;) cell(row) = cell(row + 1);
        for (int row = known; row < sleeve.high; ++row) {
            if (cell(row).radius < 0) cell(row) = cell(row - 1);
        }
    }
    return true;
}

Sleeve feel_round(const std::vector<Triangle>& skin, const Aabb& box, const Vec2& middle) {
    // A ring 3.5 cm high gets 3 + 2 = 5 rows, from 0 to 4 cm, so the last one clears its top. Two
    // is the least that Sleeve::at can mix.
    Sleeve sleeve{box.low.y, middle, std::clamp(int(box.size().y / APART) + 2, 2, MOST_HIGH), {}};
    for (int row = 0; row < sleeve.high; ++row) {
        for (int side = 0; side < ROUND; ++side) {
            const double turn = TAU * side / ROUND;
            sleeve.felt[size_t(row)][size_t(side)] = feel(skin, {middle.x, box.low.y + float(row) * APART, middle.y},
                                                          {std::cos(turn), 0, std::sin(turn)});
        }
    }
    return sleeve;
}

// Sinews and creases do not show through.
void even_out(Sleeve& sleeve) {
    // Raises dents and leaves bumps alone, so the ring is not drawn into the skin. A place at 26
    // mm between two at 30 mm becomes 13 + 15 = 28 mm in the first pass.
    for (int pass = 0; pass < 2; ++pass) {
        for (auto& row : sleeve.felt) {
            const auto felt = row;
            for (size_t side = 0; side < ROUND; ++side) {
                const float beside = felt[(side + 1) % ROUND].radius + felt[(side + ROUND - 1) % ROUND].radius;
                row[side].radius = std::max(felt[side].radius, 0.5f * felt[side].radius + 0.25f * beside);
            }
        }
    }
}

// Moved there, with room for its weights.
std::shared_ptr<Mesh> moved(const Mesh& prop, const Transform& place) {
    auto mesh = std::make_shared<Mesh>();
    mesh->name = prop.name;
    for (const Surface& own : prop.surfaces) {
        Surface& surface = mesh->surfaces.emplace_back();
        surface.append(own, place);
        surface.name = own.name;
        surface.material = own.material;
        surface.weights_per_vertex = 4;
        surface.bones.assign(4 * surface.positions.size(), 0);
        surface.weights.assign(4 * surface.positions.size(), 0);
        // Full weight on bind 0 makes the mesh stiff. laid overwrites the first three slots; the
        // fourth keeps weight 0.
        for (size_t v = 0; v < surface.positions.size(); ++v) surface.weights[4 * v] = 1;
    }
    return mesh;
}

std::shared_ptr<Mesh> laid(const Ring& ring, const Sleeve& sleeve, const Transform& place) {
    const auto mesh = moved(*ring.mesh, place);
    for (size_t i = 0; i < mesh->surfaces.size(); ++i) {
        Surface& surface = mesh->surfaces[i];
        for (size_t v = 0; v < surface.positions.size(); ++v) {
            const Vec3 point = ring.mesh->surfaces[i].positions[v];
            const Vec2 out = Vec2(point.x, point.z) - ring.middle;
            const Felt under = sleeve.at(point);
            // made is the radius, in this vertex's direction, of the ellipse the ring was made
            // for. With half axis 30 mm, skin at 33 mm and 3 mm between, wider is 36 / 30 = 1.2,
            // and a vertex at 35 mm goes to 42 mm. Height along the limb stays.
            const float made = glm::length(out) / std::max(1e-6f, glm::length(out / ring.made_for)),
                        wider = std::min(ring.widest, (under.radius + ring.over) / made);
            surface.positions[v] = place * Vec3(ring.middle.x + out.x * wider, point.y, ring.middle.y + out.y * wider);
            for (size_t k = 0; k < 3; ++k) {
                surface.bones[4 * v + k] = uint16_t(k);
                surface.weights[4 * v + k] = under.shares[int(k)];
            }
        }
    }
    return mesh;
}

std::string text_of(const Transform& place) {
    std::string text;
    for (const Vec3& part : {place.basis[0], place.basis[1], place.basis[2], place.origin})
        text += format(" %.4f %.4f %.4f", double(part.x), double(part.y), double(part.z));
    return text;
}

std::string text_of(uint64_t id) { return " " + std::to_string(id); }

}  // namespace

// Gives null if a named bone is missing, which callers turn into an empty Fitted. The key holds
// names, indices and rest poses, so bodies with the same rest share a skin and a reshaped one gets
// its own.
std::shared_ptr<Skin> skin_on(const Skeleton& skeleton, std::span<const std::string> bones, const Transform& place) {
    Skin skin;
    std::string key = text_of(place);
    for (const std::string& bone : bones) {
        if (bone.empty()) break;
        const int at = skeleton.find_bone(bone);
        if (at < 0) return nullptr;
        // Takes a vertex into the bone's space at rest; with the bone at rest the product gives
        // back place, so the mesh lies where it was put.
        skin.binds.push_back({bone, at, skeleton.global_rest(at).inverse() * place});
        key += bone + std::to_string(at) + text_of(skeleton.global_rest(at));
    }
    static std::map<std::string, std::shared_ptr<Skin>> cache;
    std::shared_ptr<Skin>& kept = cache[key];
    if (!kept) kept = std::make_shared<Skin>(std::move(skin));
    return kept;
}

Fitted round_limb(const Skeleton& skeleton, std::span<const MeshInstance* const> skins, const Ring& ring,
                  const Transform& place, const Bones& bones) {
    const auto skin = skin_on(skeleton, bones);
    if (!skin) return {};
    // The ids of the skin meshes join this key below, so another body mesh is measured anew.
    std::string key = text_of(ring.mesh->id()) + text_of(place) + format(" %.4f", double(ring.over));
    static DerivedMeshes<std::string> cache;
    DerivedMeshes<std::string>::Sources sources{ring.mesh};
    for (const MeshInstance* instance : skins) {
        sources.push_back(look_layers::below(*instance, Layer::gear).mesh);
        key += text_of(sources.back()->id());
    }
    const auto mesh = cache.get(key, sources, [&] {
        const Aabb box = ring.mesh->bounds();
        const auto near = skin_near(skeleton, skins, place, box.low.y, box.high.y, bones);
        Sleeve sleeve = feel_round(near, box, ring.middle);
        const bool skin_all_round = fill_gaps(sleeve);
        even_out(sleeve);
        return skin_all_round ? laid(ring, sleeve, place) : moved(*ring.mesh, place);
    });
    return {mesh, skin};
}

Fitted on_bone(const Skeleton& skeleton, const std::shared_ptr<Mesh>& prop, const Transform& place,
               const std::string& bone) {
    const auto skin = skin_on(skeleton, std::span(&bone, 1));
    if (!skin) return {};
    static std::map<std::string, std::shared_ptr<Mesh>> cache;
    // The bone is not part of the key: moved hangs everything on bind 0, and the skin alone says
    // which bone that is.
    std::shared_ptr<Mesh>& mesh = cache[text_of(prop->id()) + text_of(place)];
    if (!mesh) mesh = moved(*prop, place);
    return {mesh, skin};
}

}  // namespace gear_fit
