#include "ballpark/stadium_asset_pack.h"

#include "engine/physics/static_shapes.h"
#include "engine/visual/model.h"

using namespace engine;

namespace stadium_asset_pack {

static std::unique_ptr<Node3D> load(const std::string& asset) {
    auto model = models::instance("assets/stadium_pack/" + asset + ".glb");
    return model ? std::move(model) : std::make_unique<Node3D>();
}

Node3D& spawn(Node& parent, const std::string& asset, const Vec3& position, double yaw) {
    auto model = load(asset);
    model->name = asset;
    model->set_transform({turn_y(yaw), position});
    for (VisualNode* mesh : model->all<VisualNode>()) mesh->layers = layers::world;
    return parent.add(std::move(model));
}

void box(Node& parent, const Vec3& position, const Vec3& size) { parent.make<BoxShape>("Collision", size).set_position(position); }

void batch(Node& parent, const std::string& asset, const std::vector<Transform>& transforms) {
    if (transforms.empty()) return;
    const auto model = load(asset);
    for (const MeshInstance* piece : model->all<MeshInstance>()) {
        std::vector<MultiMesh::Instance> instances;
        for (const Transform& transform : transforms) instances.push_back({transform * piece->transform()});
        auto& many = parent.make<MultiMesh>(asset + "_Batch");
        many.mesh = piece->mesh;
        many.shadows = ShadowMode::off;
        many.set_instances(std::move(instances));
    }
}

}  // namespace stadium_asset_pack
