#include "engine/ui/glyph_store.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {
constexpr int WHITE_CORNER = 3;  // pixels
constexpr int GAP = 1;           // between glyphs
}  // namespace

void GlyphStore::wipe(int number) {
    Page& page = _pages[size_t(number)];
    std::erase_if(_places, [number](const auto& entry) { return entry.second.page == number; });
    Image& image = page.texture->image;
    std::fill(image.pixels.begin(), image.pixels.end(), uint8_t(0));
    for (int y = 0; y < WHITE_CORNER; ++y) std::fill_n(image.pixels.begin() + std::ptrdiff_t(y) * image.width * 4, WHITE_CORNER * 4, uint8_t(255));
    page.shelves = {{0, WHITE_CORNER + GAP, WHITE_CORNER + GAP}};
    page.changed = {0, PAGE_SIZE};
}

void GlyphStore::end_picture() {
    for (Page& page : _pages) {
        if (page.changed.x >= page.changed.y) continue;
        page.texture->changed_rows = page.changed;
        ++page.texture->version;
        page.changed = {PAGE_SIZE, 0};
    }
}

bool GlyphStore::put(int number, int width, int height, Place& place) {
    Page& page = _pages[size_t(number)];
    const int wide = width + GAP, high = height + GAP;
    Shelf* best = nullptr;
    for (Shelf& shelf : page.shelves) {
        // A shelf much too high would be wasted on small letters.
        if (shelf.height < high || shelf.height > high + high / 3 + 2 || shelf.used + wide > PAGE_SIZE) continue;
        if (!best || shelf.height < best->height) best = &shelf;
    }
    if (!best) {
        const int y = page.shelves.back().y + page.shelves.back().height;
        if (y + high > PAGE_SIZE) return false;
        best = &page.shelves.emplace_back(Shelf{y, std::min((high + 3) & ~3, PAGE_SIZE - y), 0});
    }
    place.page = number;
    place.x = best->used;
    place.y = best->y;
    best->used += wide;
    return true;
}

int GlyphStore::room_for(int width, int height, Place& place) {
    if (_last >= 0 && put(_last, width, height, place)) return _last;
    for (int i = 0; i < int(_pages.size()); ++i) {
        if (i != _last && put(i, width, height, place)) return i;
    }
    const auto oldest = std::min_element(_pages.begin(), _pages.end(),
                                         [](const Page& a, const Page& b) { return a.last_picture < b.last_picture; });
    int number = int(oldest - _pages.begin());
    if (int(_pages.size()) < MAX_PAGES || oldest->last_picture + 2 > _picture) {
        number = int(_pages.size());
        Page page;
        page.texture = Texture::of(Image(PAGE_SIZE, PAGE_SIZE));
        page.texture->repeat = page.texture->mipmaps = page.texture->display_colors = false;
        _pages.push_back(std::move(page));
    }
    wipe(number);
    put(number, width, height, place);
    return _last = number;
}

int GlyphStore::any_page() {
    if (_last < 0) {
        Place none;
        room_for(1, 1, none);
    }
    _pages[size_t(_last)].last_picture = _picture;
    return _last;
}

const GlyphStore::Place& GlyphStore::find(const Font& font, uint32_t glyph, float pixels, int shift, float stroke) {
    // Sizes in quarter pixels, strokes in eighths: finer steps cannot be seen.
    const auto size_steps = uint64_t(std::lround(std::min(pixels, MAX_PIXELS) * 4));
    const auto stroke_steps = uint64_t(std::lround(stroke * 8));
    const Key key{font.id(), uint64_t(glyph) | (size_steps << 32) | (uint64_t(shift) << 44) | (stroke_steps << 46)};
    const auto known = _places.find(key);
    if (known != _places.end()) {
        if (known->second.page >= 0) _pages[size_t(known->second.page)].last_picture = _picture;
        return known->second;
    }
    const GlyphPicture drawn = font.draw_glyph(glyph, float(size_steps) / 4, float(shift) / 4, float(stroke_steps) / 8);
    Place place;
    if (drawn.width > 0 && drawn.height > 0 && drawn.width + GAP <= PAGE_SIZE && drawn.height + GAP <= PAGE_SIZE - WHITE_CORNER - GAP) {
        Page& page = _pages[size_t(room_for(drawn.width, drawn.height, place))];
        place.width = drawn.width;
        place.height = drawn.height;
        place.left = drawn.left;
        place.top = drawn.top;
        Image& image = page.texture->image;
        for (int y = 0; y < drawn.height; ++y) {
            uint8_t* pixel = image.pixels.data() + (size_t(place.y + y) * size_t(image.width) + size_t(place.x)) * 4;
            for (int x = 0; x < drawn.width; ++x, pixel += 4) {
                std::fill_n(pixel, 3, drawn.cover[size_t(y) * size_t(drawn.width) + size_t(x)]);
                pixel[3] = 255;
            }
        }
        page.last_picture = _picture;
        page.changed = {std::min(page.changed.x, place.y), std::max(page.changed.y, place.y + place.height)};
    }
    return _places.emplace(key, place).first->second;
}

}  // namespace engine
