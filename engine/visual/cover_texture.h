// A picture of one number a pixel, the share covered: letters stand on such pages. It takes a quarter of the room.
#pragma once

#include "engine/visual/texture.h"

namespace engine {

class CoverTexture : public Texture {
public:
    CoverTexture(int width, int height)  // width: a multiple of four
        : cover(size_t(width) * size_t(height)) {
        image.width = width, image.height = height;  // without pixels
        repeat = mipmaps = display_colors = false;
    }
    std::vector<uint8_t> cover;  // top row first
};

}  // namespace engine
