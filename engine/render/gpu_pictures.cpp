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
// A picture is made so large only where a view of so many lines reads all of it.
constexpr float LARGE = 2048, LINES_OF_LARGE = 1500;

int halvings_for(float side, float under_a_pixel, int lines) {
    const auto seen = [](float texels) { return std::log(std::max(texels, 1.0f)) * std::numbers::log2e_v<float>; };
    if (under_a_pixel <= 0) return side < LARGE ? 0 : int(seen(LINES_OF_LARGE / float(lines)));
    return std::max(int(std::floor(seen(std::min(under_a_pixel * side, side / SMALLEST)) - AHEAD)), 0);
}

}  // namespace

void GpuStore::want(const Texture& texture, float under_a_pixel, int lines) {
    if (!texture.file() || texture.image.empty() || std::isinf(under_a_pixel)) return;
    const auto side = float(std::min(texture.width(), texture.height()));
    const int halvings = halvings_for(side, under_a_pixel, lines);
    GpuTexture& known = _textures[int(Use::surface)][texture.id()];
    if (known.wanted == GpuTexture::NONE) _wanted.emplace_back(&texture, &known);
    known.wanted = std::min(known.wanted, halvings);
    known.seen = std::min(known.seen, halvings);
}

void GpuStore::fetch(bool at_once) {
    bool waits = false;
    size_t held = picture_bytes();
    for (const auto& [texture, known] : _wanted) {
        int wanted = std::exchange(known->wanted, GpuTexture::NONE);
        const size_t needed = size_t(texture->width()) * size_t(texture->height()) * 16 / 3 >> 2 * wanted;
        if (known->halvings > wanted && held + needed > picture_room) ++wanted;
        const bool stale = known->version != texture->version;
        if (!stale && known->halvings <= wanted) continue;
        held += needed;
        if (known->asked > wanted) ask(*known, *texture, wanted);
        waits |= at_once || stale || known->halvings > wanted + 1;
    }
    _wanted.clear();
    accept(_reader.take());
    while (waits && accept(_reader.wait())) continue;
}

void GpuStore::ask(GpuTexture& known, const Texture& texture, int halvings) {
    known.original = &texture;
    known.asked = halvings;
    _reader.ask({texture.id(), texture.file(), halvings, texture.display_colors});
}

bool GpuStore::accept(const std::vector<PictureReader::Done>& pictures) {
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
    return !pictures.empty();
}

void GpuStore::drop_pictures() {
    for (auto& textures : _textures) {
        std::erase_if(textures, [](const auto& entry) {
            const Texture* texture = entry.second.original.get();
            return texture && texture->file();
        });
    }
}

// The smaller copies that lie on the card for the distance become the picture. To unpack it again takes far longer.
void GpuStore::shrink(GpuTexture& known, const Texture& texture, int halvings) {
    if (!texture.mipmaps || !texture.smooth) return ask(known, texture, halvings);
    const int first = halvings - std::exchange(known.halvings, halvings);
    gl::Framebuffer frame;
    gl::TextureName smaller;
    gl::fill_texture(GL_TEXTURE_2D, *smaller);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, *frame);
    const auto halved = [&](int times) { return glm::max(known.size >> times, IVec2(1)); };
    for (int level = first; level == first || halved(level - 1) != IVec2(1); ++level) {
        const IVec2 size = halved(level);
        glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, *known.name, level);
        glCopyTexImage2D(GL_TEXTURE_2D, level - first, format_of(texture, Use::surface), 0, 0, size.x, size.y, 0);
    }
    set_reading(texture, Use::surface);
    known.size = halved(first);
    known.bytes >>= 2 * first;
    known.name = std::move(smaller);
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
                shrink(known, *known.original, least);
            ++at;
        }
    }
}

}  // namespace engine
