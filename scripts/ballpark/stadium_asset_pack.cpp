/*
 * Places prepared models and the collision boxes that go with them. spawn returns an empty place
 * at once and fills it when the model arrives, whereas batch loads on the spot and draws many
 * copies through few nodes. dugout and community_stands build on these: boxes stand from the
 * start, and whatever needs a part of a spawned model has to wait for its arrival.
 */
#include "scripts/ballpark/stadium_asset_pack.h"

#include "engine/core/log.h"
#include "engine/os/arrival.h"
#include "engine/physics/static_shapes.h"
#include "engine/visual/model.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/dugout_crew.h"

using namespace engine;

namespace stadium_asset_pack {

constexpr float DARK_FROM = 55, FAR_FADE = 8;  // m: from there on a dugout is a dark opening

// Never null: a missing model becomes an empty node, so callers simply find no meshes in it.
static std::unique_ptr<Node3D> load(const std::string& asset) {
    auto model = models::instance("assets/stadium_pack/" + asset + ".glb");
    return model ? std::move(model) : std::make_unique<Node3D>();
}

Node3D& spawn(Node& parent, const std::string& asset, const Vec3& position, double yaw, float far_limit) {
    auto& place = parent.make<Node3D>(asset);
    place.set_transform({turn_y(yaw), position});
    // The asset name and the limit are copied, since the callback may run after this function has
    // returned. The place is held by reference and has to be alive then.
    arrival::then(place, [&place, asset, far_limit] {
        for (VisualNode* mesh : place.add(load(asset)).all<VisualNode>()) {
            mesh->layers = layers::world;
            mesh->far_limit = far_limit;
            mesh->far_fade = far_limit > 0 ? FAR_FADE : 0;
        }
    });
    return place;
}

void box(Node& parent, const Vec3& position, const Vec3& size) {
    parent.make<BoxShape>("Collision", size).set_position(position);
}

void batch(Node& parent, const std::string& asset, const std::vector<Transform>& transforms, const Color& tint) {
    if (transforms.empty()) return;
    const auto model = load(asset);
    // One MultiMesh for each mesh of the model: 3 meshes at 100 places make 3 nodes with 100
    // instances each, not 300 nodes.
    for (const MeshInstance* piece : model->all<MeshInstance>()) {
        std::vector<MultiMesh::Instance> instances;
        for (const Transform& transform : transforms)
            instances.push_back({transform * transform_below(*piece, *model), tint.vec4()});
        auto& many = parent.make<MultiMesh>(asset + "_Batch");
        many.mesh = piece->mesh;
        many.shadows = ShadowMode::off;
        many.set_instances(std::move(instances));
    }
}

void dugout(Ballpark& root, double angle) {
    // An exact comparison: callers have to pass the constant itself, as any other angle builds the
    // home side.
    const bool away = angle == Ballpark::DUGOUT_AWAY_ANGLE;
    const Vec3 center = root.dugout_center(away);
    const double yaw = root.yaw_at(angle);
    auto& room = root.make<Node3D>(away ? "DugoutAway" : "DugoutHome");  // +z towards the field
    // The half turn makes +z face the field for everything in the room, so benches at negative z
    // stand at the back.
    room.set_transform({turn_y(yaw + PI), center + Vec3(0, 0.03f, 0)});

    // The model's origin and the middle of its box differ: box_center.y is about half the height,
    // which rests the box on the floor.
    const struct {
        const char* asset;
        Vec3 position, box_center, box_size;
    } furniture[] = {{"Dugout_Bench", {-3, 0, -1.95f}, {-3, 0.43f, -1.95f}, {2.4f, 0.86f, 0.68f}},
                     {"Dugout_Bench", {0, 0, -1.95f}, {0, 0.43f, -1.95f}, {2.4f, 0.86f, 0.68f}},
                     {"Dugout_Bench", {3, 0, -1.95f}, {3, 0.43f, -1.95f}, {2.4f, 0.86f, 0.68f}},
                     {"Bat_Rack", {-5.5f, 0, -0.6f}, {-5.5f, 0.49f, -0.6f}, {1.05f, 0.98f, 0.4f}},
                     {"Helmet_Shelf", {5.3f, 0, -1.95f}, {5.3f, 0.74f, -1.95f}, {1.5f, 1.49f, 0.41f}},
                     {"Water_Cooler", {5.5f, 0.76f, 0.4f}, {5.5f, 0.7f, 0.4f}, {0.76f, 1.4f, 0.68f}}};
    // The shell has no far limit and stays as the dark opening when the furniture inside is no
    // longer drawn.
    spawn(room, "Dugout_Shell");
    for (const auto& [asset, position, box_center, box_size] : furniture) {
        spawn(room, asset, position, 0, DARK_FROM);
        box(room, box_center, box_size);
    }
    Node3D& television = spawn(room, "Dugout_TV", {0, 1.77f, -2.51f});
    // Registered after spawn's own callback on the same place, which has to add the model before
    // TV_Screen can be found.
    arrival::then(television, [&root, &television] {
        if (auto* screen = television.find_first<MeshInstance>("TV_Screen")) root.dugout_tv_screens.push_back(screen);
        else log_error("TV display must remain a separate exported mesh");
    });

    box(room, {0, 1.18f, -2.75f}, {13, 2.36f, 0.24f});
    for (const float side : {-1.0f, 1.0f}) {
        box(room, {6.45f * side, 1.18f, 0}, {0.24f, 2.36f, 5.72f});
        // Each front piece reaches from 1.4 to 6.5 m off the middle, which leaves an entrance 2.8
        // m wide.
        box(room, {3.95f * side, 1.17f, 2.7f}, {5.1f, 2.34f, 0.12f});  // between them one walks in
    }
    // The ceiling's underside is at 2.36 m, flush with the top of the back and side walls.
    box(room, {0, 2.48f, 0}, {13.6f, 0.24f, 6.08f});

    auto& lamp = room.make<Light>("Lamp");
    lamp.kind = Light::Kind::point;
    lamp.set_position({0, 2.15f, 0});
    lamp.range = 8;
    lamp.energy = 0.7f;
    lamp.color = {0.85f, 0.91f, 1};
    lamp.fade_from = 18;
    lamp.fade_length = 8;

    // The crew hangs on the root and gets the yaw without the half turn, so its z runs opposite to
    // the room's: a player at z 1.03 stands at -1.03 here, just before the bench.
    root.make<DugoutCrew>("DugoutCrew").setup(center, yaw, away);
}

void community_stands(Ballpark& root) {
    constexpr double OFFSET = 4.5, MODULE = 6;  // m
    for (const auto& [start, end] : {std::pair{65.0, 92.0}, {137.0, 158.0}, {202.0, 223.0}, {268.0, 295.0}}) {
        const double length = glm::distance(root.at_edge(start, OFFSET), root.at_edge(end, OFFSET));
        // Rounded down, so that modules do not overlap, but at least one: 20 m of straight
        // distance gives 3.
        const int count = std::max(1, int(length / MODULE));
        for (int i = 0; i < count; ++i) {
            // Modules sit in the middle of equal shares: three between 65 and 92 degrees stand at
            // 69.5, 78.5 and 87.5.
            const double angle = lerp(start, end, (i + 0.5) / count);
            spawn(root, "Grandstand_Module", root.at_edge(angle, OFFSET), root.yaw_at(angle) + PI);
        }
    }
    // Its top lies at -0.055 m, a little below zero. It goes into the root's builder, so this has
    // to run before that is committed.
    root.build->box("park_ground", {0, -0.085f, -55}, {380, 0.06f, 350});
}

}  // namespace stadium_asset_pack
