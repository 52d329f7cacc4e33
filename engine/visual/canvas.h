// What the renderer draws flat over a view: triangles with colour and picture, in order. Made by the UI, read by the
// renderer.
#pragma once

#include <optional>
#include <vector>

#include "engine/visual/texture.h"

namespace engine {

struct CanvasVertex {
    Vec2 position;  // view units
    Vec2 uv;
    Color color;
};

struct CanvasBatch {
    enum class Kind : uint8_t {
        picture,    // texture times colour
        coverage,   // red channel of the texture is the share covered: glyphs
    } kind = Kind::picture;
    std::shared_ptr<const Texture> texture;  // none: plain colour
    std::optional<Rect> clip;                // view units
    uint32_t first = 0, count = 0;           // indices
};

struct CanvasList {
    std::vector<CanvasVertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<CanvasBatch> batches;
    void clear() {
        vertices.clear();
        indices.clear();
        batches.clear();
    }
};

}  // namespace engine
