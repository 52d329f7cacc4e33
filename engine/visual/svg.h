// Draws the simple vector pictures that icons are made of: paths, circles, rectangles and lines, filled and stroked in
// plain colours. Texts, gradients, styles and transforms are left out.
#pragma once

#include "engine/visual/texture.h"

namespace engine {

Error draw_svg(const Bytes& file, int height, Image& out);

}  // namespace engine
