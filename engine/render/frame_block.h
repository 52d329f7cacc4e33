// The frame's values as the shaders read them: the block `Frame` of shaders/lib/frame.glsl, entry by entry.
#pragma once

#include "engine/core/math.h"
#include "engine/render/gl.h"
#include "engine/render/sun_shadows.h"

namespace engine {

struct FrameBlock {
    glm::mat4 view_projection{1.0f};
    glm::mat4 shadow_matrix[4]{};
    Vec4 shadow_ends{0.0f}, shadow_texels{0.0f}, shadow_kind{0.0f}, shadow_bias{0.0f};
    Vec4 eye{0.0f}, eye_right{0.0f}, eye_up{0.0f}, eye_back{0.0f};
    Vec4 sun_direction{0, 1, 0, 0}, sun_light{0.0f};
    Vec4 fill_direction{0, 1, 0, 0}, fill_light{0.0f};
    Vec4 lamp_place[2]{Vec4(0.0f), Vec4(0.0f)}, lamp_light[2]{Vec4(0.0f), Vec4(0.0f)};
    Vec4 sky_light{0.0f}, ground_light{0.0f}, fog{0.0f}, floodlight{0, 1, 1, 0};

    void place_eye(const Camera& camera, float aspect, double seconds);  // sees what lies beyond the near range
    void place_shadows(const ShadowSettings& settings, const std::vector<ShadowSplit>& splits);
};

// The eye's block, the same for the near range and, for the shadow maps, seen from the sun.
class FrameBlocks {
public:
    void send(const FrameBlock& frame, const glm::mat4& near_range, const std::vector<ShadowSplit>& splits = {});
    void use_eye() { use(0); }
    void use_near_range() { use(1); }
    void use_split(size_t split) { use(split + 2); }

private:
    void use(size_t block);
    gl::Buffer _buffer;
    size_t _step = 0;
};

}  // namespace engine
