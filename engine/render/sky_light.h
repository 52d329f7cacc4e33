// What the sky gives to a world besides its picture: reflections, and its mean light from above, below and the horizon.
// Worked out anew only when the environment's sky changes.
#pragma once

#include <functional>
#include <vector>

#include "engine/render/gl.h"
#include "engine/visual/visual_nodes.h"

namespace engine {

class SkyLight {
public:
    static constexpr int SIZE = 64, LEVELS = 7;  // pixels a side of each face
    Vec3 above{0.0f}, below{0.0f}, horizon{0.0f};
    GLuint reflections() { return *_cube; }

    // `draw` fills the bound framebuffer with the sky seen through the given rays (clip space to world directions).
    using Draw = std::function<void(const glm::mat4& rays)>;
    void refresh(const std::vector<float>& looks, const Draw& draw);

private:
    std::vector<float> _looks;
    gl::TextureName _cube;
    gl::Framebuffer _frame;
};

}  // namespace engine
