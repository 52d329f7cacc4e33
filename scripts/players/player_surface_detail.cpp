/*
 * Builds small meshes on parts of a skinned model at rest and lets them follow the same skeleton.
 * `prepare` only takes triangles off the shoes; `apply` adds new instances, going through a list
 * that pairs a source part with a build function and materials. A built mesh takes its weights
 * from the nearest source vertices and is kept by source mesh id, so later models share it. Marks
 * on the nodes make a repeated call do nothing.
 */
#include "scripts/players/player_surface_detail.h"

#include <array>
#include <map>

#include "engine/visual/visual_nodes.h"

using namespace engine;

namespace player_surface_detail {

namespace {

constexpr float COLLAR = 0.124f;  // m, mean height of the highest triangles that stay on a shoe
// Marks: of shoes that are cut low, of a model that has its details.
constexpr const char *LOW = "cleat_collar_repaired", *DETAILED = "surface_detail_v080";

// --- materials

std::shared_ptr<Material> matt(const char* name, const char* color, float roughness) {
    auto material = std::make_shared<StandardMaterial>();
    material->name = name;
    material->albedo = Color::hex(color);
    material->roughness = roughness;
    material->specular = 0.24f;
    return material;
}

// --- forms

// A thread between two points of the body at rest.
void add_thread(Surface& to, const Vec3& from, const Vec3& end, float radius) {
    // The two ends must differ, or there is no direction. The cross product gives an axis square
    // to the thread, but shrinks to nothing where the thread runs along z, so plain x is used
    // there.
    const Vec3 y = glm::normalize(end - from);
    Vec3 x = glm::cross(y, Vec3(0, 0, -1));
    x = glm::dot(x, x) < 0.01f ? Vec3(1, 0, 0) : glm::normalize(x);
    to.append(shapes::cylinder(radius, radius, glm::distance(from, end), 6, 2),
              {{x, y, glm::cross(x, y)}, (from + end) * 0.5f});
}

// Each vertex hangs on the bones of the nearest one of the cloth.
void hang_on(Surface& detail, const Surface& cloth) {
    // Compares every detail vertex with every cloth vertex, which is slow, but the caller keeps
    // the result and does it once a mesh.
    const auto slots = size_t(cloth.weights_per_vertex);
    detail.weights_per_vertex = cloth.weights_per_vertex;
    for (const Vec3& vertex : detail.positions) {
        size_t nearest = 0;
        float least = INFINITY;
        for (size_t i = 0; i < cloth.positions.size(); ++i) {
            const Vec3 way = cloth.positions[i] - vertex;
            const float distance2 = glm::dot(way, way);
            if (distance2 < least) least = distance2, nearest = i;
        }
        detail.bones.insert(detail.bones.end(), &cloth.bones[nearest * slots], &cloth.bones[nearest * slots] + slots);
        detail.weights.insert(detail.weights.end(), &cloth.weights[nearest * slots],
                              &cloth.weights[nearest * slots] + slots);
    }
}

// How far before the body the shirt's front lies at a place, m.
float shirt_front(const Surface& shirt, float x, float y) {
    // Where there is no cloth: height and depth of the usual front.
    static constexpr std::array<Vec2, 5> LINE = {
        {{1.2f, 0.1415f}, {1.27f, 0.144f}, {1.34f, 0.145f}, {1.41f, 0.135f}, {1.48f, 0.103f}}};
    // Starting at 0 leaves out cloth behind the body's middle, and of several layers the foremost
    // wins.
    float front = 0;
    for (size_t i = 0; i + 2 < shirt.indices.size(); i += 3) {
        const Vec3 &a = shirt.positions[shirt.indices[i]], &b = shirt.positions[shirt.indices[i + 1]],
                   &c = shirt.positions[shirt.indices[i + 2]];
        const Vec2 ab(b - a), ac(c - a), way = Vec2(x, y) - Vec2(a);
        const float area = ab.x * ac.y - ab.y * ac.x;
        // Shares of the way along two edges, seen from the front. A triangle seen edge-on has area
        // 0, which gives infinite or NaN shares that fail the test below.
        const float u = (way.x * ac.y - way.y * ac.x) / area, v = (ab.x * way.y - ab.y * way.x) / area;
        if (u >= 0 && v >= 0 && u + v <= 1) front = std::max(front, a.z + u * (b.z - a.z) + v * (c.z - a.z));
    }
    if (front > 0) return front;
    // Finds the stretch of the line around y and goes straight between its ends: y 1.305 lies
    // halfway from 1.27 to 1.34 and gives 0.1445. Below 1.2 the first stretch is carried on; above
    // 1.48 the last depth holds.
    size_t part = 0;
    while (part + 2 < LINE.size() && y > LINE[part + 1].x) ++part;
    const Vec2 &low = LINE[part], &high = LINE[part + 1];
    return y > LINE.back().x ? LINE.back().y : low.y + (high.y - low.y) * (y - low.x) / (high.x - low.x);
}

// Two rows of 31 stitches, each 3.8 mm long with 4 mm between them, and five buttons. Both ends of
// a stitch ask for their own depth, so the thread follows the slope of the cloth.
std::vector<Surface> placket(const Surface& shirt) {
    std::vector<Surface> made(2);
    Surface &thread = made[0], &buttons = made[1];
    for (const float x : {-0.01f, 0.01f}) {
        for (int i = 0; i <= 30; ++i) {
            const float y = 1.205f + 0.0078f * float(i), end = y + 0.0038f;
            add_thread(thread, {x, y, shirt_front(shirt, x, y)}, {x, end, shirt_front(shirt, x, end)}, 0.00065f);
        }
    }
    for (int i = 0; i < 6; ++i) {
        const float y = 1.225f + 0.044f * float(i);
        if (i == 3) continue;  // beneath the letters
        buttons.append(shapes::cylinder(0.0037f, 0.0042f, 0.0015f, 12, 2),
                       {turn_x(PI / 2), {0, y, shirt_front(shirt, 0, y) + 0.0012f}});
    }
    return made;
}

std::vector<Surface> laces(const Surface& shoes) {
    // The shoe's back at a place, m.
    const auto top = [&](float x, float z) {
        float height = -INFINITY;
        for (const Vec3& vertex : shoes.positions) {
            if (std::abs(vertex.x - x) < 0.018f && std::abs(vertex.z - z) < 0.012f) height = std::max(height, vertex.y);
        }
        return height == -INFINITY ? 0.055f : height;
    };
    std::vector<Surface> made(2);
    for (const float middle : {-0.202f, 0.202f}) {
        // Each row is a cross: the two laces start on opposite sides and both end 8 mm further
        // along z than they began. A flattened eyelet sits at each start.
        for (int row = 0; row < 5; ++row) {
            const float z = 0.08f + 0.013f * float(row);
            for (const auto& [side, lift] :
                 {std::pair(-0.018f, 0.0018f), {0.018f, 0.002f}}) {  // the second crosses over the first
                const Vec3 from(middle + side, top(middle + side, z) + lift, z);
                const Vec3 end(middle - side, top(middle - side, z + 0.008f) + lift, z + 0.008f);
                add_thread(made[0], from, end, 0.0013f);
                made[1].append(shapes::sphere(0.0023f, 8, 4),
                               {Basis({1, 0, 0}, {0, 0.35f, 0}, {0, 0, 1}), from - Vec3(0, 0.001f, 0)});
            }
        }
    }
    return made;
}

// The surfaces that `build` returns are paired with `materials` by index, so there may be no more
// than two, in the same order.
struct Detail {
    const char *source, *name;
    std::vector<Surface> (*build)(const Surface& source);
    std::array<std::shared_ptr<Material>, 2> materials;
};

const std::array<Detail, 2>& details() {
    static const std::array<Detail, 2> ALL = {
        {{"Uniform_Shirt",
          "Uniform_ShirtDetail",
          placket,
          {matt("Uniform_Thread", "#b8b9b2", 0.91f), matt("Uniform_Button", "#d8d9cc", 0.55f)}},
         {"Cleat_Pair",
          "Cleat_Detail",
          laces,
          {matt("Cleat_Laces", "#c5c9c7", 0.87f), matt("Cleat_Eyelets", "#545a60", 0.46f)}}}};
    return ALL;
}

std::shared_ptr<Mesh> detail_mesh(const Detail& detail, const Mesh& source) {
    static std::map<std::pair<std::string, uint64_t>, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& mesh = cache[{detail.source, source.id()}];
    if (mesh) return mesh;
    mesh = std::make_shared<Mesh>();
    mesh->name = detail.name;
    mesh->surfaces = detail.build(source.surfaces.front());
    for (size_t i = 0; i < mesh->surfaces.size(); ++i) {
        Surface& surface = mesh->surfaces[i];
        surface.material = detail.materials[i];
        // Welding may change the number of vertices, so it has to come before each of them gets
        // its weights.
        surface.weld();
        hang_on(surface, source.surfaces.front());
    }
    return mesh;
}

std::shared_ptr<Mesh> low_cut(const std::shared_ptr<Mesh>& shoes) {
    static std::map<uint64_t, std::shared_ptr<Mesh>> cache;
    std::shared_ptr<Mesh>& mesh = cache[shoes->id()];
    if (mesh) return mesh;
    mesh = shoes->copy();
    mesh->name = "Cleat_Pair_low_collar";
    for (Surface& surface : mesh->surfaces) {
        std::vector<uint32_t> kept;
        for (size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
            const uint32_t* corner = &surface.indices[i];
            // The mean height of the corners decides: 0.11, 0.12 and 0.13 give 0.12 and the
            // triangle stays; 0.12, 0.13 and 0.14 give 0.13 and it goes. Vertices are left in
            // place, even unused ones, so indices and weights need no renumbering.
            const float height =
                surface.positions[corner[0]].y + surface.positions[corner[1]].y + surface.positions[corner[2]].y;
            if (height / 3 <= COLLAR) kept.insert(kept.end(), corner, corner + 3);
        }
        surface.indices = std::move(kept);
        surface.shapes.clear();
        surface.generate_lods();
    }
    return mesh;
}

}  // namespace

void prepare(Node& model) {
    auto* shoes = model.find_first<MeshInstance>("Cleat_Pair");
    if (!shoes || !shoes->mesh || shoes->marks.get<bool>(LOW)) return;
    shoes->mesh = low_cut(shoes->mesh);
    shoes->marks.set(LOW, true);
}

void apply(Node& model, bool first_person) {
    if (first_person || model.marks.get<bool>(DETAILED)) return;
    // Set before the loop, so a model that lacks one of the parts is not searched again at the
    // next call.
    model.marks.set(DETAILED, true);
    for (const Detail& detail : details()) {
        auto* source = model.find_first<MeshInstance>(detail.source);
        // A part without a skin is passed over, as the detail takes its skin and skeleton from it.
        if (!source || !source->skin || !source->mesh || source->mesh->surfaces.empty()) continue;
        MeshInstance& made = source->parent()->make<MeshInstance>(detail.name, detail_mesh(detail, *source->mesh));
        made.skin = source->skin;
        made.set_skeleton(source->skeleton());
        made.set_transform(source->transform());
        made.layers = source->layers;
    }
}

}  // namespace player_surface_detail
