// Where a worn glove reaches, by a few extreme points that follow the left hand. For those who fit the glove into a
// picture. The glove counts as rigid: folding fingers move no point.
#pragma once

#include <array>
#include <vector>

#include "engine/visual/visual_nodes.h"

namespace glove_visual_bounds {

struct Row {
    engine::Handle<engine::Skeleton> rig;
    int bone = -1;                         // Hand.L
    std::array<engine::Vec3, 14> points{};  // in its frame, m
};

// One row for each glove that shows on the model.
std::vector<Row> capture(const engine::Node& root);
// At the hands' present poses; without the gloves whose body is gone.
std::vector<engine::Vec3> world_points(const std::vector<Row>& rows);

}  // namespace glove_visual_bounds
