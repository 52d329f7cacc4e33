// Pictures from files on the card: as large as they are seen.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/render/gpu_store.h"

namespace engine {

namespace {

constexpr float AHEAD = 0.5f;    // halvings: the next size is there before a pixel can show it
constexpr float SMALLEST = 32;  // pixels a side

}  // namespace

void GpuStore::want(const Texture& texture, float under_a_pixel) {
    if (!texture.file() || texture.image.empty()) return;
    const auto side = float(std::min(texture.width(), texture.height()));
    const float texels = std::min(under_a_pixel * side, side / SMALLEST);
    const float seen = std::log(std::max(texels, 1.0f)) * std::numbers::log2e_v<float>;
    const int halvings = std::max(int(std::floor(seen - AHEAD)), 0);
    GpuTexture& known = _textures[int(Use::surface)][texture.id()];
    if (known.wanted == GpuTexture::NONE) _wanted.emplace_back(&texture, &known);
    known.wanted = std::min(known.wanted, halvings);
    known.seen = std::min(known.seen, halvings);
}

void GpuStore::fetch(bool at_once) {
    bool waits = false;
    for (const auto& [texture, known] : _wanted) {
        const int wanted = std::exchange(known->wanted, GpuTexture::NONE);
        const bool stale = known->version != texture->version;
        if (!stale && known->halvings <= wanted) continue;
        if (known->asked > wanted) ask(*known, *texture, wanted);
        waits |= at_once || stale || known->halvings > wanted + 1;
    }
    _wanted.clear();
    accept(waits ? _reader.wait() : _reader.take());
}

void GpuStore::ask(GpuTexture& known, const Texture& texture, int halvings) {
    known.original = &texture;
    known.asked = halvings;
    _reader.ask({texture.id(), texture.file(), halvings, texture.display_colors});
}

void GpuStore::accept(std::vector<PictureReader::Done> pictures) {
    for (const auto& [order, image] : pictures) {
        const auto at = _textures[int(Use::surface)].find(order.texture);
        if (at == _textures[int(Use::surface)].end() || !at->second.original) continue;
        GpuTexture& known = at->second;
        if (known.asked != order.halvings) continue;  // another size was asked for meanwhile
        const Texture& texture = *known.original;
        known.asked = GpuTexture::NONE;
        known.version = texture.version;
        known.halvings = order.halvings;
        const Image clear = image.empty() ? Image(1, 1) : Image();  // only its head was sound
        const Image& shown = image.empty() ? clear : image;
        upload(known, texture, shown, Use::surface, IVec2(0, shown.height));
    }
}

// What was not seen for a while goes; what was only seen smaller comes smaller.
void GpuStore::fit_to_sight() {
    for (auto& textures : _textures) {
        for (auto at = textures.begin(); at != textures.end();) {
            GpuTexture& known = at->second;
            const int least = std::min(known.seen, known.seen_before);
            known.seen_before = std::exchange(known.seen, GpuTexture::NONE);
            const bool from_file = known.original && known.original->file();
            if (from_file && least == GpuTexture::NONE) {
                at = textures.erase(at);
                continue;
            }
            if (from_file && known.halvings < least && known.asked == GpuTexture::NONE)
                ask(known, *known.original, least);
            ++at;
        }
    }
}

}  // namespace engine
