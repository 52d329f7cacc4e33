#include "scripts/players/batter_meshes.h"

#include <array>
#include <functional>
#include <map>

using namespace engine;

namespace batter_meshes {

namespace {

constexpr float ON_ARM = 0.2f;         // share of the arm's bones in a vertex from which it counts as the arm's
constexpr float BEFORE_THE_EYE = 0.55f;
const Aabb REACH{{-2, -1, -2}, {2, 3, 2}};  // m: arms are never culled, however they reach

const Basis MIRROR{-1, 0, 0, 0, 1, 0, 0, 0, 1};

std::string twin_name(std::string bone) {
    if (bone.ends_with(".R")) bone.back() = 'L';
    return bone;
}

std::string bind_name(const Skin& skin, size_t bind, const Skeleton& skeleton) {
    if (bind >= skin.binds.size()) return {};
    const Skin::Bind& at = skin.binds[bind];
    const bool by_place = at.bone.empty() && at.bone_index >= 0 && at.bone_index < skeleton.bone_count();
    return by_place ? skeleton.bone_name(at.bone_index) : at.bone;
}

using OfBone = std::function<bool(std::string_view)>;

// How much the chosen bones hold of each vertex.
std::vector<float> shares(const Surface& surface, const Skin& skin, const Skeleton& skeleton, const OfBone& chosen) {
    std::vector<bool> counts(skin.binds.size());
    for (size_t i = 0; i < counts.size(); ++i) counts[i] = chosen(bind_name(skin, i, skeleton));
    std::vector<float> sums(surface.positions.size(), 0.0f);
    const size_t slots = size_t(surface.weights_per_vertex);
    for (size_t i = 0; i < surface.weights.size(); ++i) {
        if (surface.bones[i] < counts.size() && counts[surface.bones[i]]) sums[i / slots] += surface.weights[i];
    }
    return sums;
}

// Those triangles whose corners all lie above the share, or all others; with no more vertices than they use.
Surface cut(const Surface& surface, const std::vector<float>& shares, float share, bool inside) {
    Surface part;
    part.name = surface.name;
    part.material = surface.material;
    part.weights_per_vertex = surface.weights_per_vertex;
    std::vector<uint32_t> place(surface.positions.size(), ~0u);
    const auto take = [&](uint32_t vertex) {
        const auto copy = [&](auto& to, const auto& from, size_t entries = 1) {
            if (from.size() < (vertex + 1) * entries) return;
            to.insert(to.end(), from.begin() + long(vertex * entries), from.begin() + long((vertex + 1) * entries));
        };
        if (place[vertex] == ~0u) {
            place[vertex] = uint32_t(part.positions.size());
            copy(part.positions, surface.positions);
            copy(part.normals, surface.normals);
            copy(part.tangents, surface.tangents);
            copy(part.uvs, surface.uvs);
            copy(part.colors, surface.colors);
            copy(part.bones, surface.bones, size_t(surface.weights_per_vertex));
            copy(part.weights, surface.weights, size_t(surface.weights_per_vertex));
        }
        part.indices.push_back(place[vertex]);
    };
    const size_t corners = surface.indices.empty() ? surface.positions.size() : surface.indices.size();
    for (size_t i = 0; i + 2 < corners; i += 3) {
        std::array<uint32_t, 3> triangle;
        bool all = true;
        for (size_t k = 0; k < 3; ++k) {
            triangle[k] = surface.indices.empty() ? uint32_t(i + k) : surface.indices[i + k];
            all &= shares[triangle[k]] > share;
        }
        if (all == inside) for (const uint32_t vertex : triangle) take(vertex);
    }
    return part;
}

// To the other side of the body, onto the bones there; the new skin is one bind a bone, in the skeleton's order.
void mirror(Surface& surface, const Skin& skin, const Skeleton& skeleton) {
    for (Vec3& position : surface.positions) position = MIRROR * position;
    for (Vec3& normal : surface.normals) normal = MIRROR * normal;
    for (Vec4& tangent : surface.tangents) tangent = {-tangent.x, tangent.y, tangent.z, -tangent.w};
    std::vector<uint16_t> twins;
    for (size_t i = 0; i < skin.binds.size(); ++i)
        twins.push_back(uint16_t(std::max(0, skeleton.find_bone(twin_name(bind_name(skin, i, skeleton))))));
    for (uint16_t& bone : surface.bones) bone = bone < twins.size() ? twins[bone] : uint16_t(0);
    for (size_t i = 0; i + 2 < surface.indices.size(); i += 3) std::swap(surface.indices[i + 1], surface.indices[i + 2]);
}

std::shared_ptr<Skin> skin_of_all_bones(const Skeleton& skeleton) {
    auto skin = std::make_shared<Skin>();
    for (int bone = 0; bone < skeleton.bone_count(); ++bone)
        skin->binds.push_back({skeleton.bone_name(bone), bone, skeleton.global_rest(bone).inverse()});
    return skin;
}

// Whether an umpire's or catcher's own kind of surface is left alone.
bool stays(const Surface& surface) {
    const std::string_view name = surface.material ? std::string_view(surface.material->name) : std::string_view();
    return name.starts_with("Zentrofal_") && name != "Zentrofal_Body_Hand";
}

// Surfaces of a new mesh, with the places of those that they were made from: by these the materials shown are found.
struct Cut {
    std::shared_ptr<Mesh> mesh = std::make_shared<Mesh>();
    std::vector<int> from;
    void add(Surface surface, size_t place) {
        if (surface.indices.empty()) return;
        surface.generate_lods();
        mesh->surfaces.push_back(std::move(surface));
        from.push_back(int(place));
    }
};

// The materials that the source shows, worn by what was cut from it.
void dress(MeshInstance& instance, const Cut& cut, const std::vector<std::shared_ptr<Material>>& shown) {
    instance.mesh = cut.mesh;
    for (size_t i = 0; i < cut.from.size(); ++i) instance.set_surface_override(int(i), shown[size_t(cut.from[i])]);
}

std::vector<std::shared_ptr<Material>> overrides(const MeshInstance& instance) {
    std::vector<std::shared_ptr<Material>> shown;
    for (size_t i = 0; i < instance.mesh->surfaces.size(); ++i) shown.push_back(instance.surface_override(int(i)));
    return shown;
}

bool add_left_fingers(Skeleton& skeleton) {
    const int hand = skeleton.find_bone("Hand.L");
    if (hand < 0 || skeleton.find_bone("Finger1_1.L") >= 0 || skeleton.find_bone("Finger5_3.R") < 0) return false;
    for (const char finger : {'1', '2', '3', '4', '5'}) {
        int parent = hand;
        for (const char joint : {'1', '2', '3'}) {
            const std::string name = std::string("Finger") + finger + '_' + joint;
            const Transform& right = skeleton.global_rest(skeleton.find_bone(name + ".R"));
            const Transform left(MIRROR * right.basis * MIRROR, MIRROR * right.origin);
            parent = skeleton.add_bone(name + ".L", parent, skeleton.global_rest(parent).inverse() * left);
        }
    }
    skeleton.reset_poses();
    return true;
}

struct Halves {
    Cut hand, body;
    std::shared_ptr<Skin> skin;  // of the hand
};

// One for all bodies that show the same mesh.
const Halves& halves(const MeshInstance& body, const Skeleton& skeleton) {
    static std::map<uint64_t, Halves> cache;
    const auto [known, fresh] = cache.try_emplace(body.mesh->id());
    Halves& made = known->second;
    if (!fresh) return made;
    const auto right = [](std::string_view bone) {
        return bone == "UpperArm.R" || bone == "Forearm.R" || bone == "Hand.R" || bone.starts_with("Finger");
    };
    const auto left = [](std::string_view bone) { return bone == "UpperArm.L" || bone == "Forearm.L" || bone == "Hand.L"; };
    made.skin = skin_of_all_bones(skeleton);
    made.hand.mesh->name = "BatHand_Left";
    made.body.mesh->name = body.mesh->name;
    for (size_t i = 0; i < body.mesh->surfaces.size(); ++i) {
        const Surface& surface = body.mesh->surfaces[i];
        if (stays(surface)) {
            made.body.mesh->surfaces.push_back(surface);
            made.body.from.push_back(int(i));
            continue;
        }
        Surface hand = cut(surface, shares(surface, *body.skin, skeleton, right), ON_ARM, true);
        mirror(hand, *body.skin, skeleton);
        made.hand.add(std::move(hand), i);
        made.body.add(cut(surface, shares(surface, *body.skin, skeleton, left), ON_ARM, false), i);
    }
    return made;
}

// What a player sees of himself takes no shadows: his whole body would throw them.
std::shared_ptr<Material> before_the_eye(const std::shared_ptr<Material>& shown) {
    static std::map<uint64_t, std::shared_ptr<Material>> cache;
    if (!shown) return nullptr;
    std::shared_ptr<Material>& made = cache[shown->id()];
    if (made) return made;
    made = shown->copy();
    if (auto* shaded = dynamic_cast<ShaderMaterial*>(made.get())) {
        static constexpr std::pair<std::string_view, const char*> OWN[] = {
            {"garment", "fp_garment"}, {"skin", "fp_skin"}, {"player_surface", "fp_cloth"}};
        for (const auto& [others, own] : OWN) {
            if (shaded->shader == others) {
                shaded->shader = own;
                break;
            }
        }
    } else {
        made->receives_shadows = false;
        made->cull = Cull::none;
    }
    return made;
}

}  // namespace

void make_left_hand(Node3D& model, Skeleton& skeleton) {
    auto* body = model.find_first<MeshInstance>("Body");
    if (!body || !body->mesh || !body->skin || !add_left_fingers(skeleton)) return;
    const std::vector<std::shared_ptr<Material>> shown = overrides(*body);
    const Halves& made = halves(*body, skeleton);
    auto& hand = body->parent()->make<MeshInstance>("BatHand_Left");
    hand.set_transform(body->transform());
    hand.skin = made.skin;
    hand.set_skeleton(&skeleton);
    hand.layers = body->layers;
    hand.fixed_bounds = REACH;
    dress(hand, made.hand, shown);
    dress(*body, made.body, shown);
}

void mirror_left_sleeve(Node3D& model, Skeleton& skeleton) {
    const auto* right = model.find_first<MeshInstance>("ArmSleeve_R");
    auto* left = model.find_first<MeshInstance>("ArmSleeve_L");
    if (!left || !right || !right->mesh || !right->skin) return;
    auto mesh = right->mesh->copy();
    for (Surface& surface : mesh->surfaces) {
        mirror(surface, *right->skin, skeleton);
        surface.generate_lods();
    }
    left->mesh = std::move(mesh);
    left->skin = skin_of_all_bones(skeleton);
    left->clear_overrides();
}

MeshInstance* add_arm_copy(MeshInstance& source, Skeleton& poses) {
    if (!source.mesh || !source.skin) return nullptr;
    static std::map<uint64_t, Cut> cache;
    const auto [known, fresh] = cache.try_emplace(source.mesh->id());
    Cut& made = known->second;
    if (fresh) {
        const auto arm = [](std::string_view bone) {
            return bone.starts_with("UpperArm.") || bone.starts_with("Forearm.") || bone.starts_with("Hand.") ||
                   bone.starts_with("Finger");
        };
        made.mesh->name = source.mesh->name + "_BatFP";
        for (size_t i = 0; i < source.mesh->surfaces.size(); ++i) {
            const Surface& surface = source.mesh->surfaces[i];
            if (surface.weights_per_vertex > 0)
                made.add(cut(surface, shares(surface, *source.skin, poses, arm), BEFORE_THE_EYE, true), i);
        }
    }
    if (made.mesh->surfaces.empty()) return nullptr;
    std::vector<std::shared_ptr<Material>> shown;
    for (size_t i = 0; i < source.mesh->surfaces.size(); ++i) shown.push_back(before_the_eye(source.active_material(int(i))));
    auto& copy = source.parent()->make<MeshInstance>(source.name + "_BatFP");
    copy.set_transform(source.transform());
    copy.skin = source.skin;
    copy.set_skeleton(&poses);
    copy.layers = layers::first_person;
    copy.shadows = ShadowMode::off;
    copy.cull_margin = 2;
    copy.fixed_bounds = REACH;
    dress(copy, made, shown);
    return &copy;
}

}  // namespace batter_meshes
