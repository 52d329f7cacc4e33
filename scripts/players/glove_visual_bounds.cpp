/*
 * Reduces each visible glove to fourteen points in the frame of Hand.L and later carries them
 * along with the hand. capture does the costly part once, going through the vertices of skinned
 * and attached gloves by different ways into the same frame. world_points then needs only one
 * transform per row, so it can be called again for each new pose.
 */
#include "scripts/players/glove_visual_bounds.h"

using namespace engine;

namespace glove_visual_bounds {

namespace {

// Vertices at rest, in the frame of the hand.
std::vector<Vec3> skinned_points(const MeshInstance& glove, const Skeleton& skeleton, int hand) {
    const std::vector<int>& bones = glove.bound_bones();
    const Transform to_hand = skeleton.global_rest(hand).inverse();
    std::vector<Transform> binds(bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
        // From right to left: mesh to bone, bone to skeleton at rest, skeleton to hand. The
        // resting bones are used on purpose, as a present pose would freeze its finger bend into
        // the points.
        if (bones[i] >= 0) binds[i] = to_hand * skeleton.global_rest(bones[i]) * glove.skin->binds[i].inverse_rest;
    }
    std::vector<Vec3> points;
    for (const Surface& surface : glove.mesh->surfaces) {
        const size_t slots = size_t(surface.weights_per_vertex);
        for (size_t i = 0; slots > 0 && i < surface.positions.size(); ++i) {
            Vec3 point(0.0f);
            // Weights lie flat, vertex after vertex: with four slots, vertex 2 owns slots 8 to 11.
            for (size_t slot = i * slots; slot < (i + 1) * slots; ++slot) {
                const size_t bind = surface.bones[slot];
                if (surface.weights[slot] > 0.0001f && bind < binds.size())
                    point += surface.weights[slot] * (binds[bind] * surface.positions[i]);
            }
            points.push_back(point);
        }
    }
    return points;
}

std::vector<Vec3> attached_points(const MeshInstance& glove) {
    std::vector<Vec3> points;
    for (const Surface& surface : glove.mesh->surfaces) {
        // The attachment's frame is already that of the hand, so the instance's own transform is
        // enough.
        for (const Vec3& position : surface.positions) points.push_back(glove.transform() * position);
    }
    return points;
}

// Needs at least one point, which capture checks before it calls. The lowest and highest point
// along direction i go to 2i and 2i + 1, so direction 3 fills 6 and 7. The diagonals need no unit
// length, since values are compared only along the same direction. One point may be found several
// times.
std::array<Vec3, 14> extremes(const std::vector<Vec3>& points) {
    static constexpr Vec3 DIRECTIONS[7] = {{1, 0, 0},  {0, 1, 0},  {0, 0, 1}, {1, 1, 1},
                                           {-1, 1, 1}, {1, -1, 1}, {1, 1, -1}};
    std::array<Vec3, 14> found;
    for (size_t i = 0; i < 7; ++i) {
        const auto less = [&](const Vec3& a, const Vec3& b) {
            return glm::dot(a, DIRECTIONS[i]) < glm::dot(b, DIRECTIONS[i]);
        };
        found[i * 2] = *std::min_element(points.begin(), points.end(), less);
        found[i * 2 + 1] = *std::max_element(points.begin(), points.end(), less);
    }
    return found;
}

}  // namespace

std::vector<Row> capture(const Node& root) {
    std::vector<Row> rows;
    for (const MeshInstance* glove : root.all<MeshInstance>()) {
        if (glove->name.find("Glove") == std::string::npos || !glove->mesh || !glove->visible || glove->layers == 0)
            continue;
        Skeleton* skeleton = nullptr;
        if (glove->skin) {
            skeleton = glove->skeleton();
        } else if (const auto* hand = dynamic_cast<const BoneAttachment*>(glove->parent());
                   hand && hand->bone_name() == "Hand.L") {
            skeleton = dynamic_cast<Skeleton*>(hand->parent());
        }
        const int bone = skeleton ? skeleton->find_bone("Hand.L") : -1;
        if (bone < 0) continue;
        const std::vector<Vec3> points =
            glove->skin ? skinned_points(*glove, *skeleton, bone) : attached_points(*glove);
        if (!points.empty()) rows.push_back({skeleton, bone, extremes(points)});
    }
    return rows;
}

std::vector<Vec3> world_points(const std::vector<Row>& rows) {
    std::vector<Vec3> points;
    for (const Row& row : rows) {
        if (!row.rig) continue;
        const Transform hand = row.rig->world_pose(row.bone);
        for (const Vec3& point : row.points) points.push_back(hand * point);
    }
    return points;
}

}  // namespace glove_visual_bounds
