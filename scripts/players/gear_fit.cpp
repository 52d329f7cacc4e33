#include "scripts/players/gear_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <tuple>

#include "scripts/players/gear_meshes.h"
#include "scripts/players/look_layers.h"

using namespace engine;

namespace gear_fit {

namespace {

constexpr int ROUND = 24, MOST_HIGH = 12;      // places where the skin is felt
constexpr float APART = 0.01f, REACH = 0.13f;  // m: between two of them along the limb; farthest from its middle

struct Corner {
    Vec3 at;                                   // in the ring's space
    float upper;                               // share of the upper bone
};
using Triangle = std::array<Corner, 3>;

bool hangs_on(const Skeleton& skeleton, int bone, int upper) {
    while (bone >= 0 && bone != upper) bone = skeleton.bone_parent(bone);
    return bone >= 0;
}

// The skin about the ring.
std::vector<Triangle> skin_near(const Skeleton& skeleton, std::span<const MeshInstance* const> skins,
                                const Transform& place, float low, float high, int upper) {
    std::vector<Triangle> near;
    const Transform to_ring = place.inverse() * skeleton.world_transform().inverse();
    for (const MeshInstance* instance : skins) {
        const look_layers::Look whole = look_layers::below(*instance, look_layers::Layer::gear);
        const Transform moved = to_ring * instance->world_transform();
        std::vector<bool> of_upper;
        for (size_t i = 0; i < whole.skin->binds.size(); ++i) {
            const std::string bone = gear_meshes::bind_name(*instance, int(i));
            of_upper.push_back(hangs_on(skeleton, skeleton.find_bone(bone), upper));
        }
        for (const Surface& surface : whole.mesh->surfaces) {
            const auto slots = size_t(surface.weights_per_vertex);
            std::vector<Corner> corners(surface.positions.size());
            for (size_t v = 0; v < corners.size(); ++v) {
                corners[v] = {moved * surface.positions[v], 0};
                for (size_t i = v * slots; i < (v + 1) * slots; ++i) {
                    if (surface.bones[i] < of_upper.size() && of_upper[surface.bones[i]])
                        corners[v].upper += surface.weights[i];
                }
            }
            const auto close = [&](const Corner& corner) {
                return corner.at.y > low - APART && corner.at.y < high + APART &&
                       std::hypot(corner.at.x, corner.at.z) < REACH;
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
    float radius = -1, upper = 0;              // m from the middle; below 0: no skin there
};

// Where the skin lies that way from the middle of the limb.
Felt feel(const std::vector<Triangle>& skin, const Vec3& middle, const Vec3& way) {
    Felt felt;
    for (const Triangle& triangle : skin) {
        const Vec3 a = triangle[1].at - triangle[0].at, b = triangle[2].at - triangle[0].at, p = glm::cross(way, b);
        const float size = glm::dot(a, p);
        if (std::abs(size) < 1e-12f) continue;
        const Vec3 from = middle - triangle[0].at, q = glm::cross(from, a);
        const float u = glm::dot(from, p) / size, v = glm::dot(way, q) / size, far = glm::dot(b, q) / size;
        if (u < 0 || v < 0 || u + v > 1 || far < 0.005f || far > REACH) continue;
        if (felt.radius >= 0 && felt.radius < far) continue;
        felt = {far, triangle[0].upper * (1 - u - v) + triangle[1].upper * u + triangle[2].upper * v};
    }
    return felt;
}

struct Sleeve {                                // the skin round the limb, as felt
    float low, off_axis;
    int high;
    std::array<std::array<Felt, ROUND>, MOST_HIGH> felt;

    Felt at(const Vec3& point) const {
        const float turn = std::atan2(point.z, point.x - off_axis) / float(TAU) * ROUND + ROUND,
                    up = clamp((point.y - low) / APART, 0.0f, float(high - 1));
        const int side = int(turn), row = std::min(int(up), std::max(0, high - 2));
        const float s = turn - float(side), t = up - float(row);
        const auto mix = [&](float Felt::*what) {
            const auto cell = [&](int r, int k) { return felt[size_t(std::min(r, high - 1))][size_t(k % ROUND)].*what; };
            return (cell(row, side) * (1 - s) + cell(row, side + 1) * s) * (1 - t) +
                   (cell(row + 1, side) * (1 - s) + cell(row + 1, side + 1) * s) * t;
        };
        return {mix(&Felt::radius), mix(&Felt::upper)};
    }
};

// Where the skin ends, or has a hole, the next place along the limb stands in.
bool fill_gaps(Sleeve& sleeve) {
    for (int side = 0; side < ROUND; ++side) {
        const auto cell = [&](int row) -> Felt& { return sleeve.felt[size_t(row)][size_t(side)]; };
        int known = 0;
        while (known < sleeve.high && cell(known).radius < 0) ++known;
        if (known == sleeve.high) return false;
        for (int row = known; row-- > 0;) cell(row) = cell(row + 1);
        for (int row = known; row < sleeve.high; ++row) {
            if (cell(row).radius < 0) cell(row) = cell(row - 1);
        }
    }
    return true;
}

std::shared_ptr<Mesh> laid(const Skeleton& skeleton, std::span<const MeshInstance* const> skins, const Ring& ring,
                           const Transform& place, int upper) {
    const Aabb box = ring.mesh->bounds();
    Sleeve sleeve{box.low.y, ring.off_axis, std::clamp(int(box.size().y / APART) + 2, 2, MOST_HIGH), {}};
    const std::vector<Triangle> skin = skin_near(skeleton, skins, place, box.low.y, box.high.y, upper);
    for (int row = 0; row < sleeve.high; ++row) {
        for (int side = 0; side < ROUND; ++side) {
            const double turn = TAU * side / ROUND;
            sleeve.felt[size_t(row)][size_t(side)] = feel(skin, {ring.off_axis, box.low.y + float(row) * APART, 0},
                                                          {std::cos(turn), 0, std::sin(turn)});
        }
    }
    const bool fits = fill_gaps(sleeve);
    auto mesh = ring.mesh->copy();
    for (Surface& surface : mesh->surfaces) {
        surface.weights_per_vertex = 4;
        surface.lods.clear();
        for (size_t v = 0; v < surface.positions.size(); ++v) {
            Vec3& point = surface.positions[v];
            const Felt under = fits ? sleeve.at(point) : Felt{0, 0};
            if (fits) {
                const float turn = std::atan2(point.z, point.x - ring.off_axis),
                            made = 1 / std::hypot(std::cos(turn) / ring.made_for.x, std::sin(turn) / ring.made_for.y),
                            wider = (under.radius + ring.over) / made;
                point.x = ring.off_axis + (point.x - ring.off_axis) * wider;
                point.z *= wider;
            }
            point = place * point;
            if (v < surface.normals.size()) surface.normals[v] = glm::normalize(place.basis * surface.normals[v]);
            if (v < surface.tangents.size())
                surface.tangents[v] = Vec4(place.basis * Vec3(surface.tangents[v]), surface.tangents[v].w);
            surface.bones.insert(surface.bones.end(), {0, 1, 0, 0});
            surface.weights.insert(surface.weights.end(), {1 - under.upper, under.upper, 0, 0});
        }
    }
    mesh->surfaces_changed();
    return mesh;
}

}  // namespace

Fitted round_limb(const Skeleton& skeleton, std::span<const MeshInstance* const> skins, const Ring& ring,
                  const Transform& place, const std::string& lower, const std::string& upper) {
    Fitted fitted{nullptr, std::make_shared<Skin>()};
    for (const std::string& bone : {lower, upper}) {
        const int at = skeleton.find_bone(bone);
        if (at < 0) return {};
        fitted.skin->binds.push_back({bone, at, skeleton.global_rest(at).inverse()});
    }
    std::string key = format("%llu %s %.4f", static_cast<unsigned long long>(ring.mesh->id()), upper.c_str(), double(ring.over));
    key += format(" %.4f %.4f %.4f", double(place.origin.x), double(place.origin.y), double(place.origin.z));
    for (const MeshInstance* skin : skins)
        key += format(" %llu", static_cast<unsigned long long>(look_layers::below(*skin, look_layers::Layer::gear).mesh->id()));
    static std::map<std::string, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& mesh = cache[key];
    if (!mesh) mesh = laid(skeleton, skins, ring, place, skeleton.find_bone(upper));
    fitted.mesh = mesh;
    return fitted;
}

}  // namespace gear_fit
