// Prepared models of the ballpark, placed singly or many at a time, with invisible boxes that stop who walks into them.
#pragma once

#include <string>
#include <vector>

#include "engine/visual/visual_nodes.h"

class Ballpark;

namespace stadium_asset_pack {

// A place under the parent, named after the asset, with a new copy of it once that has arrived. Empty where the model is
// missing. It is not seen from beyond far_limit, m; 0: from everywhere.
engine::Node3D& spawn(engine::Node& parent, const std::string& asset, const engine::Vec3& position = {0, 0, 0},
                      double yaw = 0, float far_limit = 0);
void box(engine::Node& parent, const engine::Vec3& position, const engine::Vec3& size);
// One batch a mesh of the model; the tint may be above 1.
void batch(engine::Node& parent, const std::string& asset, const std::vector<engine::Transform>& transforms,
           const engine::Color& tint = {});

// One furnished dugout with its light, its television (told to the root once it has arrived) and its crew.
void dugout(Ballpark& root, double angle);
// The small open stands of the community park, and the ground under it.
void community_stands(Ballpark& root);

}  // namespace stadium_asset_pack
