/*
 * Makes the meshes and materials that gear is built from. prop merges the surfaces of a model file
 * by material name and dyes them; crop cuts a shell, or what is left without it, out of a skinned
 * mesh by its bone weights. A crop carries a list of the surfaces it came from, which cropped_from
 * reads to find the right material again. hand_frame gives the space in which hand gear is placed,
 * and preview_gloves puts these parts together for show. Results are cached by their inputs and
 * shared, apart from the preview's nodes.
 */
#include "scripts/players/gear_meshes.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "engine/visual/model.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/players/derived_meshes.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/player_bones.h"
#include "scripts/players/surface_parts.h"

using namespace engine;

namespace gear_meshes {

namespace {

constexpr const char* SURFACES = "cropped_from";

std::shared_ptr<Material> dyed(const std::shared_ptr<Material>& own, const std::string& name,
                               const std::string& colour) {
    const auto* standard = dynamic_cast<const StandardMaterial*>(own.get());
    // Works on a copy, so the model's own material keeps its colour. Without a standard material
    // to copy it starts from a plain one.
    const auto made = standard ? std::make_shared<StandardMaterial>(*standard) : std::make_shared<StandardMaterial>();
    made->name = name;
    made->specular = 0.3f;
    if (name.find("Dye") != std::string::npos) made->albedo = Color::hex(colour);
    // Comes after the dye, so a name with both words ends up with the lens colour.
    if (name.find("Lens") != std::string::npos) {
        made->cull = Cull::none;
        made->roughness = 0.3f;
        made->metallic = 0;
        made->albedo = Color::hex("#171e25");
    }
    return made;
}

// A little above what it was cut from, and in a colour of its own.
Surface laid_on(Surface part, float above) {
    // Fills in missing normals as straight up, so that the loop below finds one for each position.
    part.normals.resize(part.positions.size(), {0, 1, 0});
    for (size_t v = 0; v < part.positions.size(); ++v) part.positions[v] += above * part.normals[v];
    // Without texture coordinates the positions stand in, so that a texture still varies over the
    // surface.
    if (part.uvs.empty())
        for (const Vec3& position : part.positions) part.uvs.emplace_back(position);
    part.colors.clear();
    return part;
}

}  // namespace

std::shared_ptr<StandardMaterial> material(const std::string& kind, const std::string& colour) {
    static std::map<std::pair<std::string, std::string>, std::shared_ptr<StandardMaterial>> cache;
    // The reference points into the map, so assigning to made also fills the cache.
    std::shared_ptr<StandardMaterial>& made = cache[{kind, colour}];
    if (made) return made;
    made = std::make_shared<StandardMaterial>();
    made->name = "Equipment0240_" + kind;
    made->albedo = Color::hex(colour);
    made->roughness = 0.8f;
    made->specular = 0.28f;
    // Other kinds stay plain, without a texture. These two are also drawn from both sides, as a
    // shell is open where it was cut and its inside can show.
    if (kind == "glove" || kind == "sleeve") {
        made->normal_texture = Texture::load(
            kind == "glove" ? "assets/surfaces/leather_normal.jpg" : "assets/surfaces/cloth_weave_normal.png", false);
        made->normal_scale = 0.14f;
        made->uv_scale = Vec2(6);
        made->cull = Cull::none;
    }
    return made;
}

std::shared_ptr<Mesh> prop(const std::string& asset, const std::string& colour) {
    static std::map<std::pair<std::string, std::string>, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& made = cache[{asset, colour}];
    if (made) return made;
    // Stored before the file is looked for: if there is none, the empty mesh stays in the cache
    // and later calls get it without another try. Callers can thus use the result without a null
    // check.
    made = std::make_shared<Mesh>();
    made->name = asset;
    const Node3D* model =
        models::original((asset == "Necklace" ? "assets/zentrofal/" : "assets/equipment_0240/") + asset + ".glb");
    if (!model) return made;
    for (const MeshInstance* piece : model->all<MeshInstance>()) {
        for (size_t i = 0; piece->mesh && i < piece->mesh->surfaces.size(); ++i) {
            const auto own = piece->active_material(int(i));
            // A surface without a material is filed under a name containing Dye, so it takes the
            // item's colour.
            const std::string name = own ? own->name : "Gear_Dye";
            // Surfaces with the same material name become one, with the material of the first.
            // emplace hands back a new iterator, because the vector may have moved.
            auto group = std::ranges::find(made->surfaces, name, &Surface::name);
            if (group == made->surfaces.end()) {
                group = made->surfaces.emplace(group);
                group->name = name;
                group->material = dyed(own, name, colour);
            }
            // Brings the piece into the model's space, since pieces with different transforms end
            // up in one surface.
            group->append(piece->mesh->surfaces[i], transform_below(*piece, *model));
        }
    }
    return made;
}

// A bind names its bone or gives its index; the name goes first. Without skin, skeleton or a valid
// index the text is empty.
std::string bind_name(const MeshInstance& skinned, int at) {
    if (!skinned.skin || at < 0 || size_t(at) >= skinned.skin->binds.size()) return {};
    const Skin::Bind& bind = skinned.skin->binds[size_t(at)];
    if (!bind.bone.empty()) return bind.bone;
    const Skeleton* skeleton = skinned.skeleton();
    return skeleton && bind.bone_index >= 0 && bind.bone_index < skeleton->bone_count()
               ? skeleton->bone_name(bind.bone_index)
               : "";
}

static std::shared_ptr<Mesh> cut(const Mesh& mesh, const MeshInstance& skinned, bool hands, const std::string& side,
                                 bool remove) {
    std::vector<bool> counts;
    // counts runs parallel to the binds, as the weights refer to them by number. With side "L",
    // Hand.L counts and Hand.R does not; with an empty side both do.
    for (size_t i = 0; i < skinned.skin->binds.size(); ++i) {
        const std::string bone = bind_name(skinned, int(i));
        const bool region = hands ? bone.starts_with("Hand.") || bone.starts_with("Finger")
                                  : bone.starts_with("Forearm.") || bone.starts_with("UpperArm.");
        counts.push_back(region && (side.empty() || bone.ends_with("." + side)));
    }
    // The shell is pushed out 2.5 mm for gloves and 3 mm for sleeves; gear_wear's GLOVE and SLEEVE
    // repeat these numbers and must change with them. With remove nothing is pushed, so the rest
    // stays in place.
    const float threshold = hands ? 0.82f : 0.72f, push = remove ? 0 : hands ? 0.0025f : 0.003f;
    const auto cropped = std::make_shared<Mesh>();
    std::vector<int> from;
    for (size_t at = 0; at < mesh.surfaces.size(); ++at) {
        const Surface& surface = mesh.surfaces[at];
        if (surface.weights_per_vertex == 0) continue;
        const std::vector<bool> within = surface_parts::hung_on(surface, counts, threshold);
        const auto triangles = surface_parts::triangles(surface, within, remove ? 0 : 3, remove ? 0 : 3);
        if (triangles.empty()) continue;
        cropped->surfaces.push_back(laid_on(surface_parts::cut(surface, triangles), push));
        // Surfaces that give no triangles are left out, so the numbers shift. If 0 and 2 of three
        // remain, the list is {0, 2} and surface 1 of the crop was 2.
        from.push_back(int(at));
    }
    if (cropped->surfaces.empty()) return nullptr;
    cropped->name = mesh.name + (hands ? "_glove" : "_sleeve");
    cropped->marks.set(SURFACES, from);
    return cropped;
}

// Any kind but "glove" means the arms. The skin's id is in the key beside the mesh's, because its
// binds decide which vertices belong to the region.
std::shared_ptr<Mesh> crop(const MeshInstance& skinned, const std::string& kind, const std::string& side, bool remove) {
    const auto mesh = mesh_lod::full_mesh(skinned);
    if (!mesh || !skinned.skin) return nullptr;
    const bool hands = kind == "glove";
    static DerivedMeshes<std::tuple<uint64_t, uint64_t, bool, std::string, bool>> cache;
    return cache.get({mesh->id(), skinned.skin->id(), hands, side, remove}, {mesh},
                     [&] { return cut(*mesh, skinned, hands, side, remove); });
}

int cropped_from(const Mesh& crop, int surface) {
    const auto from = crop.marks.get<std::vector<int>>(SURFACES);
    // A number without an entry in the list comes back as it was given.
    return surface >= 0 && size_t(surface) < from.size() ? from[size_t(surface)] : surface;
}

Transform hand_frame(const Skeleton& skeleton, const std::string& side) {
    const auto bone = [&](const char* name) { return skeleton.find_bone(name + side); };
    const int hand = bone("Hand."), middle = bone("Finger3_1."), index = bone("Finger2_1."),
              little = bone("Finger5_1."), fore = bone("Forearm.");
    // Without a hand bone the frame is the default transform.
    if (hand < 0) return {};
    const auto at = [&](int of) { return skeleton.global_rest(of).origin; };
    const Vec3 wrist = at(hand);
    if (middle < 0 && bone("PalmLong.") >= 0) {  // a hand without fingers still shows its palm
        const HandFrames palms = hand_frames(skeleton);
        const Basis palm = skeleton.global_rest(hand).basis * (side == "L" ? palms.left : palms.right);
        // Turning both x and z round for the left is half a turn about y, so the frame stays
        // right-handed.
        return {side == "L" ? Basis(-palm[0], palm[1], -palm[2]) : palm, wrist};
    }
    // Without the middle finger y carries on the line of the forearm, and without that it points
    // up.
    const Vec3 y = normalized_or(middle >= 0 ? at(middle) - wrist : fore >= 0 ? wrist - at(fore) : Vec3(0), {0, 1, 0});
    // The line from Finger5_1 to Finger2_1 is made square to y, as a basis needs. Under 1 cm it is
    // too short to give a direction, and x falls back to the skeleton's own.
    const Vec3 across = slide(index >= 0 && little >= 0 ? at(index) - at(little) : glm::cross(y, Vec3(0, 0, 1)), y);
    const Vec3 x = glm::length(across) < 0.01f ? Vec3(1, 0, 0) : glm::normalize(across);
    return {Basis(x, y, normalized_or(glm::cross(x, y), {0, 0, 1})), wrist};
}

std::unique_ptr<Node3D> preview_gloves(const std::string& colour) {
    auto pair = std::make_unique<Node3D>("BattingGlovesPreview");
    const Node3D* player = models::original("assets/player/fielder.glb");
    const auto* body = player ? player->find_first<MeshInstance>("Body") : nullptr;
    const Skeleton* skeleton = body ? body->skeleton() : nullptr;
    const auto skin = skeleton ? crop(*body, "glove", "R") : nullptr;
    // If the model, its body, the skeleton or the hand's skin is missing, the pair comes back
    // empty but never null.
    if (!skin) return pair;
    // Brought into the hand's frame, so that shell and cuff can share one place below.
    const auto shell = glove_fit::transformed(skin, hand_frame(*skeleton, "R").inverse() * body->transform(), true);
    for (const float side : {-1.0f, 1.0f}) {  // the left one is the other's mirror image
        const Transform place(Basis(Vec3(side, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)), {side * 0.075f, -0.08f, 0});
        auto& glove = pair->make<MeshInstance>("Glove", shell);
        glove.override_material = material("glove", colour);
        glove.set_transform(place);
        pair->make<MeshInstance>("Cuff", prop("glove_details", colour)).set_transform(place);
    }
    return pair;
}

}  // namespace gear_meshes
