// Single blades of grass round a low camera: one patch of 16 by 16 m that moves along in whole cells, so that no blade
// is seen to jump. Child of the stadium root.
#pragma once

#include <optional>

#include "engine/visual/visual_nodes.h"

class TurfDetail : public engine::MultiMesh {
public:
    TurfDetail();
    void set_tint(const engine::Vec3& grass_tint);  // of the park, plain factors
    bool enabled = true;                            // off at the lowest quality tier
    void frame_step(double dt) override;

private:
    std::shared_ptr<engine::ShaderMaterial> _material;
    std::optional<engine::Vec2> _center;            // x, z of the patch
};
