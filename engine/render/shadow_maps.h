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
    void drop_unused();  // now and then
    size_t bytes() const { return size_t(_size) * size_t(_size) * size_t(_layers) * 4; }

private:
    void fit(int size, int layers);
    void draw_split(const DrawList& list, const ShadowSplit& split, SurfacePainter& painter, GpuStore& store);
    gl::TextureName _map;
    gl::Framebuffer _frame;
    int _size = 0, _layers = 0;
    bool _used = false;
};

}  // namespace engine
