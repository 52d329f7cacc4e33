// Light, haze and sky of a world, as its nodes ask for them.
#pragma once

#include <unordered_map>

#include "engine/render/frame_block.h"
#include "engine/render/sky_light.h"
#include "engine/render/surface_painter.h"

namespace engine {

// The lights that count for the frame's eye: the sun (answered, may be none), a second one, the two nearest lamps.
const Light* place_lights(const WorldContents& world, FrameBlock& frame);

class Air {
public:
    // Ambient light, fog and reflections. Wants the frame's sun; binds the reflections for what follows.
    void place(const Environment& air, FrameBlock& frame, SurfacePainter& painter);
    // Where nothing stands. The rays lead from clip space into the world.
    static void draw_sky(const Environment& air, const glm::mat4& rays, bool panorama, SurfacePainter& painter);
    void drop_dead();  // now and then

private:
    struct Known {
        Handle<const Environment> air;
        SkyLight light;
    };
    std::unordered_map<uint64_t, Known> _skies;  // by environment
};

}  // namespace engine
