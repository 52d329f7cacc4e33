/*
 * Builds a left arm by mirroring the right one and puts it beside the body, whose own left arm is
 * cut away. add first completes the skeleton's left fingers, then divides the body's mesh into
 * two, or takes both halves from a cache shared by all models with that mesh, and finally hangs
 * the new arm on the same skeleton. The order matters, since the arm's skin and bone numbers are
 * read from the completed skeleton.
 */
#include "scripts/players/bare_left_hand.h"

#include <algorithm>
#include <map>

#include "scripts/players/surface_parts.h"

using namespace engine;

namespace bare_left_hand {

namespace {

constexpr float ON_ARM = 0.2f;  // least weight of a vertex on an arm's bones

Vec3 mirrored(const Vec3& v) { return {-v.x, v.y, v.z}; }
Transform mirrored(const Transform& t) {
    const Basis mirror(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1));
    // Mirroring on both sides of the basis keeps it a rotation: a single mirror would leave it
    // with a negative determinant.
    return {mirror * t.basis * mirror, mirrored(t.origin)};
}
std::string other_side(std::string bone) {
    if (bone.ends_with(".R")) bone.back() = 'L';
    return bone;
}

void add_fingers(Skeleton& skeleton) {
    for (const char finger : {'1', '2', '3', '4', '5'}) {
        std::string parent = "Hand.L";
        for (const char joint : {'1', '2', '3'}) {
            const std::string name = std::string("Finger") + finger + '_' + joint;
            const int right = skeleton.find_bone(name + ".R"), under = skeleton.find_bone(parent);
            // Each joint hangs on the one before it, so a finger ends at the first joint that has
            // no right counterpart, no parent or exists already.
            if (right < 0 || under < 0 || skeleton.find_bone(name + ".L") >= 0) break;
            // A bone's rest is relative to its parent, so the mirrored global rest is brought into
            // the parent's space.
            skeleton.add_bone(name + ".L", under,
                              skeleton.global_rest(under).inverse() * mirrored(skeleton.global_rest(right)));
            parent = name + ".L";
        }
    }
    skeleton.reset_poses();
}

std::shared_ptr<Skin> skin_of(const Skeleton& skeleton) {
    auto skin = std::make_shared<Skin>();
    for (int bone = 0; bone < skeleton.bone_count(); ++bone) {
        // One bind for each bone in the skeleton's order, so that bind and bone share one index.
        // left_arm relies on this when it writes skeleton indices into the surface.
        skin->binds.push_back({skeleton.bone_name(bone), bone, skeleton.global_rest(bone).inverse()});
    }
    return skin;
}

Surface left_arm(const Surface& body, const Skin& skin, const Skeleton& skeleton) {
    // Translates a bind index of the old skin into the bone on the other side. A bone that the
    // skeleton lacks becomes bone 0.
    std::vector<uint16_t> left_bone;
    for (const Skin::Bind& bind : skin.binds)
        left_bone.push_back(uint16_t(std::max(skeleton.find_bone(other_side(bind.bone)), 0)));
    const std::vector<bool> on_right = surface_parts::on_arms(body, skin, "R", ON_ARM);
    Surface arm = surface_parts::cut(body, surface_parts::triangles(body, on_right, 3, 3));
    for (Vec3& position : arm.positions) position = mirrored(position);
    for (Vec3& normal : arm.normals) normal = mirrored(normal);
    // The mirror also reverses the handedness that w carries, so w changes its sign along with x.
    for (Vec4& tangent : arm.tangents) tangent = {-tangent.x, tangent.y, tangent.z, -tangent.w};
    for (uint16_t& bone : arm.bones) bone = left_bone[bone];
    // A mirror turns fronts round.
    for (size_t i = 0; i < arm.indices.size(); i += 3) std::swap(arm.indices[i + 1], arm.indices[i + 2]);
    arm.generate_lods();
    return arm;
}

struct Halves {
    std::shared_ptr<Mesh> body, arm;  // the body without its left arm; the new one
    std::shared_ptr<Skin> arm_skin;
};

Halves divide(const MeshInstance& body, const Skeleton& skeleton) {
    Halves made{std::make_shared<Mesh>(), std::make_shared<Mesh>(), skin_of(skeleton)};
    made.body->name = body.mesh->name;
    made.arm->name = "BatHand_Left";
    for (const Surface& surface : body.mesh->surfaces) {
        const std::string material = surface.material ? surface.material->name : "";
        const bool clothes = material.starts_with("Zentrofal_") && material != "Zentrofal_Body_Hand";
        // Clothes and surfaces without weights go to the body whole; the rest is split between arm
        // and body.
        if (clothes || surface.weights_per_vertex == 0) {
            made.body->surfaces.push_back(surface);
            continue;
        }
        if (Surface arm = left_arm(surface, *body.skin, skeleton); !arm.indices.empty())
            made.arm->surfaces.push_back(std::move(arm));
        Surface rest = surface;
        const std::vector<bool> on_left = surface_parts::on_arms(surface, *body.skin, "L", ON_ARM);
        // 0 to 2 is the complement of the 3 to 3 with which left_arm picks its triangles.
        rest.indices = surface_parts::triangles(surface, on_left, 0, 2);
        rest.generate_lods();
        if (!rest.indices.empty()) made.body->surfaces.push_back(std::move(rest));
    }
    return made;
}

}  // namespace

MeshInstance* add(Node& model) {
    auto* body = model.find_first<MeshInstance>("Body");
    Skeleton* skeleton = body ? body->skeleton() : nullptr;
    if (!skeleton || !body->mesh || !body->skin || body->parent()->find_child("BatHand_Left")) return nullptr;
    // Needed for each model, even when the halves are cached: the shared skin's binds point at
    // these bones by index.
    add_fingers(*skeleton);
    static std::map<uint64_t, Halves> cache;  // by the whole body's mesh
    const auto [known, fresh] = cache.try_emplace(body->mesh->id());
    if (fresh) known->second = divide(*body, *skeleton);
    const Halves& halves = known->second;
    // Without an arm to show, the body keeps its whole mesh.
    if (halves.arm->surfaces.empty()) return nullptr;
    body->mesh = halves.body;
    MeshInstance& arm = body->parent()->make<MeshInstance>("BatHand_Left", halves.arm);
    arm.skin = halves.arm_skin;
    arm.set_skeleton(skeleton);
    arm.set_transform(body->transform());
    return &arm;
}

}  // namespace bare_left_hand
