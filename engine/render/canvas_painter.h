// Draws a view's flat part over its finished picture, into the framebuffer that is bound.
#pragma once

#include "engine/render/gpu_store.h"
#include "engine/render/program.h"
#include "engine/visual/canvas.h"

namespace engine {

class CanvasPainter {
public:
    // upside: -1 for pictures whose first row is the top.
    int paint(const CanvasList& list, const Program& program, GpuStore& store, Vec2 view_units, IVec2 pixels,
              float upside);

private:
    gl::VertexArray _array;
    gl::Buffer _vertices, _indices;
};

}  // namespace engine
