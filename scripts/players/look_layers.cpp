/*
 * Keeps a stack of looks as a mark on each mesh instance and works out from it what the instance
 * shows. put_on and take_off both read the stack, change one entry and hand it to show, which sums
 * the ground and the layers upwards and writes mesh, skin and overrides. Reading also notices a
 * mesh that was set from outside, by comparing it with the one shown last.
 */
#include "scripts/players/look_layers.h"

#include <array>
#include <map>
#include <optional>
#include <tuple>

#include "scripts/platform/mesh_lod.h"

using namespace engine;

namespace look_layers {

namespace {

constexpr const char* MARK = "look_layers";

struct Stack {
    Look ground;                  // what the model came with
    std::shared_ptr<Mesh> shown;  // in full detail
    std::array<std::optional<Look>, size_t(Layer::count)> looks;
};

void dye(Look& look, const Dye& with) {
    look.materials.resize(look.mesh->surfaces.size());
    for (size_t i = 0; i < look.materials.size(); ++i) {
        const auto& own = look.mesh->surfaces[i].material;
        if (!own) continue;
        // The dye gets what the layers so far show, or the mesh's own material where they set
        // none. A null answer keeps that.
        if (auto dyed = with(look.materials[i] ? *look.materials[i] : *own, *own, i))
            look.materials[i] = std::move(dyed);
    }
}

Look seen(const Stack& stack, Layer end) {
    Look sum = stack.ground;
    // The end itself is left out: below(gear) adds up the ground and the layers from prepared to
    // wardrobe.
    for (size_t i = 0; i < size_t(end); ++i) {
        if (!stack.looks[i]) continue;
        const Look& look = *stack.looks[i];
        if (look.mesh) sum.mesh = look.mesh;
        if (look.skin) sum.skin = look.skin;
        if (look.another_model) sum.materials.clear();
        if (sum.materials.size() < look.materials.size()) sum.materials.resize(look.materials.size());
        for (size_t surface = 0; surface < look.materials.size(); ++surface) {
            if (look.materials[surface]) sum.materials[surface] = look.materials[surface];
        }
        if (look.dye && sum.mesh) dye(sum, look.dye);
    }
    return sum;
}

// A mesh that somebody put there by hand is the model's own from then on.
Stack stack_of(const MeshInstance& instance) {
    Stack stack = instance.marks.get<Stack>(MARK);
    const auto mesh = mesh_lod::full_mesh(instance);
    if (mesh == stack.shown) return stack;
    // Overrides are read only at the first visit. Later the instance carries those that show
    // wrote, and taking them for the ground would make them permanent.
    if (!stack.shown) {
        for (size_t i = 0; mesh && i < mesh->surfaces.size(); ++i)
            stack.ground.materials.push_back(instance.surface_override(int(i)));
    }
    stack.ground.mesh = stack.shown = mesh;
    stack.ground.skin = instance.skin;
    // Looks with a mesh would hide the new one, so they go; those that only dye or set materials
    // stay and apply to it.
    for (std::optional<Look>& look : stack.looks) {
        if (look && look->mesh) look.reset();
    }
    return stack;
}

void show(MeshInstance& instance, Stack stack) {
    const Look look = seen(stack, Layer::count);
    if (stack.shown != look.mesh) mesh_lod::show(instance, look.mesh);
    // The next stack_of compares with this. If it were not kept up, our own mesh would pass for
    // one set from outside.
    stack.shown = look.mesh;
    instance.skin = look.skin;
    for (size_t i = 0; look.mesh && i < look.mesh->surfaces.size(); ++i)
        instance.set_surface_override(int(i), look.material(i));
    instance.marks.set(MARK, std::move(stack));
}

}  // namespace

void put_on(MeshInstance& instance, Layer layer, Look look) {
    Stack stack = stack_of(instance);
    stack.looks[size_t(layer)] = std::move(look);
    show(instance, std::move(stack));
}

void take_off(MeshInstance& instance, Layer layer) {
    // Leaves an instance that was never layered without a mark and with its overrides as they are.
    if (!wears(instance, layer)) return;
    Stack stack = stack_of(instance);
    stack.looks[size_t(layer)].reset();
    show(instance, std::move(stack));
}

bool wears(const MeshInstance& instance, Layer layer) {
    return instance.marks.has(MARK) && stack_of(instance).looks[size_t(layer)].has_value();
}

Look below(const MeshInstance& instance, Layer layer) { return seen(stack_of(instance), layer); }

std::shared_ptr<Material> tinted(const Material& base, const Vec3& light) {
    static std::map<std::tuple<uint64_t, float, float, float>, std::shared_ptr<Material>> cache;
    // Exact colour values are the key, so all who ask for the same base and light share one copy.
    std::shared_ptr<Material>& made = cache[{base.id(), light.x, light.y, light.z}];
    if (made) return made;
    made = base.copy();
    if (auto* shaded = dynamic_cast<ShaderMaterial*>(made.get())) shaded->set("tint", light);
    if (auto* standard = dynamic_cast<StandardMaterial*>(made.get())) standard->albedo = Color::of_linear(light);
    return made;
}

std::string_view shown_part(std::string_view instance) {
    // One ending goes, and only at the end: Glove_Left_FP gives Glove_Left, while FP_Sleeves stays
    // whole.
    for (const std::string_view copy : {"_RunnerShadow", "_RunnerFP", "_BatFP", "_FP"}) {
        if (instance.ends_with(copy)) return instance.substr(0, instance.size() - copy.size());
    }
    return instance;
}

}  // namespace look_layers
