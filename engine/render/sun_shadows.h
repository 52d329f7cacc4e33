// Where the sun's shadow maps look: one square a split, round the part of the view that it serves, in steps of whole
// texels so that shadows do not swim when the eye moves.
#pragma once

#include <array>
#include <vector>

#include "engine/visual/view.h"

namespace engine {

struct ShadowSplit {
    glm::mat4 view_projection{1.0f};  // world to the map's clip space
    glm::mat4 casters{1.0f};          // the same, narrowed to where a shadow can fall into the split
    float end = 0;                    // m before the eye
    float texel = 0;                  // m
};

std::vector<ShadowSplit> sun_shadow_splits(const ShadowSettings& settings, const Camera& camera, float aspect,
                                           const Vec3& towards_sun);

}  // namespace engine
