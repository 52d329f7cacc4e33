// How much of a picture lies under one pixel, by the way it is laid on a form: from that follows how large it has to be
// to look sharp.
#pragma once

#include <unordered_map>

#include "engine/render/draw_list.h"

namespace engine {

class PictureSpread {
public:
    // In shares of the picture's side, where the form is nearest to the eye and the picture is stretched the most. 0:
    // any size may be needed. Infinite: the form shows a single point of it.
    float under_a_pixel(const DrawItem& item);

private:
    struct Known {
        uint32_t version = 0;
        std::vector<float> per_metre;  // one a surface
    };
    std::unordered_map<uint64_t, Known> _known;
};

}  // namespace engine
