// Drawn glyphs on a few texture pages, each in the very size it is shown at. Full pages that no recent picture used are
// wiped and filled anew, so sizes may change with every frame. Owned by the Ui.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/text/font.h"
#include "engine/visual/texture.h"

namespace engine {

class GlyphStore {
public:
    static constexpr int PAGE_SIDE = 1024;    // pixels
    static constexpr int MAX_PAGES = 6;       // more only while all are in use at once
    static constexpr float MAX_PIXELS = 240;  // larger letters are magnified
    // On every page this point is fully covered: plain forms are drawn with it, in one go with text.
    static constexpr float WHITE = 1.5f / PAGE_SIDE;

    struct Place {
        int page = -1;       // none: nothing to draw
        int x = 0, y = 0, width = 0, height = 0;
        int left = 0, top = 0;  // from the glyph's origin, pixels
    };

    // Around each picture that is put together. Pages that the last two did not use may be wiped.
    void begin_picture() { ++_picture; }
    void end_picture();      // new letters become a new version of their page's texture
    // pixels: size of the letter. shift: quarter pixels to the right, 0..3. stroke: pixels, 0: the letter itself.
    const Place& find(const Font& font, uint32_t glyph, float pixels, int shift);
    // The outline under a whole line, in pieces side by side: where letters meet, a clear colour does not darken twice.
    // stroke: width of the pen in pixels. Places count from the line's origin.
    const std::vector<Place>& find_outline(const std::shared_ptr<const ShapedText>& text, float pixels, int shift,
                                           float stroke);
    const std::shared_ptr<Texture>& page(int number) { return _pages[size_t(number)].texture; }
    int any_page();          // the one that small letters were last put on
    int page_count() const { return int(_pages.size()); }

private:
    struct Key {
        uint64_t what, how;    // font and glyph, or a line; size, shift and stroke
        bool operator==(const Key&) const = default;
    };
    struct KeyHash {
        size_t operator()(const Key& key) const {
            return (key.what * 0x9E3779B97F4A7C15ull) ^ (key.how * 0xC2B2AE3D27D4EB4Full);
        }
    };
    struct Shelf {
        int y, height, used;
    };
    struct Page {
        std::shared_ptr<Texture> texture;
        std::vector<Shelf> shelves;
        bool large = false;   // of high letters and outlines: small text stays together, on few pages
        uint64_t last_picture = 0;
        IVec2 changed{PAGE_SIDE, 0};  // rows, since the last version
    };
    struct Outline {
        std::shared_ptr<const ShapedText> text;  // kept, so that its address stays its own
        std::vector<Place> places;
    };
    Place store(const GlyphPicture& picture);
    bool put(int page, int width, int height, Place& place);
    int room_for(int width, int height, Place& place);
    void wipe(int page);

    std::vector<Page> _pages;
    std::unordered_map<Key, Place, KeyHash> _places;
    std::unordered_map<Key, Outline, KeyHash> _outlines;
    uint64_t _picture = 2;
    int _last[2] = {-1, -1};  // filled last: of small ones, of large ones
};

}  // namespace engine
