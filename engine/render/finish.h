// From the scene's light to a finished picture: glow, tone curve, colours, smoothed edges.
#pragma once

#include "engine/render/surface_painter.h"
#include "engine/render/targets.h"

namespace engine {

class Finish {
public:
    Finish(Targets& targets, SurfacePainter& painter, GpuStore& store)
        : _targets(targets), _painter(painter), _store(store) {}
    // Out of targets.light into the framebuffer; upside -1 where its first row is the top.
    void draw(const View& view, const Environment& air, GLuint framebuffer, float upside);

private:
    const Program& begin(const char* shader, Sheet& from, float upside = 1);
    void draw_glow(const Environment& air);
    void set_tone(const Program& pass, const Environment& air);

    Targets& _targets;
    SurfacePainter& _painter;
    GpuStore& _store;
};

}  // namespace engine
