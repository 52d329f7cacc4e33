/*
 * Turns model files into things a body can wear or hold: props merged into one mesh, role gloves
 * bound to the body's own bones, and bats stretched between two points. Meshes, glove rows and
 * fitted skins are kept in static caches for the run, so callers share them and must not alter
 * them; skinned_bat hands out a copy instead. A glove goes from glove_row through fitted_skin into
 * a layer over the body's left glove. Before that it may wait in a list until
 * let_gloves_wait(false).
 */
#include "scripts/players/zentrofal_equipment.h"

#include <array>
#include <map>
#include <tuple>
#include <utility>

#include "engine/visual/model.h"
#include "scripts/players/equipment_collection.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/look_layers.h"

using namespace engine;

namespace zentrofal_equipment {

std::unique_ptr<Node3D> instance_asset(const std::string& name) {
    return models::instance("assets/zentrofal/" + name + ".glb");
}

std::shared_ptr<Mesh> in_one_piece(const Node3D& model) {
    const auto whole = std::make_shared<Mesh>();
    for (const MeshInstance* piece : model.all<MeshInstance>()) {
        if (!piece->mesh) continue;
        for (size_t i = 0; i < piece->mesh->surfaces.size(); ++i) {
            // Each source surface keeps a surface of its own, so that its lods and material can be
            // carried over one to one.
            Surface& surface = whole->surfaces.emplace_back();
            surface.append(piece->mesh->surfaces[i], transform_below(*piece, model));
            surface.lods = piece->mesh->surfaces[i].lods;
            // The material in force on the piece, not the one in its mesh, since the piece itself
            // does not outlast the merge.
            surface.material = piece->active_material(int(i));
        }
    }
    return whole;
}

std::shared_ptr<Mesh> prop_mesh(const std::string& name) {
    static std::map<std::string, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& prop = cache[name];
    if (prop) return prop;
    const auto model = instance_asset(name);
    // A model without its file is remembered as an empty mesh. That is not null, so the next call
    // returns it and does not try to load again.
    prop = model ? in_one_piece(*model) : std::make_shared<Mesh>();
    prop->name = name;
    return prop;
}

MeshInstance& attach_prop(Skeleton& skeleton, const std::string& bone, const std::string& asset,
                          const Transform& placement, const std::string& name, uint32_t layers) {
    MeshInstance& prop =
        skeleton.make<BoneAttachment>(name + "_Attach", bone).make<MeshInstance>(name, prop_mesh(asset));
    prop.layers = layers;
    const int at = skeleton.find_bone(bone);
    // Brings the placement from skeleton space into that of the bone: with an unturned bone
    // resting at y 1.3, a prop placed at y 1.5 hangs 0.2 above it. An unknown bone leaves the
    // placement as given.
    prop.set_transform(at < 0 ? placement : skeleton.global_rest(at).inverse() * placement);
    return prop;
}

const GloveRow& glove_row(const std::string& variant) {
    static std::map<std::string, GloveRow> cache;
    // The row is entered before loading, so each variant is tried once. If that fails it stays
    // without mesh and skin, which set_glove checks for.
    const auto [known, fresh] = cache.try_emplace(variant);
    GloveRow& row = known->second;
    const auto model = fresh ? instance_asset(variant + "_Game") : nullptr;
    if (!model) return row;
    if (const auto* glove = model->find_first<MeshInstance>("Glove_Left")) {
        row.mesh = glove->mesh;
        row.skin = glove->skin;
    }
    if (const auto* skeleton = model->find_first<Skeleton>()) {
        // Keeps the names in index order, as fitted_skin looks them up by a bind's bone index.
        for (int bone = 0; bone < skeleton->bone_count(); ++bone) row.bones.push_back(skeleton->bone_name(bone));
    }
    return row;
}

// Needs a row that has a skin. The cache key is the variant plus all bone names in order, since
// the bone indices written below hold just for that order.
std::shared_ptr<Skin> fitted_skin(const GloveRow& row, const Skeleton& skeleton, const std::string& key) {
    static std::map<std::string, std::shared_ptr<Skin>> cache;
    std::string signature = key + "/";
    for (int bone = 0; bone < skeleton.bone_count(); ++bone) signature += skeleton.bone_name(bone) + ",";
    std::shared_ptr<Skin>& skin = cache[signature];
    if (skin) return skin;
    skin = row.skin->copy();
    for (Skin::Bind& bind : skin->binds) {
        // A bind may know its bone by index alone, and that index counts in the glove's skeleton.
        // It has to become a name before the index is overwritten with the one from this body.
        if (bind.bone.empty() && bind.bone_index >= 0 && size_t(bind.bone_index) < row.bones.size())
            bind.bone = row.bones[size_t(bind.bone_index)];
        if (skeleton.find_bone(bind.bone) < 0) bind.bone = "Pelvis";
        bind.bone_index = skeleton.find_bone(bind.bone);
    }
    return skin;
}

static bool gloves_wait = false;
// Bodies are held by handle, as one may be gone before its turn comes; set_glove then returns at
// once.
static std::vector<std::pair<Handle<Node>, std::string>> waiting_for_gloves;

void let_gloves_wait(bool wait) {
    gloves_wait = wait;
    if (wait) return;
    // The flag is already false here, or set_glove would queue them again. The list is emptied
    // before the loop because set_glove erases from it.
    for (const auto& [body, role] : std::exchange(waiting_for_gloves, {})) set_glove(body.get(), role);
}

void set_glove(Node* root, std::string_view role) {
    auto* skeleton = root ? root->find_first<Skeleton>() : nullptr;
    if (!skeleton) return;
    // A newer wish replaces the one still waiting: a body queued as "P" and then given a fielder's
    // role must not get the pitcher's glove later. Entries of bodies that are gone are dropped
    // along the way.
    std::erase_if(waiting_for_gloves, [root](const auto& one) { return !one.first || one.first == root; });
    const std::string variant = role == "P" ? "Pitcher_Glove" : role == "1B" ? "FirstBase_Mitt" : "Fielder_Glove";
    if (gloves_wait && variant != "Fielder_Glove") return void(waiting_for_gloves.emplace_back(root, role));
    if (root->marks.get<std::string>("equipment_glove") == variant) return;
    const GloveRow& row = glove_row(variant);
    // Leaves the mark unset, so the body does not count as wearing a glove it never got.
    if (!row.mesh || !row.skin) return;
    for (MeshInstance* glove : root->all<MeshInstance>()) {
        if (!glove->name.starts_with("Glove_Left")) continue;
        look_layers::put_on(*glove, look_layers::Layer::role_glove,
                            {glove_fit::on_hand(row.mesh, glove->transform(), *skeleton),
                             fitted_skin(row, *skeleton, variant), glove_fit::materials(*row.mesh, *glove), true});
    }
    root->marks.set("equipment_glove", variant);
}

std::shared_ptr<Mesh> bat_mesh(const Vec3& knob, const Vec3& tip, const std::string& asked) {
    constexpr float MODEL_LENGTH = 0.86f;  // m, along +y from the knob
    const bool collected = equipment_collection::has(asked);
    // Settled before the cache is asked, so that all unknown colours share the entry of the
    // natural bat.
    const std::string colour = collected || asked == "Orange" || asked == "Brown" ? asked : "Natural";
    static std::map<std::tuple<std::string, std::array<float, 6>>, std::shared_ptr<Mesh>> cache;
    // The points are compared exactly, and each new pair adds a mesh that is kept. Fit for fixed
    // points, not for ones that move every frame.
    std::shared_ptr<Mesh>& bat = cache[{colour, {knob.x, knob.y, knob.z, tip.x, tip.y, tip.z}}];
    if (bat) return bat;
    const Vec3 y = normalized_or(tip - knob, {0, 1, 0});
    Vec3 x = glm::cross(y, Vec3(0, 0, -1));
    // For a bat nearly along z the first cross product has almost no length, and normalizing it
    // would give a useless axis; below about 2 degrees another helper axis is taken.
    if (glm::dot(x, x) < 0.001f) x = glm::cross(y, Vec3(1, 0, 0));
    x = glm::normalize(x);
    // Only the y column is scaled: points 0.43 m apart give 0.43 / 0.86 = 0.5, half the length at
    // full thickness.
    const Transform placement({x, y * (glm::distance(knob, tip) / MODEL_LENGTH), glm::cross(x, y)}, knob);
    const auto source = collected ? equipment_collection::mesh(colour) : prop_mesh("Baseball_Bat_" + colour);
    return bat = glove_fit::transformed(source, placement);
}

std::shared_ptr<Mesh> skinned_bat(const Vec3& knob, const Vec3& tip, const std::string& colour, const Skin& skin) {
    // A copy, because the weights written below would otherwise end up in the shared bat.
    const auto bat = bat_mesh(knob, tip, colour)->copy();
    const auto hand = std::find_if(skin.binds.begin(), skin.binds.end(),
                                   [](const Skin::Bind& bind) { return bind.bone == "Hand.R"; });
    // Vertices refer to the place in the skin's list of binds, not to the bone index of the
    // skeleton. Without a bind for the right hand the first one is used.
    const auto bind = uint16_t(hand == skin.binds.end() ? 0 : hand - skin.binds.begin());
    for (Surface& surface : bat->surfaces) {
        surface.weights_per_vertex = 4;
        surface.bones.assign(surface.positions.size() * 4, 0);
        surface.weights.assign(surface.positions.size() * 4, 0.0f);
        // Four slots belong to each vertex, vertex 2 having slots 8 to 11. The first carries the
        // whole weight, so the bat follows the hand rigidly.
        for (size_t i = 0; i < surface.bones.size(); i += 4) {
            surface.bones[i] = bind;
            surface.weights[i] = 1;
        }
    }
    return bat;
}

}  // namespace zentrofal_equipment
