// The sun's shadow maps: one layer a split.
#pragma once

#include "engine/render/frame_block.h"
#include "engine/render/surface_painter.h"

namespace engine {

class ShadowMaps {
public:
    // Fills the layers and binds them for the surfaces that follow.
    void draw(const DrawList& list, const std::vector<ShadowSplit>& splits, int size, SurfacePainter& painter,
              GpuStore& store, FrameBlocks& frames);

private:
    void fit(int size);
    void draw_split(const DrawList& list, const ShadowSplit& split, SurfacePainter& painter, GpuStore& store);
    gl::TextureName _map;
    gl::Framebuffer _frame;
    int _size = 0;
};

}  // namespace engine
