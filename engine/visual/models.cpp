/*
 * Loads models by name, keeps one original of each in a map and hands out copies of its node tree.
 * instance asks original, which reads the file on the first request, and then calls duplicate.
 * There a Copier builds the new nodes first and points them at the copied skeletons afterwards.
 * The map is touched only under cache_mutex, while reading and copying run without it. A name that
 * failed is kept as null and not read again before forget_all.
 */
#include <map>
#include <mutex>
#include <set>

#include "engine/core/log.h"
#include "engine/io/kept_resource.h"
#include "engine/visual/gltf_reader.h"
#include "engine/visual/model.h"

namespace engine::models {

namespace {

std::map<std::string, std::unique_ptr<Node3D>>& cache() {
    static std::map<std::string, std::unique_ptr<Node3D>> models;
    return models;
}

// Serves one duplication: copy() fills the three lists below while it walks the tree, and bind()
// uses them up. The lists hold plain pointers into both trees, so bind() has to run while both are
// alive.
class Copier {
public:
    std::unique_ptr<Node> copy(const Node& from) {
        std::unique_ptr<Node> to = make(from);
        // A node that make() cannot build is left out together with everything below it, since its
        // children are not visited.
        if (!to) return nullptr;
        to->name = from.name;
        to->marks = from.marks;
        to->run_mode = from.run_mode;
        if (const Node3D* place = from.node3d()) {
            Node3D& copied = *to->node3d();
            copied.visible = place->visible;
            // A BoneAttachment does not take over the original's transform; it gets its bone name
            // in make().
            if (!dynamic_cast<const BoneAttachment*>(place)) copied.set_transform(place->transform());
            copied.set_top_level(place->top_level());
        }
        for (const auto& child : from.children()) {
            if (auto below = copy(*child)) to->add(std::move(below));
        }
        return to;
    }
    // Once all are made: who follows a skeleton of the original follows its copy.
    void bind() {
        // This cannot happen during the walk: a mesh or player may come before its skeleton in the
        // tree, and the copy would not exist yet.
        for (const auto& [instance, skeleton] : _bound) instance->set_skeleton(copy_of(skeleton));
        for (const auto& [player, skeleton] : _players) player->set_skeleton(copy_of(skeleton));
    }

private:
    Skeleton* copy_of(Skeleton* skeleton) const {
        const auto at = _skeletons.find(skeleton);
        // A skeleton outside the copied subtree has no copy, so the new node follows the very same
        // one.
        return at == _skeletons.end() ? skeleton : at->second;
    }

    // Builds the bare node of the right class; copy() adds name, place and children.
    std::unique_ptr<Node> make(const Node& from) {
        if (const auto* skeleton = dynamic_cast<const Skeleton*>(&from)) {
            auto made = std::make_unique<Skeleton>();
            for (int i = 0; i < skeleton->bone_count(); ++i)
                made->add_bone(skeleton->bone_name(i), skeleton->bone_parent(i), skeleton->rest(i));
            // Poses come after all bones, as they are given for the whole skeleton at once.
            made->set_poses(skeleton->poses());
            _skeletons[skeleton] = made.get();
            return made;
        }
        if (const auto* instance = dynamic_cast<const MeshInstance*>(&from)) return copy_instance(*instance);
        if (const auto* batch = dynamic_cast<const MultiMesh*>(&from)) {
            auto made = std::make_unique<MultiMesh>();
            copy_visual(*batch, *made);
            made->mesh = batch->mesh;
            made->override_material = batch->override_material;
            made->set_instances(batch->instances());
            return made;
        }
        if (const auto* attachment = dynamic_cast<const BoneAttachment*>(&from))
            return std::make_unique<BoneAttachment>(attachment->bone_name());
        if (const auto* player = dynamic_cast<const AnimationPlayer*>(&from)) {
            auto made = std::make_unique<AnimationPlayer>();
            for (const std::string& name : player->clip_names()) {
                const auto clip = player->clip(name);
                // The listed name is the library, one separating character and the clip's own
                // name. With "walk" in library "moves" that is 10 characters, 10 - 4 = 6, so the
                // first 5 are the library. A difference of 0 means no library.
                const size_t library = name.size() - clip->name.size();
                made->add_clip(clip, std::string_view(name).substr(0, library ? library - 1 : 0));
            }
            made->speed = player->speed;
            made->set_manual(player->manual());
            made->set_active(player->active());
            if (Skeleton* skeleton = player->skeleton()) _players.emplace_back(made.get(), skeleton);
            return made;
        }
        // Exact types here, unlike the casts above: a class derived from Node3D or Node that no
        // cast has caught must not come out as a plain node without its own data.
        if (typeid(from) == typeid(Node3D)) return std::make_unique<Node3D>();
        if (typeid(from) == typeid(Node)) return std::make_unique<Node>();
        return nullptr;  // a component's own node knows better how it is built
    }

    std::unique_ptr<Node> copy_instance(const MeshInstance& from) {
        auto made = std::make_unique<MeshInstance>(from.mesh);
        copy_visual(from, *made);
        made->skin = from.skin;
        made->override_material = from.override_material;
        made->overlay_material = from.overlay_material;
        // Without a mesh there are no surfaces to go through, and neither overrides nor shape
        // weights are copied.
        const int surfaces = from.mesh ? int(from.mesh->surfaces.size()) : 0;
        for (int i = 0; i < surfaces; ++i) {
            if (auto material = from.surface_override(i)) made->set_surface_override(i, material);
            // Weights belong to the instance by shape number, not to a surface, so surfaces with
            // equally many shapes just set the same values again.
            for (int shape = 0; shape < int(from.mesh->surfaces[size_t(i)].shapes.size()); ++shape)
                made->set_shape_weight(shape, from.shape_weight(shape));
        }
        // Only a skeleton other than the nearest one above is noted for bind(); the others need no
        // entry there.
        if (Skeleton* skeleton = from.skeleton(); skeleton && skeleton != from.ancestor<Skeleton>())
            _bound.emplace_back(made.get(), skeleton);
        return made;
    }

    static void copy_visual(const VisualNode& from, VisualNode& to) {
        to.layers = from.layers;
        to.shadows = from.shadows;
        to.transparency = from.transparency;
        to.near_limit = from.near_limit, to.near_fade = from.near_fade;
        to.far_limit = from.far_limit, to.far_fade = from.far_fade;
        to.fixed_bounds = from.fixed_bounds;
        to.cull_margin = from.cull_margin;
    }

    std::map<const Skeleton*, Skeleton*> _skeletons;
    std::vector<std::pair<MeshInstance*, Skeleton*>> _bound;
    std::vector<std::pair<AnimationPlayer*, Skeleton*>> _players;
};

}  // namespace

static std::mutex cache_mutex;  // loading threads come here as well

const Node3D* original(const std::string& resource_name) {
    {
        const std::lock_guard lock(cache_mutex);
        if (const auto known = cache().find(resource_name); known != cache().end()) return known->second.get();
    }
    // Read without the lock, so other threads can still get at known models meanwhile. Two threads
    // may then read the same file; try_emplace keeps the first result and the second is dropped.
    std::unique_ptr<Node3D> model;
    if (const auto file = files::read_to_keep(resource_name)) model = read(*file, resource_name);
    else log_warning("There is no model " + resource_name);
    const std::lock_guard lock(cache_mutex);
    return cache().try_emplace(resource_name, std::move(model)).first->second.get();  // who came first holds
}

std::unique_ptr<Node3D> instance(const std::string& resource_name) {
    const Node3D* model = original(resource_name);
    return model ? duplicate(*model) : nullptr;
}

bool exists(const std::string& resource_name) { return files::resource_exists(resource_name); }

void forget_all() {
    // Pointers handed out by original() end here, so nobody may still be using one.
    const std::lock_guard lock(cache_mutex);
    cache().clear();
}

std::unique_ptr<Node3D> duplicate(const Node3D& original) {
    Copier copier;
    std::unique_ptr<Node> copy = copier.copy(original);
    if (!copy) return nullptr;
    copier.bind();
    // The same object under its Node3D type: release() gives up the first owner so that the second
    // alone deletes it.
    return std::unique_ptr<Node3D>(copy.release()->node3d());
}

std::unique_ptr<Node3D> read(const Bytes& glb, const std::string& name_for_messages) {
    std::string problem;
    auto model = gltf::read_model(glb, name_for_messages, problem);
    if (!model) log_warning("Cannot read the model " + name_for_messages + ": " + problem);
    return model;
}

}  // namespace engine::models
