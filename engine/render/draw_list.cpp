/*
 * Turns a world's nodes into sorted lists of surfaces to draw for one camera. A walk down the tree
 * gathers the shown nodes by kind; the DrawList constructor then tests each mesh node and batch
 * for visibility and shadow casting, and splits it into one item per surface. Skinned items share
 * bone palettes, and their plain shadow parts are joined into bodies. FormFacts outlives a single
 * list and caches, by mesh id and version, what is costly to learn from triangles. Sorting comes
 * last, once the lists are complete.
 */
#include "engine/render/draw_list.h"

#include <algorithm>
#include <limits>
#include <typeinfo>
#include <unordered_map>

namespace engine {

// A point is inside clip space where -w <= x <= w, and likewise for y and z, so sums and
// differences of the matrix rows give the planes. The near plane stands last, so that a count of 5
// leaves out just that one. The planes are not normalised: only the sign of a result counts, not
// its length.
Frustum::Frustum(const glm::mat4& m, bool near_plane) : _count(near_plane ? 6 : 5) {
    const auto row = [&](int i) { return Vec4(m[0][i], m[1][i], m[2][i], m[3][i]); };
    const Vec4 x = row(0), y = row(1), z = row(2), w = row(3);
    _planes[0] = w + x, _planes[1] = w - x, _planes[2] = w + y, _planes[3] = w - y, _planes[4] = w - z,
    _planes[5] = w + z;
}

// Errs towards seeing: a box that lies outside near an edge of the frustum may pass, because no
// single plane has all of it behind. An empty box never meets.
bool Frustum::meets(const Aabb& box) const {
    if (box.is_empty()) return false;
    for (int i = 0; i < _count; ++i) {
        const Vec4& p = _planes[i];
        // The corner that lies farthest inside.
        const float inside = p.x * (p.x > 0 ? box.high.x : box.low.x) + p.y * (p.y > 0 ? box.high.y : box.low.y) +
                             p.z * (p.z > 0 ? box.high.z : box.low.z) + p.w;
        if (inside < 0) return false;
    }
    return true;
}

// The same lens for another stretch of what it sees.
static glm::mat4 between(glm::mat4 lens, float from, float to) {
    // Only these two terms of a perspective matrix hold the near and far planes, so both stretches
    // land on the same pixels. From 0.25 to 100 they become about -1.005 and -0.501, which puts a
    // point 0.25 m ahead at depth -1.
    lens[2][2] = -(to + from) / (to - from);
    lens[3][2] = -2 * to * from / (to - from);
    return lens;
}

// A near plane at 0.03 m with a far one at 1000 m needs the split; with the far one at 0.4 m it
// does not, as that is not beyond 2 * END = 0.5 m.
bool NearRange::needed(const Camera& camera) {
    return !camera.orthographic && camera.near_plane < END && camera.far_plane > 2 * END;
}

glm::mat4 NearRange::lens(const Camera& camera, float aspect) {
    // The two overlap a little: no gap shows between them.
    return needed(camera) ? between(camera.projection(aspect), camera.near_plane, END * 1.01f)
                          : camera.projection(aspect);
}

glm::mat4 NearRange::lens_beyond(const Camera& camera, float aspect) {
    return needed(camera) ? between(camera.projection(aspect), END, camera.far_plane) : camera.projection(aspect);
}

static constexpr float CELL = 4;   // m
static constexpr float NEAR = 0.6f;  // m: the near range reaches no farther into its corners

// Packs 21 bits of each coordinate; a negative one keeps its low bits, so -1 becomes 0x1fffff.
// Cells 2^21 apart share a key, which can only report something near where nothing is, never hide
// it.
static uint64_t cell_key(int x, int y, int z) {
    return uint64_t(x & 0x1fffff) << 42 | uint64_t(y & 0x1fffff) << 21 | uint64_t(z & 0x1fffff);
}

// Marks each cell that a triangle's box touches. Strips and surfaces with shapes are not taken
// apart: they set `everywhere`, which ends the search and answers yes for any place.
FormFacts::Cells FormFacts::_fill(const Mesh& mesh) {
    constexpr int MOST = 20000;  // cells of one triangle
    Cells found;
    found.version = mesh.version();
    for (const Surface& surface : mesh.surfaces) {
        const size_t corners = surface.indices.empty() ? surface.positions.size() : surface.indices.size();
        if (surface.strip || !surface.shapes.empty()) found.everywhere = true;
        for (size_t i = 0; i + 2 < corners && !found.everywhere; i += 3) {
            Aabb box = Aabb::empty();
            for (size_t k = i; k < i + 3; ++k)
                box.add(surface.positions[surface.indices.empty() ? k : surface.indices[k]]);
            // Growing the box here lets any_near look into a single cell. A triangle from x = 4.5
            // to 7.5 lies in cell 1 alone, but 3.9 / 4 and 8.1 / 4 make it fill cells 0 to 2.
            const glm::ivec3 low = glm::floor((box.low - NEAR) / CELL), high = glm::floor((box.high + NEAR) / CELL);
            const glm::ivec3 count = high - low + 1;
            // The product is taken in double, since three large counts could overflow an int.
            if (double(count.x) * count.y * count.z > MOST) found.everywhere = true;
            else
                for (int x = low.x; x <= high.x; ++x)
                    for (int y = low.y; y <= high.y; ++y)
                        for (int z = low.z; z <= high.z; ++z) found.filled.insert(cell_key(x, y, z));
        }
    }
    return found;
}

// `at` is in the mesh's own frame. Clearing has to come before the lookup, or it would destroy the
// entry that `known` refers to.
bool FormFacts::any_near(const Mesh& mesh, const Vec3& at) {
    if (_cells.size() > 1024) _cells.clear();  // most of them are gone
    Cells& known = _cells[mesh.id()];
    if (known.version != mesh.version()) known = _fill(mesh);
    const glm::ivec3 cell = glm::floor(at / CELL);
    return known.everywhere || known.filled.contains(cell_key(cell.x, cell.y, cell.z));
}

// Measured in the mesh's own frame, without the node's scale. All surfaces are counted anew when
// the version changes, and `surface` must be a valid index into them.
float FormFacts::area(const Mesh& mesh, size_t surface) {
    if (_areas.size() > 4096) _areas.clear();
    Areas& known = _areas[mesh.id()];
    if (known.version != mesh.version()) {
        known.version = mesh.version();
        known.surfaces.clear();
        for (const Surface& form : mesh.surfaces) {
            const bool listed = !form.indices.empty();
            const auto corner = [&](size_t i) { return form.positions[listed ? form.indices[i] : i]; };
            // A strip is not measured: its infinite area passes every threshold.
            float area = form.strip ? std::numeric_limits<float>::infinity() : 0;
            for (size_t i = 0; i + 2 < (listed ? form.indices.size() : form.positions.size()); i += 3)
                area += glm::length(glm::cross(corner(i + 1) - corner(i), corner(i + 2) - corner(i))) / 2;
            known.surfaces.push_back(area);
        }
    }
    return known.surfaces[surface];
}

namespace {

constexpr float WIDE = 12;  // m: from there on a form's box says little about what is near

// Whether something of what a box holds may reach the near range.
bool reaches_eye(const DrawItem& item, const Vec3& eye, FormFacts& forms) {
    const Transform& place = item.node->world_transform();
    const Vec3 stretch(glm::length(place.basis[0]), glm::length(place.basis[1]), glm::length(place.basis[2]));
    // The cells and their margin are in metres of the mesh's frame, so they serve only where the
    // node hardly scales. A stretch of 1.02 along one axis is already too much and counts as near.
    if (item.size < WIDE || glm::length(stretch - 1.0f) > 0.01f) return true;
    const Vec3 at = place.inverse() * eye;
    // Bones move a skinned form away from the positions its cells were made from, so it counts as
    // near without a lookup.
    if (item.instance) return item.instance->skin || forms.any_near(*item.mesh, at);
    const Aabb& form = item.mesh->bounds();
    const float reach = glm::length(glm::max(glm::abs(form.low), glm::abs(form.high)));
    // Tests a sphere around each instance's origin. A form of 1 m to each side reaches 1.73 m from
    // its origin; at scale 2 that makes 3.46 + 0.6 = 4.06 m.
    return std::any_of(item.batch->instances().begin(), item.batch->instances().end(), [&](const auto& one) {
        const Basis& b = one.transform.basis;
        const float wide = std::max({glm::dot(b[0], b[0]), glm::dot(b[1], b[1]), glm::dot(b[2], b[2])});
        const Vec3 way = one.transform.origin - at;
        const float most = reach * std::sqrt(wide) + NEAR;
        return glm::dot(way, way) < most * most;
    });
}

enum class Shown : uint8_t { nothing, instance, batch, light, environment, other_world };

// By the node's class, which is looked at once: there are thousands of nodes in each frame.
Shown shown_by(Node& node) {
    // The table lasts from frame to frame and has no lock, so calls must not overlap on several
    // threads. Subclasses pass the casts too and get an entry of their own.
    static std::unordered_map<const std::type_info*, Shown> known;
    const auto [at, fresh] = known.try_emplace(&typeid(node), Shown::nothing);
    if (fresh) {
        if (dynamic_cast<MeshInstance*>(&node)) at->second = Shown::instance;
        else if (dynamic_cast<MultiMesh*>(&node)) at->second = Shown::batch;
        else if (dynamic_cast<Light*>(&node)) at->second = Shown::light;
        else if (dynamic_cast<Environment*>(&node)) at->second = Shown::environment;
        else if (dynamic_cast<View*>(&node)) at->second = Shown::other_world;
    }
    return at->second;
}

void collect_below(Node& above, WorldContents& contents) {
    for (const auto& child : above.children()) {
        Node& node = *child;
        // Skips the whole subtree, not just the node. The root that the walk starts from is not
        // tested itself.
        if (!node.visible_self()) continue;
        switch (shown_by(node)) {
            case Shown::instance: {
                auto& instance = static_cast<MeshInstance&>(node);
                // The constructor dereferences the mesh without asking, so it relies on this test
                // and the one for batches. Children are visited even when the node itself is left
                // out.
                if (instance.mesh && instance.layers) contents.instances.push_back(&instance);
                break;
            }
            case Shown::batch: {
                auto& batch = static_cast<MultiMesh&>(node);
                if (batch.mesh && batch.layers && !batch.instances().empty()) contents.batches.push_back(&batch);
                break;
            }
            case Shown::light: contents.lights.push_back(&static_cast<Light&>(node)); break;
            case Shown::environment:
                // The first environment in depth-first order wins.
                if (!contents.environment) contents.environment = &static_cast<const Environment&>(node);
                break;
            case Shown::other_world:
                // `continue` goes on with the next sibling and so leaves out what is below; the
                // `break` of the other cases leads to the descent.
                if (static_cast<const View&>(node).own_world) continue;
                break;
            case Shown::nothing: break;
        }
        collect_below(node, contents);
    }
}

// 0 outside the distance band, rising over the fades.
float band_opacity(const VisualNode& node, float distance) {
    // A limit of 0 is off, and both fades lie inside the band. With far_limit 50 and far_fade 10,
    // opacity is 1 up to 40 m, 0.5 at 45 and 0 at 50; with near_limit 10 and near_fade 4 it is 0.5
    // at 12 m.
    float opacity = 1;
    if (node.far_limit > 0) {
        const float beyond = distance - node.far_limit;
        opacity *= node.far_fade > 0 ? clamp(-beyond / node.far_fade, 0.0f, 1.0f) : float(beyond < 0);
    }
    if (node.near_limit > 0) {
        const float beyond = distance - node.near_limit;
        opacity *= node.near_fade > 0 ? clamp(beyond / node.near_fade, 0.0f, 1.0f) : float(beyond >= 0);
    }
    return opacity;
}

uint64_t order_of(const Material* material, const Mesh& mesh) {
    // Without a material the upper 40 bits stay 0, so these items sort to the front. Otherwise the
    // key compares the shader's hash first, then material, then mesh.
    if (!material) return mesh.id() & 0xffffff;
    const auto* shader = dynamic_cast<const ShaderMaterial*>(material);
    const uint64_t program = shader ? std::hash<std::string>()(shader->shader) & 0xffff : 0;
    return program << 48 | (material->id() & 0xffffff) << 24 | (mesh.id() & 0xffffff);
}

}  // namespace

WorldContents WorldContents::of(Node& world) {
    WorldContents contents;
    collect_below(world, contents);
    return contents;
}

DrawList::DrawList(const WorldContents& world, const Camera& camera, IVec2 picture, bool with_shadows,
                   uint32_t shadow_layers, float shadow_distance, FormFacts& forms) {
    const Transform eye = camera.eye();
    const float aspect = float(picture.x) / float(picture.y);
    const glm::mat4 to_eye = eye.inverse().matrix();
    const Frustum frustum(camera.projection(aspect) * to_eye), near_range(NearRange::lens(camera, aspect) * to_eye);
    const bool two_ranges = NearRange::needed(camera);
    // Assumes fov is the vertical angle: 90 degrees over 1000 rows give 0.002 m per pixel at 1 m,
    // and 0.02 m at 10 m. The picture's height must not be 0.
    const float pixel_at_1m = 2 * std::tan(glm::radians(camera.fov) * 0.5f) / float(picture.y);
    std::unordered_map<uint64_t, int> known_palettes;

    // Gives the index of the palette for this skeleton and skin, or -1 without a skeleton. The
    // index is noted before the palette exists, so each fresh pair must push exactly one. Reads
    // the skin unasked: call it only for instances that have one.
    const auto palette_of = [&](const MeshInstance& instance) {
        const Skeleton* skeleton = instance.skeleton();
        if (!skeleton) return -1;
        const auto [at, fresh] =
            known_palettes.try_emplace(skeleton->id() << 32 ^ instance.skin->id(), int(palettes.size()));
        if (fresh) {
            BonePalette palette{skeleton->id(), instance.skin->id(), {}};
            const std::vector<int>& bones = instance.bound_bones();
            palette.bones.reserve(bones.size());
            for (size_t i = 0; i < bones.size(); ++i) {
                // A bind without a bone stays as it rests.
                palette.bones.push_back(
                    bones[i] < 0 ? Transform() : skeleton->drawn_pose(bones[i]) * instance.skin->binds[i].inverse_rest);
            }
            palettes.push_back(std::move(palette));
        }
        return at->second;
    };

    const auto add_caster = [&](const DrawItem& item, const Aabb& bounds) {
        const Surface& surface = item.mesh->surfaces[size_t(item.surface)];
        const bool cut = item.material && item.material->blend == Blend::cut_out;
        // A body is drawn as one, without regard to its parts' materials or forms, so anything
        // unskinned, cut out, stripped or with shapes casts alone.
        if (item.palette < 0 || cut || surface.strip || !surface.shapes.empty())
            return casters.push_back({item, bounds});
        // Searched from the back, as the parts of one figure tend to follow each other. Both
        // palette and place must match, because the first part's item stands for all.
        const auto body = std::find_if(bodies.rbegin(), bodies.rend(), [&](const Body& known) {
            return known.item.palette == item.palette &&
                   known.item.node->world_transform() == item.node->world_transform();
        });
        const uint64_t part = (item.mesh->id() * 31 + item.mesh->version()) * 31 + uint64_t(item.surface);
        if (body == bodies.rend()) return bodies.push_back({item, bounds, {&surface}, part});
        body->bounds.merge(bounds);
        body->parts.push_back(&surface);
        // The multiplication makes the order of parts count: the same parts in another order give
        // another key.
        body->key = (body->key ^ part) * 0x9e3779b97f4a7c15u;
    };

    const auto add = [&](const VisualNode& node, const Mesh& mesh, const Aabb& bounds, DrawItem item,
                         auto&& material_of, const Material* overlay) {
        const Vec3& place = node.world_transform().origin;
        // The band is measured to the node's origin, while item.distance below goes to the nearest
        // point of the box and is 0 with the eye inside it.
        const float opacity =
            band_opacity(node, glm::length(place - eye.origin)) * (1 - clamp(node.transparency, 0.0f, 1.0f));
        const Vec3 nearest = glm::clamp(eye.origin, bounds.low, bounds.high);
        item.distance = glm::length(nearest - eye.origin);
        // The near plane as least distance keeps the pixel's size above 0 when the eye is inside
        // the box.
        item.pixel = camera.orthographic ? camera.height / float(picture.y)
                                         : std::max(item.distance, camera.near_plane) * pixel_at_1m;
        item.size = glm::length((item.instance && item.instance->skin ? mesh.bounds() : bounds).size());
        // Eyelashes at forty metres cost as much as a wall.
        const bool visible = opacity > 0 && node.shadows != ShadowMode::only && (node.layers & camera.sees) &&
                             item.size > item.pixel && frustum.meets(bounds);
        // The frustum is not asked, since something out of view can throw its shadow into it. With
        // a shadow_distance of 100, casters count up to 160 m away.
        const bool casts = with_shadows && node.shadows != ShadowMode::off && opacity > 0.5f &&
                           (node.layers & shadow_layers) && item.distance < shadow_distance + 60;
        ++(visible ? seen : culled);
        if (!visible && !casts) return;
        item.node = &node;
        item.mesh = &mesh;
        item.opacity = opacity;
        // reaches_eye reads node, mesh and size from the item, so they have to be set by now. The
        // cheap tests come first.
        item.near_by = visible && two_ranges && near_range.meets(bounds) && reaches_eye(item, eye.origin, forms);
        // Done only after the early return, so culled figures cost no bone matrices.
        if (item.instance && item.instance->skin) item.palette = palette_of(*item.instance);
        for (size_t i = 0; i < mesh.surfaces.size(); ++i) {
            if (mesh.surfaces[i].positions.empty()) continue;
            item.surface = int(i);
            item.material = material_of(int(i));
            item.order = order_of(item.material, mesh);
            const bool see_through =
                item.material && (item.material->blend == Blend::alpha || item.material->blend == Blend::additive);
            const bool over_all = item.material && !item.material->depth_test;
            // Half of a button's faces look away, and the rest must fill a pixel together.
            const bool seen_here =
                visible && (item.palette < 0 || forms.area(mesh, i) > 2 * item.pixel * item.pixel);
            // Materials without a depth test depend on the order of drawing, so they join the
            // blended ones, as does every surface of a node that is partly faded.
            if (seen_here) (see_through || over_all || opacity < 1 ? blended : solid).push_back(item);
            if (casts && !see_through) add_caster(item, bounds);
            if (seen_here && overlay) {
                DrawItem over = item;
                over.material = overlay;
                blended.push_back(over);
            }
        }
    };

    for (const MeshInstance* instance : world.instances) {
        DrawItem item;
        item.instance = instance;
        add(
            *instance, *instance->mesh, instance->world_bounds(), item,
            [&](int i) { return instance->active_material(i).get(); }, instance->overlay_material.get());
    }
    for (const MultiMesh* batch : world.batches) {
        DrawItem item;
        item.batch = batch;
        // The margin is added after the transform, so the node's scale does not change it. The
        // batch is culled as a whole.
        const Aabb bounds = (batch->fixed_bounds ? *batch->fixed_bounds : batch->bounds())
                                .transformed(batch->world_transform())
                                .grown(batch->cull_margin);
        add(
            *batch, *batch->mesh, bounds, item,
            [&](int i) {
                return batch->override_material ? batch->override_material.get()
                                                : batch->mesh->surfaces[size_t(i)].material.get();
            },
            nullptr);
    }

    // Within equal order the nearest come first, so that what they hide can fail the depth test
    // early.
    std::sort(solid.begin(), solid.end(), [](const DrawItem& a, const DrawItem& b) {
        return a.order != b.order ? a.order < b.order : a.distance < b.distance;
    });
    const auto priority = [](const DrawItem& item) { return item.material ? item.material->priority : 0; };
    // Lower priority first, then far before near: items of priority 0 at 3 m and 9 m and one of
    // priority 1 at 20 m are drawn as 9, 3, 20. The stable sort keeps an overlay after its own
    // blended surface when both tie.
    std::stable_sort(blended.begin(), blended.end(), [&](const DrawItem& a, const DrawItem& b) {
        return priority(a) != priority(b) ? priority(a) < priority(b) : a.distance > b.distance;
    });
    std::sort(casters.begin(), casters.end(),
              [](const Caster& a, const Caster& b) { return a.item.order < b.item.order; });
}

}  // namespace engine
