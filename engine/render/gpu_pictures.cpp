// Pictures from files on the card: as large as they are seen.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/render/gpu_store.h"
#include "engine/visual/loaded_pictures.h"

namespace engine {

namespace {

constexpr float AHEAD = 0.5f;    // halvings: the next size is there before a pixel can show it
constexpr float SMALLEST = 32;  // pixels a side
// A picture is made so large only where a view of so many lines reads all of it.
constexpr float LARGE = 2048, LINES_OF_LARGE = 1500;
constexpr int GLIMPSE = 64;             // pixels of the shorter side
constexpr size_t EACH_FRAME = 2 << 20;  // bytes that a frame has time to hand to the card

// How often a picture can be halved before it looks coarse. under_a_pixel is the share of the side
// that one pixel covers: a side of 1024 at 1/128 puts 8 texels under a pixel, log2 gives 3, less
// AHEAD 2.5, so 2 halvings and a side of 256. The cap side / SMALLEST ends the same side at 4
// halvings, 64 pixels. Without a known share (0 or less) only sides from LARGE up shrink, by the
// view's lines: 750 lines give 1 halving, 1500 or more give none.
int halvings_for(float side, float under_a_pixel, int lines) {
    const auto seen = [](float texels) { return std::log(std::max(texels, 1.0f)) * std::numbers::log2e_v<float>; };
    if (under_a_pixel <= 0) return side < LARGE ? 0 : int(seen(LINES_OF_LARGE / float(lines)));
    return std::max(int(std::floor(seen(std::min(under_a_pixel * side, side / SMALLEST)) - AHEAD)), 0);
}

// 1024 x 512 gives 3: the shorter side goes 512, 256, 128, 64 and stops there.
int halvings_of_glimpse(const Texture& texture) {
    int halvings = 0;
    while (std::min(texture.width(), texture.height()) >> halvings > GLIMPSE) ++halvings;
    return halvings;
}

// std::erase_if shows what it asks about, and no more.
template <class Map, class Ask>
void drop_if(Map& map, const Ask& ask) {
    for (auto at = map.begin(); at != map.end();) at = ask(*at) ? map.erase(at) : std::next(at);
}

PictureReader::Order order_for(const Texture& texture, int halvings) {
    return {texture.id(), texture.file(), halvings, texture.display_colors};
}

}  // namespace

// Notes the finest size that anything asks for until the next fetch(). Fewer halvings mean a finer
// picture and NONE stands above them all, so std::min() picks the finest. Only the first wish
// finds NONE and enters the texture in _wanted; later ones just sharpen it.
void GpuStore::want(const Texture& texture, float under_a_pixel, int lines) {
    if (!texture.file() || texture.image.empty() || std::isinf(under_a_pixel)) return;
    const auto side = float(std::min(texture.width(), texture.height()));
    const int halvings = halvings_for(side, under_a_pixel, lines);
    GpuTexture& known = _textures[int(Use::surface)][texture.id()];
    if (known.wanted == GpuTexture::NONE) _wanted.emplace_back(&texture, &known);
    known.wanted = std::min(known.wanted, halvings);
    known.seen = std::min(known.seen, halvings);
}

// Works through the wishes since the last call: asks the reader for what is missing or too coarse,
// then lays what has arrived. A live view goes on with what it has; otherwise the call may block
// until the reader has no more to give.
void GpuStore::fetch(bool at_once) {
    at_once |= new_place;
    bool waits = false;
    size_t held = picture_bytes();
    for (const auto& [texture, known] : _wanted) {
        int wanted = std::exchange(known->wanted, GpuTexture::NONE);
        // Four bytes a pixel and a third more for the mipmaps make 16 / 3; each halving quarters
        // it. 1024 x 1024 takes 5592405 bytes, with one halving 1398101.
        const size_t needed = size_t(texture->width()) * size_t(texture->height()) * 16 / 3 >> 2 * wanted;
        // Over the budget, a picture that would have to grow makes do with one size less. What is
        // already fine enough is not touched.
        if (known->halvings > wanted && held + needed > picture_room) ++wanted;
        const bool stale = known->version != texture->version;
        if (!stale && known->halvings <= wanted) continue;
        held += needed;
        // An order for this size or a finer one that is still under way will do, so none is sent
        // twice.
        if (known->asked > wanted) ask(*known, *texture, wanted);
        if (live && !at_once && stale) show_glimpse(*known, *texture);
        // Without a live view, a picture that is only one halving too coarse is no reason to wait.
        waits |= at_once || (!live && (stale || known->halvings > wanted + 1));
    }
    _wanted.clear();
    if (live) ask_for_glimpses();
    // The limit for a frame holds only where nobody waits: a call that blocks anyway lays all that
    // has come.
    accept(_reader.take(), live && !waits ? EACH_FRAME : SIZE_MAX);
    while (waits && accept(_reader.wait(), SIZE_MAX)) continue;
}

// The entry takes the texture as its original here, before anything is laid, because accept()
// throws away pictures whose entry has none.
void GpuStore::ask(GpuTexture& known, const Texture& texture, int halvings) {
    known.original = &texture;
    known.asked = halvings;
    _reader.ask(order_for(texture, halvings));
}

// Gets small versions of newly loaded pictures ready before they are first seen. The latest loaded
// go first, and only while fewer than BEHIND orders are out. A texture that died meanwhile, or has
// its picture or an order already, just leaves the list.
void GpuStore::ask_for_glimpses() {
    constexpr size_t BEHIND = 4;  // others that wait: these have time
    for (auto& texture : loaded_pictures::take()) _unseen.push_back(std::move(texture));
    while (!_unseen.empty() && _reader.awaited() < BEHIND) {
        if (const auto texture = _unseen.back().lock()) {
            GpuTexture& known = _textures[int(Use::surface)][texture->id()];
            if (known.version != texture->version && known.asked == GpuTexture::NONE)
                ask(known, *texture, halvings_of_glimpse(*texture));
        }
        _unseen.pop_back();
    }
}

// Unpacks on the spot instead of through the reader, so that there is something to draw in this
// very frame. With unlimited room lay() finishes in one call.
void GpuStore::show_glimpse(GpuTexture& known, const Texture& texture) {
    Coming glimpse{PictureReader::unpack(order_for(texture, halvings_of_glimpse(texture)))};
    size_t room = SIZE_MAX;
    lay(known, texture, glimpse, room);
}

// A large picture comes row by row: it takes no frame for itself.
bool GpuStore::accept(std::vector<PictureReader::Done> pictures, size_t room) {
    const bool any = !pictures.empty();
    for (PictureReader::Done& picture : pictures) _coming.push_back({std::move(picture)});
    while (!_coming.empty()) {
        Coming& next = _coming.front();
        const PictureReader::Order& order = next.picture.order;
        const auto at = _textures[int(Use::surface)].find(order.texture);
        GpuTexture* known = at == _textures[int(Use::surface)].end() ? nullptr : &at->second;
        // Another size may have been asked for meanwhile: until that is there this one serves, if it is finer.
        if (known && known->original && (known->asked == order.halvings || known->halvings > order.halvings)) {
            // The room is used up: the picture stays at the front with its count of rows, and the
            // next call goes on from there.
            if (!lay(*known, *known->original, next, room)) break;
            if (known->asked == order.halvings) known->asked = GpuTexture::NONE;
        }
        _coming.pop_front();
    }
    return any;
}

bool GpuStore::lay(GpuTexture& known, const Texture& texture, Coming& coming, size_t& room) {
    const IVec2 size = coming.picture.size;
    const size_t row = size_t(size.x) * 4;
    // With 2 MiB of room and 1024 pixels a row (4096 bytes), 512 rows go at once, so a picture of
    // 1024 rows takes two frames.
    const int count = int(std::min(room / row, size_t(size.y - coming.rows)));
    if (count == 0) return false;
    gl::fill_texture(GL_TEXTURE_2D, *coming.name);
    if (coming.rows == 0)
        glTexImage2D(GL_TEXTURE_2D, 0, GLint(format_of(texture, Use::surface)), size.x, size.y, 0, GL_RGBA,
                     GL_UNSIGNED_BYTE, nullptr);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, coming.rows, size.x, count, GL_RGBA, GL_UNSIGNED_BYTE,
                    coming.picture.rows(coming.rows, count));
    room -= row * size_t(count);
    // Until the last row is there the entry keeps its old picture and its old numbers: nobody
    // draws a half-filled one.
    if ((coming.rows += count) < size.y) return false;
    const bool mipmaps = texture.mipmaps && texture.smooth;
    if (mipmaps) glGenerateMipmap(GL_TEXTURE_2D);
    set_reading(texture, Use::surface);
    known.original = &texture;
    known.version = texture.version;
    known.halvings = coming.picture.order.halvings;
    known.size = size;
    known.bytes = row * size_t(size.y) * (mipmaps ? 4 : 3) / 3;
    // The assignment swaps the names, so the old texture leaves with `coming` and is deleted along
    // with it.
    known.name = std::move(coming.name);
    return true;
}

// Lets go of what belonged to the place left behind: joined forms, and pictures from files unless
// a glimpse of them can stay. Textures without a file are kept.
void GpuStore::change_place() {
    new_place = true;
    _joined.clear();
    for (const Use use : {Use::surface, Use::canvas}) {
        drop_if(_textures[int(use)], [&](auto& entry) {
            const Texture* texture = entry.second.original.get();
            return texture && texture->file() && !leave_glimpse(entry.second, *texture, use);
        });
    }
}

// Whether something small of it stays.
bool GpuStore::leave_glimpse(GpuTexture& known, const Texture& texture, Use use) {
    if (!live || use != Use::surface) return false;
    const int halvings = halvings_of_glimpse(texture);
    if (known.halvings < halvings && known.asked != halvings) shrink(known, texture, halvings);
    return true;
}

// The smaller copies that lie on the card for the distance become the picture. To unpack it again takes far longer.
void GpuStore::shrink(GpuTexture& known, const Texture& texture, int halvings) {
    // Without mipmaps there is no smaller copy on the card, so the reader has to bring one; the
    // present picture serves until then.
    if (!texture.mipmaps || !texture.smooth) return ask(known, texture, halvings);
    // Levels count from the picture as it lies there: from 1 halving to 3, level 2 becomes the new
    // level 0.
    const int first = halvings - std::exchange(known.halvings, halvings);
    gl::Framebuffer frame;
    gl::TextureName smaller;
    gl::fill_texture(GL_TEXTURE_2D, *smaller);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, *frame);
    const auto halved = [&](int times) { return glm::max(known.size >> times, IVec2(1)); };
    // Goes on down to 1 x 1 inclusive, since a texture read with mipmaps needs the whole chain.
    // known.size must keep its old value until the loop ends, as halved() reads it.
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
    for (const Use use : {Use::surface, Use::canvas}) {
        drop_if(_textures[int(use)], [&](auto& entry) {
            GpuTexture& known = entry.second;
            // The finest use in the last two rounds counts, so a picture has to be out of sight
            // for both before it shrinks to a glimpse or goes.
            const int least = std::min(known.seen, known.seen_before);
            known.seen_before = std::exchange(known.seen, GpuTexture::NONE);
            const Texture* texture = known.original.get();
            if (!texture || !texture->file()) return false;
            if (least == GpuTexture::NONE) return !leave_glimpse(known, *texture, use);
            if (known.halvings < least && known.asked == GpuTexture::NONE) shrink(known, *texture, least);
            return false;
        });
    }
}

}  // namespace engine
