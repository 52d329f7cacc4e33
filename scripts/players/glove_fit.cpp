/*
 * Bakes a transform into copies of glove meshes so that they sit right on Hand.L. All moving goes
 * through transformed, which keeps its results; on_hand and default_in_hand work out the transform
 * from the skeleton's rest pose. The first leaves the mesh skinned and in its own frame, the
 * second gives a boneless one in the frame of the hand.
 */
#include "scripts/players/glove_fit.h"

#include <array>
#include <map>
#include <tuple>

#include "engine/visual/model.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace glove_fit {

Transform correction(std::string_view kind) {
    constexpr float SCALE = 0.94f;
    if (kind == "kesto")
        return {turn_x(glm::radians(5.0)) * turn_z(glm::radians(-6.0)) * SCALE, {-0.02f, -0.006f, -0.012f}};
    return {turn_z(glm::radians(-3.0)) * SCALE, {-0.035f, -0.006f, -0.002f}};
}

std::shared_ptr<Mesh> transformed(const std::shared_ptr<Mesh>& source, const Transform& by, bool rigid) {
    static std::map<std::tuple<uint64_t, std::array<float, 12>, bool>, std::shared_ptr<Mesh>> cache;
    std::array<float, 12> place;
    // Nine entries of the basis, then three of the origin: i = 7 reads basis[2][1], i = 10 reads
    // origin[1]. Only equal numbers find the kept mesh.
    for (int i = 0; i < 12; ++i) place[size_t(i)] = i < 9 ? by.basis[i / 3][i % 3] : by.origin[i - 9];
    std::shared_ptr<Mesh>& made = cache[{source->id(), place, rigid}];
    if (made) return made;
    made = std::make_shared<Mesh>();
    made->name = source->name;
    for (const Surface& surface : source->surfaces) {
        Surface& moved = made->surfaces.emplace_back();
        moved.name = surface.name;
        moved.material = surface.material;
        moved.append(surface, by);
        moved.lods = surface.lods;
        if (rigid) {
            moved.weights_per_vertex = 0;
            moved.bones.clear();
            moved.weights.clear();
        }
    }
    return made;
}

std::shared_ptr<Mesh> on_hand(const std::shared_ptr<Mesh>& glove, const Transform& place, const Skeleton& skeleton) {
    const int hand = skeleton.find_bone("Hand.L");
    // native puts the result back into the instance, so the next call meets the mark here. Without
    // it a second fit would shrink the glove to 0.94 * 0.94 = 0.8836.
    if (hand < 0 || glove->marks.has("glove_wrist_fitted")) return glove;
    const Transform to_hand = skeleton.global_rest(hand).inverse() * place;
    // From right to left: into the hand's rest frame, corrected there, and back, so that the mesh
    // stays in the frame its skin expects.
    const auto fitted = transformed(glove, to_hand.inverse() * correction("default") * to_hand);
    fitted->marks.set("glove_wrist_fitted", true);
    return fitted;
}

void native(MeshInstance& glove, const Skeleton& skeleton) {
    if (glove.mesh) glove.mesh = on_hand(glove.mesh, glove.transform(), skeleton);
}

std::vector<std::shared_ptr<Material>> materials(const Mesh& glove, const MeshInstance& on) {
    static std::map<uint64_t, std::shared_ptr<Material>> unshadowed;
    std::vector<std::shared_ptr<Material>> shown;
    if (on.layers != layers::first_person) return shown;
    for (const Surface& surface : glove.surfaces) {
        std::shared_ptr<Material>& made = shown.emplace_back();
        // The empty entry stays in the list, so that entry i still belongs to surface i.
        if (!surface.material) continue;
        std::shared_ptr<Material>& known = unshadowed[surface.material->id()];
        if (!known) {
            known = surface.material->copy();
            known->receives_shadows = false;
        }
        made = known;
    }
    return shown;
}

std::shared_ptr<Mesh> default_in_hand() {
    static std::shared_ptr<Mesh> kept;
    // Only a success is kept. After a null result the next call looks for the model again.
    if (kept) return kept;
    const auto model = zentrofal_equipment::instance_asset("Fielder_Glove_Game");
    const auto* skeleton = model ? model->find_first<Skeleton>() : nullptr;
    const auto* glove = model ? model->find_first<MeshInstance>("Glove_Left") : nullptr;
    const int bone = skeleton ? skeleton->find_bone("Hand.L") : -1;
    if (bone < 0 || !glove || !glove->mesh) return nullptr;
    const Transform hand = transform_below(*skeleton, *model) * skeleton->global_rest(bone);
    return kept = transformed(glove->mesh, hand.inverse() * transform_below(*glove, *model), true);
}

}  // namespace glove_fit
