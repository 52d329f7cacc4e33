/*
 * Fits the catcher's meshes to a skeleton and hangs them on it. The chest protector and leg guards
 * bend with three bones each: Build measures the skeleton, a Fit gives the place of the piece and
 * the shares of its vertices, and the outcome is cached by proportions. The helmet is rigid and
 * rides on the head bone. The weights in a mesh and the skin of its piece both count bones in the
 * order of bones_of.
 */
#include "scripts/players/catcher_equipment.h"

#include <array>
#include <map>
#include <tuple>

#include "engine/os/arrival.h"
#include "engine/visual/model.h"
#include "scripts/players/gear_fit.h"

using namespace engine;

namespace catcher_equipment {

namespace {

constexpr const char* CHEST = "chest_protector_mobile";
constexpr const char* MITT = "catcher_mitt_modern";
const Basis FACING(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, -1));  // the pieces look along -z, bodies along +z

// Where the pieces sit on the common body, m.
constexpr Vec3 CHEST_CENTRE{0, 1.3f, 0.04f};
constexpr Vec3 HEAD_CENTRE{0, 0.032f, 0.033f};           // from the head's joint
constexpr Vec3 GRIP{0.055085f, -0.107019f, -0.097577f};  // of the cage, in the helmet's own frame

// Works on a copy, since the mesh it gets belongs to the loaded model. Each surface gets a
// material of its own, so that dropping the texture does not reach the coloured variants.
std::shared_ptr<Mesh> in_plain_colour(const Mesh& piece) {
    const auto plain = piece.copy();
    for (Surface& surface : plain->surfaces) {
        const auto* own = dynamic_cast<const StandardMaterial*>(surface.material.get());
        const auto grey = own ? std::make_shared<StandardMaterial>(*own) : std::make_shared<StandardMaterial>();
        grey->albedo_texture.reset();
        grey->albedo = Color::hex("#4d555b");
        grey->metallic = 0;
        grey->roughness = 0.88f;
        grey->specular = 0.22f;
        grey->blend = Blend::opaque;
        surface.material = grey;
    }
    return plain;
}

// The order is that of the shares from weights: x goes to the first bone, y to the second, z to
// the third. A stem other than CHEST is taken for a leg guard.
std::array<std::string, 3> bones_of(const std::string& stem, const std::string& side) {
    if (stem == CHEST) return {"Chest", "Spine", "Pelvis"};
    return {"Shin." + side, "Thigh." + side, "Foot." + side};
}

Transform rest_of(const Skeleton& skeleton, const std::string& bone) {
    const int at = skeleton.find_bone(bone);
    return at < 0 ? Transform() : skeleton.global_rest(at);
}

// How a body is built against the common one. Its joints tell.
struct Build {
    Vec3 trunk{1.0f};  // wide, high, deep
    Vec3 pelvis{0, 0.995f, 0};

    // A joint that is missing leaves the neutral build. A shoulder 0.209 m from the middle gives
    // 0.209 / 0.19 = 1.1 in width; the clamp keeps odd skeletons within 0.8 to 1.3.
    explicit Build(const Skeleton& skeleton) {
        const int hips = skeleton.find_bone("Pelvis"), chest = skeleton.find_bone("Chest"),
                  shoulder = skeleton.find_bone("UpperArm.L");
        if (hips < 0 || chest < 0 || shoulder < 0) return;
        pelvis = skeleton.global_rest(hips).origin;
        const Vec3 spine = skeleton.global_rest(chest).origin - pelvis;
        const float width = skeleton.global_rest(shoulder).origin.x - pelvis.x;
        trunk = glm::clamp(Vec3(width / 0.19f, spine.y / 0.285f, spine.z / -0.015f), 0.8f, 1.3f);
    }
};

// A piece's vertices, carried onto the body at rest and shared out among its three bones.
struct Fit {
    Transform place;  // may stretch
    virtual ~Fit() = default;
    virtual Vec3 weights(const Vec3& own) const = 0;
};

struct ChestFit : Fit {
    explicit ChestFit(const Build& build) {
        const Vec3& size = build.trunk;
        const Basis stretch(Vec3(size.x, 0, 0), Vec3(0, size.y, 0), Vec3(0, 0, size.z));
        place = {stretch * FACING, build.pelvis + stretch * (CHEST_CENTRE - Vec3(0, 0.995f, 0))};
    }
    Vec3 weights(const Vec3& own) const override {
        const double height = own.y + CHEST_CENTRE.y;  // on the common body
        // Full chest from 1.39 m up, full pelvis from 0.95 m down, and the spine takes the rest.
        // The two ramps overlap between 1.12 and 1.15 m, where both are small enough that the rest
        // stays above zero.
        const double chest = smoothstep(1.12, 1.39, height), pelvis = 1 - smoothstep(0.95, 1.15, height);
        return {chest, 1 - chest - pelvis, pelvis};
    }
};

struct LegFit : Fit {
    static constexpr float MADE_FOR = 0.441f;  // m, knee to ankle
    double length;
    LegFit(const Build& build, const Transform& shin, const Transform& foot)
        : length(glm::distance(shin.origin, foot.origin)) {
        // The shin's y axis runs down to the ankle, hence the minus. Back is made square to it, so
        // the guard leans with the leg and is not sheared.
        const Vec3 up = -shin.basis[1], back = glm::normalize(slide({0, 0, -1}, up));
        const float girth = (build.trunk.x + build.trunk.z) / 2, longer = float(length) / MADE_FOR;
        place = {Basis(glm::cross(up, back) * girth, up * longer, back * girth), shin.origin + Vec3(0, 0, 0.004f)};
    }
    Vec3 weights(const Vec3& own) const override {
        const double height = own.y * length / MADE_FOR;
        const double knee = smoothstep(-0.035, 0.09, height);
        // What lies before the shin down there is the flap over the shoe.
        const double low = 1 - smoothstep(-length - 0.035, -length + 0.05, height),
                     flap = height < -0.8 * length ? smoothstep(0.08, 0.105, -own.z) : 0;
        // The factor leaves the shin (1 - knee) * (1 - the larger of low and flap), which cannot
        // fall below zero.
        const double instep = std::max(low, flap) * (1 - knee);
        return {1 - knee - instep, knee, instep};
    }
};

void fit(Surface& surface, const Fit& body) {
    surface.weights_per_vertex = 4;
    surface.bones.clear();
    surface.weights.clear();
    surface.shapes.clear();
    // A stretch that differs by axis would tilt normals off the surface; the inverse transpose
    // keeps them square to it, while tangents go with the stretch itself.
    const Basis upright = glm::transpose(glm::inverse(body.place.basis));
    for (Vec3& point : surface.positions) {
        // Shares must be read before the point is moved, as they go by the piece's own frame.
        const Vec3 share = body.weights(point);
        surface.bones.insert(surface.bones.end(), {0, 1, 2, 0});
        surface.weights.insert(surface.weights.end(), {share.x, share.y, share.z, 0});
        point = body.place * point;
    }
    for (Vec3& normal : surface.normals) normal = normalized_or(upright * normal, normal);
    for (Vec4& tangent : surface.tangents)
        tangent = Vec4(normalized_or(body.place.basis * Vec3(tangent), Vec3(tangent)), tangent.w);
}

void hang(Skeleton& skeleton, const std::string& name, const std::string& stem, const std::string& side) {
    auto& piece = skeleton.make<MeshInstance>(name);
    arrival::then(piece, [&skeleton, &piece, stem, side] { piece.mesh = fitted_mesh(skeleton, stem, side); });
    piece.skin = gear_fit::skin_on(skeleton, bones_of(stem, side));
    piece.fixed_bounds = Aabb{{-1, -0.2f, -1}, {1, 2.2f, 1}};
    piece.marks.set<std::string>("catcher_asset", stem);
    piece.marks.set<std::string>("catcher_guard_side", side);
}

}  // namespace

std::shared_ptr<Mesh> asset_mesh(const std::string& stem, const std::string& variant) {
    static std::map<std::pair<std::string, std::string>, std::shared_ptr<Mesh>> cache;
    // A reference into the map, so filling mesh below fills the cache. The empty mesh for a
    // missing file is kept too, and the file is not looked for again.
    std::shared_ptr<Mesh>& mesh = cache[{stem, variant}];
    if (mesh) return mesh;
    // The base variant reads the files of normal and loses its colours below, except for the mitt.
    const std::string own = "assets/player/catcher_" + (variant == "base" ? "normal" : variant) + "/" + stem + ".glb";
    const Node3D* model =
        models::original(models::exists(own) ? own : "assets/player/catcher_modern_v3/" + stem + ".glb");
    const auto* piece = model ? model->find_first<MeshInstance>() : nullptr;
    mesh = piece && piece->mesh ? piece->mesh : std::make_shared<Mesh>();
    if (variant == "base" && stem != MITT) mesh = in_plain_colour(*mesh);
    return mesh;
}

std::shared_ptr<Mesh> fitted_mesh(const Skeleton& skeleton, const std::string& stem, const std::string& side,
                                  const std::string& variant) {
    const auto bones = bones_of(stem, side);
    const Build build(skeleton);
    const Transform upper = rest_of(skeleton, bones[0]), lower = rest_of(skeleton, bones[2]);
    // Two rest transforms of 12 numbers and the trunk's 3 make 27. Rounding to 0.1 mm lets 0.44101
    // and 0.44104 both count as 4410. For the chest piece lower is the pelvis, so the joint that
    // ChestFit starts from is in the key as well.
    std::array<int, 27> proportions;  // equal bodies share one, whatever the last digits say
    auto digit = proportions.begin();
    const auto note = [&](const Vec3& values) {
        for (int i = 0; i < 3; ++i) *digit++ = int(std::lround(1e4f * values[i]));
    };
    for (const Transform& rest : {upper, lower}) {
        for (int column = 0; column < 3; ++column) note(rest.basis[column]);
        note(rest.origin);
    }
    note(build.trunk);
    static std::map<std::tuple<std::string, std::string, std::array<int, 27>>, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& fitted = cache[{stem, variant, proportions}];
    if (fitted) return fitted;
    // asset_mesh hands out a shared mesh, so it is copied before fit moves its vertices.
    fitted = asset_mesh(stem, variant)->copy();
    for (Surface& surface : fitted->surfaces) {
        if (stem == CHEST) fit(surface, ChestFit(build));
        else fit(surface, LegFit(build, upper, lower));
    }
    fitted->surfaces_changed();
    return fitted;
}

MeshInstance& build(Skeleton& skeleton) {
    hang(skeleton, "Protection_Chest", CHEST, "Chest");
    hang(skeleton, "Protection_Shin.L", "leg_guard_left_mobile", "L");
    hang(skeleton, "Protection_Shin.R", "leg_guard_right_mobile", "R");

    const std::string stem = "catcher_helmet_mobile";
    auto& helmet = skeleton.make<BoneAttachment>("Protection_Head_Attach", "Head")
                       .make<MeshInstance>("Protection_Head");
    arrival::then(helmet, [&helmet, stem] { helmet.mesh = asset_mesh(stem); });
    const Transform head = rest_of(skeleton, "Head");
    // The attachment follows the head bone, so the bone's rest transform is taken out first; at
    // rest the helmet then stands upright whatever axes the bone has.
    helmet.set_transform(head.inverse() * Transform(FACING, head.origin + HEAD_CENTRE));
    const Transform to_head(FACING, HEAD_CENTRE);
    helmet.marks.set("catcher_asset", stem);
    helmet.marks.set("mask_mesh_to_head", to_head);
    // Given in an upright frame at the head's joint, not in the bone's axes: about (-0.055,
    // -0.075, 0.131).
    helmet.marks.set("mask_grip_in_head", to_head * GRIP);
    return helmet;
}

}  // namespace catcher_equipment
