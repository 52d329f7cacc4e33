/*
 * Keeps drawn glyphs and text outlines in shared square textures, so that each is drawn once and
 * then found by its key. On a miss, find() and find_outline() draw the picture and store() copies
 * it to a spot that room_for() picks on a page, where glyphs stand in rows called shelves. Each
 * use stamps the page with _picture; when pages run out, the one unused for longest is wiped along
 * with the entries that point to it. end_picture() then hands the changed rows to the textures.
 * Places returned by reference last until such a wipe.
 */
#include "engine/ui/glyph_store.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "engine/visual/cover_texture.h"

namespace engine {

namespace {
constexpr int WHITE_CORNER = 3;  // pixels
constexpr int GAP = 1;           // between glyphs
constexpr int OUTLINE_PIECE = 340;
// Glyphs higher than this get pages of their own, apart from the small ones.
constexpr int LARGE = 44;

// One byte per pixel. The cast relies on room_for(), which makes the page textures as
// CoverTexture.
uint8_t* row_of(Texture& page, int y) {
    return static_cast<CoverTexture&>(page).cover.data() + ptrdiff_t(y) * GlyphStore::PAGE_SIDE;
}
}  // namespace

void GlyphStore::wipe(int number) {
    Page& page = _pages[size_t(number)];
    // Blanks stand on no page: they go along, or they would gather.
    const auto is_here = [number](const Place& place) { return place.page == number || place.page < 0; };
    std::erase_if(_places, [&](const auto& entry) { return is_here(entry.second); });
    std::erase_if(_outlines, [&](const auto& entry) {
        const auto& places = entry.second.places;
        // An outline goes as a whole even if just one of its pieces stood here, since it cannot be
        // drawn without it.
        return places.empty() || std::any_of(places.begin(), places.end(), is_here);
    });
    // What else stands there is written over letter by letter.
    for (int y = 0; y < WHITE_CORNER; ++y) std::fill_n(row_of(*page.texture, y), WHITE_CORNER, uint8_t(255));
    // The first shelf is entered as full, which keeps glyphs out of the corner rows and gives
    // put() a last shelf to build on. The GAP below the corner is for the clear edge that store()
    // writes above each glyph.
    page.shelves = {{0, WHITE_CORNER + GAP, PAGE_SIDE}};
    page.changed = {0, WHITE_CORNER};
}

void GlyphStore::end_picture() {
    for (Page& page : _pages) {
        // First row and the row after the last; a first not below the second means nothing
        // changed.
        if (page.changed.x >= page.changed.y) continue;
        page.texture->changed_rows = page.changed;
        ++page.texture->version;
        // An empty range that the min and max in store() can widen from.
        page.changed = {PAGE_SIDE, 0};
    }
}

// Takes the lowest shelf that fits, or starts a new one under the last. On false, neither the page
// nor the place has been touched, so room_for() can try page after page.
bool GlyphStore::put(int number, int width, int height, Place& place) {
    Page& page = _pages[size_t(number)];
    const int wide = width + GAP, high = height + GAP;
    Shelf* best = nullptr;
    for (Shelf& shelf : page.shelves) {
        // A shelf much too high would be wasted on small letters.
        if (shelf.height < high || shelf.height > high + high / 3 + 2 || shelf.used + wide > PAGE_SIDE) continue;
        if (!best || shelf.height < best->height) best = &shelf;
    }
    if (!best) {
        const int y = page.shelves.back().y + page.shelves.back().height;
        if (y + high > PAGE_SIDE) return false;
        // Rounded up to a multiple of four, 21 to 24, so that glyphs of nearly the same height can
        // share the shelf.
        best = &page.shelves.emplace_back(Shelf{y, std::min((high + 3) & ~3, PAGE_SIDE - y), 0});
    }
    place.page = number;
    place.x = best->used;
    place.y = best->y;
    best->used += wide;
    return true;
}

// Tries the page used last for this class of height, then the others of the class, and only then
// adds or wipes one. The caller must have made sure that the glyph fits on an empty page.
int GlyphStore::room_for(int width, int height, Place& place) {
    const bool large = height > LARGE;
    int& last = _last[large];
    if (last >= 0 && put(last, width, height, place)) return last;
    Page* oldest = nullptr;
    for (Page& page : _pages) {
        const int number = int(&page - _pages.data());
        if (page.large == large && number != last && put(number, width, height, place)) return number;
        if (!oldest || page.last_picture < oldest->last_picture) oldest = &page;
    }
    // A page used in this picture or the one before is not wiped, even if that means going beyond
    // MAX_PAGES: at picture 10 a page last used at 9 stays, one last used at 8 may go. The count
    // is tested first, because oldest is null while there are no pages.
    if (int(_pages.size()) < MAX_PAGES || oldest->last_picture + 2 > _picture) {
        oldest = &_pages.emplace_back();
        oldest->texture = std::make_shared<CoverTexture>(PAGE_SIDE, PAGE_SIDE);
    }
    const int number = int(oldest - _pages.data());
    oldest->large = large;
    // The wiped page may have been the last one of either class; the other class must not go on
    // writing to it.
    for (int& other : _last) {
        if (other == number) other = -1;
    }
    wipe(number);
    put(number, width, height, place);
    return last = number;
}

// Where no page for small glyphs is in use, asking for a single pixel makes one. The stamp keeps
// it from being wiped while this picture needs it.
int GlyphStore::any_page() {
    if (_last[0] < 0) {
        Place none;
        room_for(1, 1, none);
    }
    _pages[size_t(_last[0])].last_picture = _picture;
    return _last[0];
}

GlyphStore::Place GlyphStore::store(const GlyphPicture& picture) {
    Place place;
    if (picture.width <= 0 || picture.height <= 0 || picture.width + GAP > PAGE_SIDE) return place;
    // What an empty page can hold below its corner. room_for() relies on this, as it does not
    // check its last put().
    if (picture.height + 2 * GAP + WHITE_CORNER > PAGE_SIDE) return place;
    Page& page = _pages[size_t(room_for(picture.width, picture.height, place))];
    place.width = picture.width;
    place.height = picture.height;
    place.left = picture.left;
    place.top = picture.top;
    // With a clear edge around it, so that magnified letters take nothing from their neighbours.
    const int left = std::max(0, place.x - GAP), wide = place.x + place.width + GAP - left;
    for (int y = -GAP; y < picture.height + GAP; ++y) {
        uint8_t* const row = row_of(*page.texture, place.y + y);
        // Cleared first, because a wiped page still holds its old letters. The edge falls on gap
        // pixels, so neighbours lose nothing.
        std::fill_n(row + left, wide, uint8_t(0));
        if (y >= 0 && y < picture.height)
            std::copy_n(picture.cover.data() + size_t(y) * size_t(picture.width), picture.width, row + place.x);
    }
    page.last_picture = _picture;
    page.changed = {std::min(page.changed.x, place.y - GAP), std::max(page.changed.y, place.y + place.height + GAP)};
    return place;
}

// Sizes in quarter pixels, strokes in eighths: finer steps cannot be seen.
const GlyphStore::Place& GlyphStore::find(const Font& font, uint32_t glyph, float pixels, int shift) {
    const auto size_steps = uint64_t(std::lround(std::min(pixels, MAX_PIXELS) * 4));
    // The low two bits of the second half hold the shift, so it must be 0 to 3 quarters of a
    // pixel. 18.3 pixels become 73 steps, and with a shift of 2 that half is 73 * 4 + 2 = 294.
    const Key key{(font.id() << 24) | glyph, (size_steps << 2) | uint64_t(shift)};
    const auto known = _places.find(key);
    if (known != _places.end()) {
        if (known->second.page >= 0) _pages[size_t(known->second.page)].last_picture = _picture;
        return known->second;
    }
    // Drawn at the rounded size, here 18.25 for 18.3, since later sizes with the same key get this
    // picture too. A blank is remembered as well, with no page.
    const Place place = store(font.draw_glyph(glyph, float(size_steps) / 4, float(shift) / 4));
    return _places.emplace(key, place).first->second;
}

const std::vector<GlyphStore::Place>& GlyphStore::find_outline(const std::shared_ptr<const ShapedText>& text,
                                                               float pixels, int shift, float stroke) {
    const auto size_steps = uint64_t(std::lround(std::min(pixels, MAX_PIXELS) * 4)),
               stroke_steps = uint64_t(std::lround(stroke * 8));
    // The text is known by its address alone, so the entry holds the text itself beside its
    // places; otherwise another text could turn up at the same address.
    const Key key{reinterpret_cast<uintptr_t>(text.get()), (stroke_steps << 16) | (size_steps << 2) | uint64_t(shift)};
    const auto known = _outlines.find(key);
    if (known != _outlines.end()) {
        for (const Place& place : known->second.places) _pages[size_t(place.page)].last_picture = _picture;
        return known->second.places;
    }
    const float size = float(size_steps) / 4, pen = float(stroke_steps) / 8;
    std::vector<GlyphPicture> letters;
    IVec2 low(INT_MAX), high(INT_MIN);
    for (const ShapedText::Glyph& glyph : text->glyphs) {
        // Position in quarter pixels: the low two bits choose the drawn shift, the rest whole
        // pixels. 10.6 gives 42, with a shift of 1 it is 43, so 10 pixels and 0.75. It works left
        // of zero too: -1 is pixel -1 and 0.75.
        const int quarters = int(std::floor(glyph.x * size * 4 + 0.5f)) + shift;
        GlyphPicture letter = glyph.font->draw_glyph(glyph.id, size, float(quarters & 3) / 4, pen);
        if (letter.width <= 0 || letter.height <= 0) continue;
        letter.left += quarters >> 2;
        letter.top += int(std::lround(glyph.y * size));
        low = glm::min(low, IVec2(letter.left, letter.top));
        high = glm::max(high, IVec2(letter.left + letter.width, letter.top + letter.height));
        letters.push_back(std::move(letter));
    }
    Outline outline{text, {}};
    // Cut into strips that fit on a page: a width of 800 gives 340, 340 and 120. Without letters,
    // low and high still hold their extreme start values, hence the test for empty.
    for (int left = low.x; !letters.empty() && left < high.x; left += OUTLINE_PIECE) {
        GlyphPicture piece;
        piece.left = left;
        piece.top = low.y;
        piece.width = std::min(OUTLINE_PIECE, high.x - left);
        piece.height = high.y - low.y;
        piece.cover.resize(size_t(piece.width) * size_t(piece.height));
        for (const GlyphPicture& letter : letters) {
            // The columns that letter and strip share. A letter across a border is written in part
            // to both.
            const int from = std::max(letter.left, left), to = std::min(letter.left + letter.width, left + piece.width);
            for (int y = 0; y < letter.height && from < to; ++y) {
                const uint8_t* read = letter.cover.data() + y * letter.width + (from - letter.left);
                uint8_t* write = piece.cover.data() + (letter.top - low.y + y) * piece.width + (from - left);
                // The stronger cover wins where outlines overlap, so a letter does not wipe out
                // the edge of its neighbour.
                for (int x = from; x < to; ++x, ++read, ++write) *write = std::max(*write, *read);
            }
        }
        // Strips stored earlier in this loop stay valid, as store() stamps their page with the
        // current picture and room_for() spares it. A strip that found no page is left out, so the
        // hit path above can index pages without a test.
        if (const Place place = store(piece); place.page >= 0) outline.places.push_back(place);
    }
    return _outlines.emplace(key, std::move(outline)).first->second.places;
}

}  // namespace engine
