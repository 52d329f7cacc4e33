/*
 * Cuts a skinned part down to the triangles that one eye may see, and hangs the result beside the
 * part. The copy's name steers it all: add_copy joins part name and ending, and cut and left_of
 * read from it what has to go. Cut meshes and changed materials are kept for the run and shared.
 * The skin is not in the key of a cut mesh, so one mesh has to come with the same binds each time.
 */
#include "scripts/players/own_view.h"

#include <algorithm>
#include <map>

#include "scripts/players/derived_meshes.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/surface_parts.h"

using namespace engine;

namespace own_view {

namespace {

// Least weight of a vertex on bones that are cut away, or on the arms that alone stay.
constexpr float OF_FIELDER = 0.6f, OF_RUNNER = 0.3f, ON_ARMS = 0.55f;

// The neck goes from the body alone; any other part that hangs on it stays in view.
bool hidden_from_fielder(std::string_view bone, std::string_view part) {
    static constexpr std::string_view NAMES[] = {
        "Head",   "UpperArm.L", "UpperArm.R",    "Forearm.L",   "Forearm.R",
        "Hand.L", "Hand.R",     "Glove_Fingers", "Glove_Thumb", "ReceivePocket"};
    return std::ranges::find(NAMES, bone) != std::end(NAMES) || bone.starts_with("Finger") ||
           (bone == "Neck" && part == "Body");
}

// A batter keeps a triangle only with all three corners on his arms, the others only with no
// corner on a hidden bone. A vertex that hangs 0.4 on the head and 0.6 on the chest goes for a
// runner, whose limit is 0.3, but stays for a fielder, whose limit is 0.6.
std::vector<uint32_t> left_of(const Surface& surface, const Skin& skin, std::string_view copy) {
    if (copy.ends_with("_BatFP"))
        return surface_parts::triangles(surface, surface_parts::on_arms(surface, skin, "LR", ON_ARMS), 3, 3);
    const bool running = copy.ends_with("_RunnerFP");
    std::vector<bool> hidden;
    for (const Skin::Bind& bind : skin.binds)
        hidden.push_back(running ? bind.bone == "Head"
                                 : hidden_from_fielder(bind.bone, look_layers::shown_part(copy)));
    return surface_parts::triangles(
        surface, surface_parts::hung_on(surface, hidden, running ? OF_RUNNER : OF_FIELDER), 0, 0);
}

// What a runner or a batter sees of himself takes no shadows: his whole body would throw them.
std::shared_ptr<Material> before_the_eye(const std::shared_ptr<Material>& shown) {
    static std::map<uint64_t, std::shared_ptr<Material>> cache;
    if (!shown) return nullptr;
    // A new key leaves an empty pointer here; through the reference the copy goes straight into
    // the cache.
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

std::shared_ptr<Mesh> cut(std::string_view copy, const std::shared_ptr<Mesh>& part, const Skin& skin) {
    const std::string_view name = look_layers::shown_part(copy);
    // A runner loses triangles of his Body alone: "Belt_RunnerFP" gets the belt's own mesh back,
    // uncut.
    if (name == copy || copy.ends_with("_RunnerShadow") || (copy.ends_with("_RunnerFP") && name != "Body")) return part;
    static DerivedMeshes<std::pair<uint64_t, std::string>> cache;
    return cache.get({part->id(), std::string(copy)}, {part}, [&]() -> std::shared_ptr<Mesh> {
        const auto mesh = std::make_shared<Mesh>();
        mesh->name = copy;
        for (const Surface& surface : part->surfaces) {
            const std::vector<uint32_t> left = left_of(surface, skin, copy);
            if (!left.empty()) mesh->surfaces.push_back(surface_parts::cut(surface, left));
        }
        // Null makes add_copy return before it has made a node.
        return mesh->surfaces.empty() ? nullptr : mesh;
    });
}

MeshInstance* add_copy(MeshInstance& part, std::string_view ending) {
    const std::string name = part.name + std::string(ending);
    const auto mesh = part.mesh && part.skin ? cut(name, part.mesh, *part.skin) : nullptr;
    if (!mesh) return nullptr;
    // The part has to hang in a tree already, for the copy is made under its parent.
    MeshInstance& copy = part.parent()->make<MeshInstance>(name, mesh);
    copy.skin = part.skin;
    copy.set_skeleton(part.skeleton());
    copy.set_transform(part.transform());
    look_layers::Look look{.materials = look_layers::below(part, look_layers::Layer::model).materials};
    if (ending == "_BatFP" || ending == "_RunnerFP") {
        for (std::shared_ptr<Material>& material : look.materials) material = before_the_eye(material);
    }
    look_layers::put_on(copy, look_layers::Layer::prepared, std::move(look));
    return &copy;
}

}  // namespace own_view
