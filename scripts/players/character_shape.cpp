/*
 * Gives a model, and the arms before its owner's eyes, a build and then the look and gear to go
 * with it. The kinds thin and stocky warp the body's meshes here, by bone weights and height;
 * other kinds go through body_sculpt. A shaped mesh is worn as a layer and is made from what lies
 * below that layer, so builds do not pile up. The kind stays as a mark on the skinned meshes,
 * where in_shape, follow_build and leg_girth read it later.
 */
#include "scripts/players/character_shape.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "scripts/players/custom_player_appearance.h"
#include "scripts/players/derived_meshes.h"
#include "scripts/players/fp_arms_owner.h"
#include "scripts/players/gear_wear.h"
#include "scripts/players/glove_swap.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/modular_equipment.h"
#include "scripts/players/personal_look.h"
#include "scripts/players/shirt_number.h"

using namespace engine;
using look_layers::Layer;

namespace character_shape {

namespace {

constexpr const char* KIND = "demo_physique_kind";  // what was asked for, with its prefix

bool is_body_mesh(std::string_view name) {
    static constexpr std::string_view NAMES[] = {
        "Body",         "Uniform_Shirt", "Uniform_ShirtDetail", "Uniform_ShirtLower", "Uniform_Pants",
        "Jersey_Decal", "Belt",          "Belt_Buckle",         "Sleeve_Trim",        "Collar"};
    if (name.starts_with("Protection_") || name.starts_with("Gear0240_leg")) return true;  // a catcher's, a batter's
    return std::ranges::find(NAMES, look_layers::shown_part(name)) != std::end(NAMES);
}

// How much wider (x) and deeper (z) a body is than the normal one.
struct Build {
    // Shares of the distance from the middle: 0.32 makes a body 32 % wider, negative values make
    // it thinner.
    float belly_width, chest_width, belly_back, belly_front, chest_depth, legs;
};
constexpr Build THIN{-0.19f, -0.075f, -0.17f, -0.17f, -0.07f, -0.18f}, STOCKY{0.32f, 0.12f, 0.22f, 0.48f, 0.1f, 0.29f};

float soft(float from, float to, float at) { return float(smoothstep(from, to, at)); }

// From hip over knee to ankle, at rest, m.
using LegAxis = std::array<Vec3, 3>;

LegAxis leg_axis(const Skeleton* skeleton, const char* side) {
    const float sign = *side == 'L' ? 1.0f : -1.0f;
    LegAxis axis = {{{sign * 0.1f, 0.99f, 0.015f}, {sign * 0.15f, 0.55f, 0.02f}, {sign * 0.19f, 0.13f, 0.025f}}};
    const char* bones[] = {"Thigh.", "Shin.", "Foot."};
    for (size_t i = 0; skeleton && i < 3; ++i) {
        const int bone = skeleton->find_bone(std::string(bones[i]) + side);
        if (bone >= 0) axis[i] = skeleton->global_rest(bone).origin;
    }
    return axis;
}

struct Share {
    float trunk = 0, left = 0, right = 0;
};

struct Warp {
    Build build;
    LegAxis left, right;

    // Belly and chest are bands of height that fade in and out; y stays. Stocky at y 1.05: belly
    // is 1 and chest 0, so x 0.2 becomes 0.2 * 1.32 = 0.264, and z 0.115 becomes 0.015 + 0.1 *
    // 1.48 = 0.163.
    Vec3 trunk(const Vec3& p) const {
        const float belly = soft(0.79f, 1.02f, p.y) * (1 - soft(1.2f, 1.53f, p.y));
        const float chest = soft(1.12f, 1.33f, p.y) * (1 - soft(1.43f, 1.57f, p.y));
        const float belly_depth = build.belly_back + (build.belly_front - build.belly_back) * soft(-0.035f, 0.08f, p.z);
        // A wide belly ends below the armpits: sides that swell past the root of a sleeve fold into it.
        const float sides = build.belly_width > 0 ? belly * (1 - soft(1.1f, 1.29f, p.y)) : belly;
        return {p.x * (1 + build.belly_width * sides + build.chest_width * chest), p.y,
                0.015f + (p.z - 0.015f) * (1 + belly_depth * belly + build.chest_depth * chest)};
    }
    // Thickens about the point of the leg's axis at the same height, so a slanted leg keeps its
    // line. Stocky at y 0.77, halfway from the fallback hip to the knee: middle x is 0.125, and x
    // 0.225 becomes 0.125 + 0.1 * 1.29 = 0.254. Below 0.22 m the girth is 0 and nothing moves.
    Vec3 leg(const Vec3& p, const LegAxis& axis) const {
        const auto& [hip, knee, ankle] = axis;
        const Vec3 &above = p.y >= knee.y ? hip : knee, &below = p.y >= knee.y ? knee : ankle;
        const Vec3 middle =
            lerp(above, below, clamp((above.y - p.y) / std::max(0.001f, above.y - below.y), 0.0f, 1.0f));
        const float girth = build.legs * soft(0.22f, 0.58f, p.y);
        return {middle.x + (p.x - middle.x) * (1 + girth), p.y, middle.z + (p.z - middle.z) * (1 + 0.9f * girth)};
    }
    // Each offset is taken from the same p and added, so their order does not matter, and a vertex
    // shared half and half between trunk and thigh gets half of each.
    Vec3 operator()(const Vec3& p, const Share& share) const {
        Vec3 moved = p + (trunk(p) - p) * share.trunk;
        if (share.left > 0) moved += (leg(p, left) - p) * share.left;
        if (share.right > 0) moved += (leg(p, right) - p) * share.right;
        return moved;
    }
};

// What a bone's weight moves, a bind each.
std::vector<Share> bind_shares(const Skin& skin, const Skeleton* skeleton) {
    std::vector<Share> shares;
    for (const Skin::Bind& bind : skin.binds) {
        const bool by_place =
            bind.bone.empty() && skeleton && bind.bone_index >= 0 && bind.bone_index < skeleton->bone_count();
        const std::string& bone = by_place ? skeleton->bone_name(bind.bone_index) : bind.bone;
        Share& share = shares.emplace_back();
        if (bone == "Pelvis" || bone == "Spine" || bone == "Chest") share.trunk = 1;
        if (bone.starts_with("Clavicle.")) share.trunk = 0.3f;
        if (bone == "Thigh.L" || bone == "Shin.L") share.left = 1;
        if (bone == "Thigh.R" || bone == "Shin.R") share.right = 1;
    }
    return shares;
}

void reshape(Surface& surface, const Warp& warp, const std::vector<Share>& binds) {
    constexpr float STEP = 0.0005f;  // m, of the slope
    const size_t slots = size_t(surface.weights_per_vertex);
    for (size_t v = 0; v < surface.positions.size(); ++v) {
        Share share;
        for (size_t slot = v * slots; slot < (v + 1) * slots; ++slot) {
            // A bone number without a bind would read past the end; its weight moves nothing.
            if (surface.bones[slot] >= binds.size()) continue;
            const Share& bind = binds[surface.bones[slot]];
            share.trunk += bind.trunk * surface.weights[slot];
            share.left += bind.left * surface.weights[slot];
            share.right += bind.right * surface.weights[slot];
        }
        // Vertices that hardly follow trunk or legs keep their exact data, and the six extra calls
        // of warp for the slope are spared.
        if (share.trunk * share.trunk + share.left * share.left + share.right * share.right < 1e-7f) continue;
        const Vec3 old = surface.positions[v];
        Basis slope;
        for (int axis = 0; axis < 3; ++axis) {
            Vec3 step(0.0f);
            step[axis] = STEP;
            // One column for each axis: how fast the warped point moves as the old one moves along
            // it, measured over 1 mm across the vertex. The share is held fixed meanwhile.
            slope[axis] = (warp(old + step, share) - warp(old - step, share)) / (2 * STEP);
        }
        surface.positions[v] = warp(old, share);
        // Normals need the inverse transpose to stay square to a surface that is stretched
        // unevenly; a result without length falls back on the old normal.
        if (v < surface.normals.size())
            surface.normals[v] =
                normalized_or(glm::transpose(glm::inverse(slope)) * surface.normals[v], surface.normals[v]);
        if (v < surface.tangents.size()) {
            Vec4& tangent = surface.tangents[v];
            tangent = Vec4(normalized_or(slope * Vec3(tangent), Vec3(tangent)), tangent.w);
        }
    }
}

// Shared by all bodies of the model.
std::shared_ptr<Mesh> reshaped(const std::shared_ptr<Mesh>& source, const std::shared_ptr<Skin>& skin,
                               const Skeleton* skeleton, bool stocky) {
    // The skeleton gives the leg axes but is not in the key, so bodies that share mesh and skin
    // must share their rest pose too.
    static DerivedMeshes<std::tuple<uint64_t, uint64_t, bool>> cache;
    return cache.get({source->id(), skin->id(), stocky}, {source}, [&] {
        const Warp warp{stocky ? STOCKY : THIN, leg_axis(skeleton, "L"), leg_axis(skeleton, "R")};
        const std::vector<Share> binds = bind_shares(*skin, skeleton);
        std::shared_ptr<Mesh> mesh = source->copy();
        mesh->name += stocky ? "_stocky" : "_thin";
        for (Surface& surface : mesh->surfaces) {
            surface.shapes.clear();
            reshape(surface, warp, binds);
        }
        return mesh;
    });
}

// Draws hanging arms beside a wide trunk instead of within it. Raised ones stay as they were posed.
class WideArms : public SkeletonModifier {
public:
    void modify(const Skeleton& skeleton, std::vector<BonePose>& poses) override {
        constexpr float ROOM = 0.34f,
                        UPPER_ARM = 0.295f;  // m: from the middle of the body to the elbow; to it from the shoulder
        const int chest = skeleton.find_bone("Chest");
        if (chest < 0) return;
        // Takes the elbow back to where it would be with the chest at rest, so the limits below
        // hold while the body leans or turns.
        const Transform trunk = skeleton.global_pose(chest) * skeleton.global_rest(chest).inverse(),
                        to_rest = trunk.inverse();
        for (const auto& [side, out] : {std::pair("L", 1.0f), std::pair("R", -1.0f)}) {
            const int upper = skeleton.find_bone(std::string("UpperArm.") + side),
                      fore = skeleton.find_bone(std::string("Forearm.") + side);
            if (upper < 0 || fore < 0) continue;
            const Vec3 elbow = to_rest * skeleton.global_pose(fore).origin;
            // 1 for an elbow below 1.28 m and within 0.12 m of the body's middle plane, 0 above
            // 1.42 m or beyond 0.24 m fore or aft.
            const float beside = soft(1.42f, 1.28f, elbow.y) * soft(0.24f, 0.12f, std::abs(elbow.z));
            const float push = std::max(0.0f, ROOM - elbow.x * out) * beside;
            if (push <= 0) continue;
            // An elbow 0.25 m out lacks 0.09 m: asin(0.09 / 0.295) is 0.31 rad. The cap of 0.5
            // holds the turn to 30 degrees. out mirrors both the side and the sense of the turn.
            const float angle = out * std::asin(std::min(push / UPPER_ARM, 0.5f));
            const Vec3 ahead = glm::normalize(trunk.basis[2]);
            // The elbow goes out, the forearm hangs on almost as before.
            const auto turn = [&](int bone, int frame, float by) {
                // ahead is in the skeleton's frame and rotation in the parent bone's, so the turn
                // is carried over by the parent's orientation on both sides.
                const Quat to = quat_of(skeleton.global_pose(frame).basis);
                poses[size_t(bone)].rotation =
                    glm::inverse(to) * glm::angleAxis(by, ahead) * to * poses[size_t(bone)].rotation;
            };
            turn(upper, skeleton.bone_parent(upper), angle);
            // The forearm inherits the upper arm's turn; taking back 0.8 of it leaves 0.2, or 0.06
            // rad in the example above.
            turn(fore, upper, -0.8f * angle);
        }
    }
};

void make_room_for_arms(const Node& model, bool wide) {
    for (Skeleton* skeleton : model.all<Skeleton>()) {
        Node* known = skeleton->find_child("WideArms");
        if (wide && !known) skeleton->make<WideArms>("WideArms");
        if (!wide && known) known->free();
    }
}

// The arms before the eyes of the actor that the body belongs to.
Node* view_model(const Node& model) {
    const Node* owner = model.parent();
    for (int up = 0; owner && up < 3; ++up, owner = owner->parent()) {
        if (const auto* body = dynamic_cast<const FpArmsOwner*>(owner)) return body->arms_model;
    }
    return nullptr;
}

}  // namespace

std::string own(std::string_view kind) {
    return kind.starts_with("custom:") ? std::string(kind) : "custom:" + std::string(kind.empty() ? "normal" : kind);
}

// The mesh in the build of that kind, or the mesh itself.
static std::shared_ptr<Mesh> built(std::string_view name, const body_sculpt::Part& part, std::string_view kind) {
    if (!part.mesh || !part.skin) return part.mesh;
    if (kind == "thin" || kind == "stocky")
        return is_body_mesh(name) ? reshaped(part.mesh, part.skin, part.skeleton, kind == "stocky") : part.mesh;
    const auto mesh = body_sculpt::sculpted(part, modular_equipment::build(kind));
    const bool worn_over_clothes = name.starts_with("Protection_") || name.starts_with("Gear0240_");
    return worn_over_clothes ? custom_player_appearance::laid_over(mesh, kind) : mesh;
}

// As it is without a build.
static body_sculpt::Part common(const MeshInstance& instance) {
    const look_layers::Look look = look_layers::below(instance, Layer::shape);
    return {look.mesh, look.skin, instance.skeleton()};
}

static void give_build(Node& model, std::string_view kind) {
    for (MeshInstance* instance : model.all<MeshInstance>()) {
        if (!instance->mesh || !instance->skin) continue;
        // Marked even when the mesh stays as it is, since pieces put on later take their build
        // from the mark.
        instance->marks.set(KIND, std::string(kind));
        const body_sculpt::Part part = common(*instance);
        const bool comes_built = look_layers::wears(*instance, Layer::model);
        const auto mesh = comes_built ? part.mesh : built(instance->name, part, kind);
        if (mesh == part.mesh) look_layers::take_off(*instance, Layer::shape);
        else look_layers::put_on(*instance, Layer::shape, {mesh});
    }
}

// The order matters: old gear is cleared from both bodies before meshes are changed, and gear goes
// on again last, when build, look, glove and equipment are settled. The meshes are marked with the
// bare kind, the model with what was asked, prefix included. A body for which
// custom_player_appearance answers false is built as normal.
void apply(Node* model, std::string_view asked, const Appearance& look) {
    if (!model) return;
    std::string_view kind = asked;
    const bool personal = kind.starts_with("custom:");
    if (personal) kind.remove_prefix(7);
    Node* const bodies[] = {model, view_model(*model)};
    for (Node* body : bodies) gear_wear::clear(body);
    for (Node* body : bodies) {
        if (!body) continue;
        const bool there = body == model ? custom_player_appearance::apply(*body, kind)
                                         : custom_player_appearance::apply_first_person(*body, kind);
        give_build(*body, there ? kind : "normal");
        if (personal) character_appearance::apply(body, look);
        else character_appearance::restore(body);
        shop_catalog::apply_glove(body);
        modular_equipment::dress(*body, kind, personal ? look.equipment : WardrobeOptions{});
    }
    make_room_for_arms(*model, kind == "stocky");
    model->marks.set(KIND, std::string(asked));
    if (personal) shirt_number::wear(model, shirt_number::of(false, 0));
    for (Node* body : bodies) gear_wear::apply(body, personal, body != model);
}

std::vector<body_sculpt::Job> to_sculpt(Node& model, std::string_view kind) {
    std::vector<body_sculpt::Job> jobs;
    // Jobs start from the same unshaped mesh that give_build later hands to sculpted, so what keep
    // stores is found there.
    for (const MeshInstance* instance : model.all<MeshInstance>())
        body_sculpt::prepare(jobs, common(*instance), modular_equipment::build(kind));
    return jobs;
}

bool has_wide_trunk(const Skeleton& body) { return body.find_child("WideArms"); }

double leg_girth(const Node& model) {
    const auto* trousers = model.find_first<MeshInstance>("Uniform_Pants");
    const auto kind = trousers ? trousers->marks.get<std::string>(KIND) : "";
    // The mark on the trousers is the bare kind. Thin gives -0.18, which is thinner; without
    // trousers the kind is empty and goes the second way.
    if (kind == "thin" || kind == "stocky") return kind == "thin" ? THIN.legs : STOCKY.legs;
    return body_sculpt::leg_girth(modular_equipment::build(kind)) + custom_player_appearance::leg_girth(kind);
}

// mesh must come without a build; one already shaped would be shaped again.
std::shared_ptr<Mesh> in_shape(const MeshInstance& instance, std::shared_ptr<Mesh> mesh) {
    const auto kind = instance.marks.get<std::string>(KIND);
    return built(instance.name, {std::move(mesh), instance.skin, instance.skeleton()}, kind);
}

// The mark goes first, as in_shape reads the kind from the piece. The result replaces the piece's
// mesh and is no layer, so a second call needs a fresh mesh.
void follow_build(MeshInstance& piece, const MeshInstance& worn_over) {
    piece.marks.set(KIND, worn_over.marks.get<std::string>(KIND));
    piece.mesh = in_shape(piece, piece.mesh);
}

void warmup(Node* model) {
    if (!model) return;
    const auto worn = model->marks.get<std::string>(KIND, "normal");
    // The worn kind comes last, so the model ends with the kind it had; worn is read beforehand
    // because apply rewrites the mark.
    for (const std::string& kind : {std::string("thin"), std::string("stocky"), worn})
        character_shape::apply(model, kind);
}

}  // namespace character_shape
