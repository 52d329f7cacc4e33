/*
 * Opens font files with FreeType and HarfBuzz, shapes text into glyphs measured in ems, and draws
 * single glyphs as pictures of coverage. A text is cut into runs by the first font in the fallback
 * chain that has each character; every run is shaped by its font, and the result is kept by the
 * font that was asked. Fonts may be registered by a range of characters and opened only when one
 * of those is wanted. The shaping buffer, the stroker and the version counter are shared by all
 * fonts without a lock, so calls belong on one thread.
 */
#include "engine/text/font.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H
#include <hb-ot.h>
#include <hb.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/io/kept_resource.h"

extern const unsigned char built_in_font[];
extern const size_t built_in_font_size;

namespace engine {

namespace {

constexpr int MAX_CHAIN = 8;              // fallbacks of fallbacks
constexpr size_t KEPT_TEXTS = 2048;       // shaped ones, twice, a font
constexpr float HINTED_BELOW = 40;        // pixels: larger letters are sharp without being fitted to the rows

// Opened once, at first use. If that fails it stays null, and Face::open() then refuses every
// font.
FT_Library library() {
    static const FT_Library opened = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return opened;
}

// Grows when any chain changes: shaped texts of before are worth nothing then.
uint32_t chains_version = 1;
// Told to HarfBuzz for each run, as a font may hold different shapes of one character for
// different languages.
hb_language_t language = hb_language_from_string("ko", -1);

// Lets the stores be searched with a string_view, without making a string for each lookup.
struct TextHash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
using ShapedTexts = std::unordered_map<std::string, std::shared_ptr<const ShapedText>, TextHash, std::equal_to<>>;

template <class T, void (*destroy)(T*)> struct Releaser {
    void operator()(T* object) const { destroy(object); }
};
using Buffer = std::unique_ptr<hb_buffer_t, Releaser<hb_buffer_t, hb_buffer_destroy>>;

}  // namespace

// One opened file with both libraries' views of it. They read straight from the bytes in file,
// which must therefore stay unchanged as long as either is open; the destructor closes both before
// the member goes. Without a shaper the font counts as not opened.
struct Font::Face {
    Bytes file;
    FT_Face outlines = nullptr;
    hb_font_t* shaper = nullptr;
    float em = 1;                          // font units
    ShapedTexts texts, older_texts;        // a full store becomes the older one, which is dropped then
    uint32_t texts_version = 0;
    std::string awaited;                   // resource that is read when one of these characters is asked for
    char32_t first_awaited = 0, last_awaited = 0;

    bool open(Bytes read) {
        file = std::move(read);
        // Fonts of bitmaps alone are refused too, since drawing needs outlines. On failure shaper
        // stays null, which load() and glyph_of() test.
        if (!library() ||
            FT_New_Memory_Face(library(), file.data(), FT_Long(file.size()), 0, &outlines) != 0 ||
            !FT_IS_SCALABLE(outlines))
            return false;
        hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(file.data()), unsigned(file.size()),
                                         HB_MEMORY_MODE_READONLY, nullptr, nullptr);
        hb_face_t* shaped_face = hb_face_create(blob, 0);
        shaper = hb_font_create(shaped_face);
        // The font keeps its own reference to the face, and the face to the blob, so ours can be
        // let go here.
        hb_face_destroy(shaped_face);
        hb_blob_destroy(blob);
        em = float(outlines->units_per_EM);
        return true;
    }
    // Where the file is not there yet, the next one who asks tries again.
    void open_awaited() {
        std::optional<Bytes> found = files::read_to_keep(awaited);
        if (!found) return;
        // Cleared before the opening, so a file that is no font is tried once and not at every
        // character.
        const std::string name = std::exchange(awaited, {});
        if (!open(std::move(*found))) log_warning("No font: " + name);
        // This may happen in the middle of shape(): the text being shaped is then stored under the
        // old version and thrown away at the next call.
        ++chains_version;
    }

    ~Face() {
        if (shaper) hb_font_destroy(shaper);
        if (outlines) FT_Done_Face(outlines);
    }
    // 0 is the glyph for a missing character, and also the answer of a font that is not open.
    uint32_t glyph_of(char32_t character) const {
        hb_codepoint_t glyph = 0;
        return shaper && hb_font_get_nominal_glyph(shaper, character, &glyph) ? glyph : 0;
    }
};

// Gives the place of the caret before a character, in ems. If a glyph at 1.0 stands for characters
// 2 and 3 and the next one, for character 4, is at 2.0, then character 3 lies at 1.0 + 1.0 * 1 / 2
// = 1.5.
float ShapedText::position_of(size_t character) const {
    // Characters that share a glyph share its breadth.
    for (size_t i = 0; i < glyphs.size(); ++i) {
        size_t next = i + 1;
        while (next < glyphs.size() && glyphs[next].character == glyphs[i].character) ++next;
        const size_t end = next < glyphs.size() ? glyphs[next].character : characters;
        if (character < end && character >= glyphs[i].character) {
            const float right = next < glyphs.size() ? glyphs[next].x : width;
            return glyphs[i].x +
                   (right - glyphs[i].x) * float(character - glyphs[i].character) / float(end - glyphs[i].character);
        }
    }
    // Reached for the end of the text and beyond, where the caret stands behind the last glyph.
    return character == 0 ? 0 : width;
}

// Tries every caret place, the one after the last character included. With places 0, 0.6 and 1.1,
// an x of 0.9 is nearest to the last and gives 2; at equal distance the earlier one wins.
size_t ShapedText::character_at(float x) const {
    size_t nearest = 0;
    float distance = std::abs(x);
    for (size_t i = 1; i <= characters; ++i) {
        if (const float d = std::abs(position_of(i) - x); d < distance) {
            distance = d;
            nearest = i;
        }
    }
    return nearest;
}

Font::Font() : _face(std::make_unique<Face>()) {}
Font::~Font() = default;

std::shared_ptr<Font> Font::read(Bytes file, std::string name_for_messages) {
    // Shaped texts point at the fonts they were shaped with, so fonts stay.
    static struct Kept : std::vector<std::shared_ptr<Font>> {
        ~Kept() {
            for (const auto& font : *this) font->_fallbacks.clear();  // they may stand in a ring
        }
    } kept;
    std::shared_ptr<Font> font(new Font);
    Face& face = *font->_face;
    if (!face.open(std::move(file))) {
        log_warning("No font: " + name_for_messages);
        return nullptr;
    }
    font->_path = std::move(name_for_messages);
    font->_ascent = float(face.outlines->ascender) / face.em;
    // FreeType counts the descender downwards as negative; here it is a positive depth, so -200 of
    // 1000 units becomes 0.2.
    font->_descent = float(-face.outlines->descender) / face.em;
    // Unscaled loading gives the height of the H in font units, to be divided by em like the
    // others. A font without an H keeps the default.
    if (FT_Load_Glyph(face.outlines, face.glyph_of('H'), FT_LOAD_NO_SCALE) == 0 && face.glyph_of('H') != 0) {
        font->_cap_height = float(face.outlines->glyph->metrics.horiBearingY) / face.em;
    }
    kept.push_back(font);
    return font;
}

std::map<std::string, std::shared_ptr<Font>>& Font::loaded() {
    static std::map<std::string, std::shared_ptr<Font>> fonts;
    return fonts;
}

std::shared_ptr<Font> Font::load(const std::string& resource_name) {
    if (const auto at = loaded().find(resource_name); at != loaded().end()) {
        // Asking by name opens a font registered by when_needed() at once, without waiting for its
        // characters.
        if (at->second && !at->second->_face->awaited.empty()) at->second->_face->open_awaited();
        return at->second && at->second->_face->shaper ? at->second : nullptr;
    }
    std::optional<Bytes> file = files::read_to_keep(resource_name);
    // A missing file leaves no entry, so a later call looks again. A file that is no font leaves a
    // null entry and is not read twice.
    if (!file) return nullptr;
    return loaded()[resource_name] = read(std::move(*file), resource_name);
}

// Hands out a font that can already serve as a fallback while its file is unread. The range, both
// ends included, counts only for a new entry; a name already loaded keeps what it has.
std::shared_ptr<Font> Font::when_needed(const std::string& resource_name, char32_t first, char32_t last) {
    std::shared_ptr<Font>& font = loaded()[resource_name];
    if (!font) {
        font.reset(new Font);
        font->_path = resource_name;
        font->_face->awaited = resource_name;
        font->_face->first_awaited = first;
        font->_face->last_awaited = last;
    }
    return font;
}

const std::shared_ptr<Font>& Font::built_in() {
    static const std::shared_ptr<Font> font =
        read(Bytes(built_in_font, built_in_font + built_in_font_size), "(built in)");
    return font;
}

void Font::set_language(std::string_view code) {
    // HarfBuzz wants language tags with hyphens: ko_KR becomes ko-KR. Kept texts were shaped for
    // the old language, hence the new version.
    language = hb_language_from_string(replaced(std::string(code), "_", "-").c_str(), -1);
    ++chains_version;
}

void Font::add_fallback(std::shared_ptr<Font> font) {
    if (!font || font.get() == this) return;
    _fallbacks.push_back(std::move(font));
    ++chains_version;
}

// Though const, this may read and open the file, when the character lies in the awaited range.
bool Font::has_character(char32_t character) const {
    if (!_face->awaited.empty() && character >= _face->first_awaited && character <= _face->last_awaited)
        _face->open_awaited();
    return _face->glyph_of(character) != 0;
}

// Depth first: a fallback's own fallbacks come before the next fallback. The depth limit also ends
// the search where fonts fall back on each other in a ring.
const Font* Font::find_in_chain(char32_t character, int depth) const {
    if (has_character(character)) return this;
    if (depth == MAX_CHAIN) return nullptr;
    for (const auto& font : _fallbacks) {
        if (const Font* found = font->find_in_chain(character, depth + 1)) return found;
    }
    return nullptr;
}

const Font* Font::font_for(char32_t character) const {
    if (const Font* found = find_in_chain(character, 0)) return found;
    // If not even the built-in font has it, this font is named and shows its own sign for a
    // missing glyph.
    return built_in()->has_character(character) ? built_in().get() : this;
}

std::shared_ptr<const ShapedText> Font::shape(std::string_view text) const {
    if (_face->texts_version != chains_version) {
        _face->texts.clear();
        _face->older_texts.clear();
        _face->texts_version = chains_version;
    }
    if (const auto at = _face->texts.find(text); at != _face->texts.end()) return at->second;
    std::shared_ptr<const ShapedText> known;
    // Taken out before the stores change places, since that drops the older one. A text found
    // there moves to the newer store, so those in use survive and the rest go after two fillings.
    if (const auto at = _face->older_texts.find(text); at != _face->older_texts.end()) known = at->second;
    if (_face->texts.size() >= KEPT_TEXTS) {
        _face->older_texts = std::move(_face->texts);
        _face->texts.clear();
    }
    if (known) return _face->texts[std::string(text)] = known;

    std::u32string characters = to_utf32(text);
    for (char32_t& c : characters) {
        // One blank for each control character keeps the character indices as they were.
        if (c < 0x20) c = ' ';
    }
    const auto joins_the_last = [](char32_t c) {  // blanks, joiners, combining marks, variation selectors
        return c == ' ' || c == 0x200D || (c >= 0x300 && c < 0x370) || (c >= 0xFE00 && c < 0xFE10);
    };
    static const Buffer buffer(hb_buffer_create());
    auto shaped = std::make_shared<ShapedText>();
    shaped->text = text;
    shaped->characters = uint32_t(characters.size());
    float pen = 0;
    for (size_t first = 0; first < characters.size();) {
        const Font* font = font_for(characters[first]);
        size_t end = first + 1;
        // A blank or mark stays with the run if the run's font has it, even when an earlier font
        // in the chain has it too. Two Korean words from a fallback thus stay one run, where the
        // blank would otherwise cut them into three.
        while (end < characters.size() && (font_for(characters[end]) == font ||
                                           (joins_the_last(characters[end]) && font->has_character(characters[end])))) {
            ++end;
        }
        hb_buffer_reset(buffer.get());
        // The whole text is passed with the run's bounds, so the shaper sees the neighbours, and
        // clusters count from the start of the text: a run beginning at character 5 gets clusters
        // from 5 on.
        hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const uint32_t*>(characters.data()), int(characters.size()),
                            unsigned(first), int(end - first));
        hb_buffer_guess_segment_properties(buffer.get());
        // Set after the guess, which is wanted for the script. Left to right for every run keeps
        // the clusters rising along the line, as position_of() expects.
        hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
        hb_buffer_set_language(buffer.get(), language);
        hb_shape(font->_face->shaper, buffer.get(), nullptr, 0);
        unsigned count = 0;
        const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
        const float unit = 1 / font->_face->em;
        for (unsigned i = 0; i < count; ++i) {
            // HarfBuzz measures y upwards and the result downwards, hence the minus. An advance of
            // 600 in a font of 1000 units moves the pen by 0.6.
            shaped->glyphs.push_back({font, infos[i].codepoint, pen + float(places[i].x_offset) * unit,
                                      -float(places[i].y_offset) * unit, float(places[i].x_advance) * unit,
                                      infos[i].cluster});
            pen += float(places[i].x_advance) * unit;
        }
        first = end;
    }
    shaped->width = pen;
    _face->texts.emplace(std::string(text), shaped);
    return shaped;
}

// Shaping is free of size, so one kept result serves all: 2.5 ems at size 20 are 50.
float Font::width(std::string_view text, float size) const { return shape(text)->width * size; }

// Pixels, shift and stroke are in pixels. Any failure on the way returns the picture with nothing
// drawn in it.
GlyphPicture Font::draw_glyph(uint32_t glyph, float pixels, float shift, float stroke) const {
    GlyphPicture picture;
    const FT_Face face = _face->outlines;
    // Sizes are in 64ths, and at 72 dots an inch a point is a pixel: 16.5 becomes 1056.
    if (FT_Set_Char_Size(face, 0, FT_F26Dot6(std::lround(pixels * 64)), 72, 72) != 0) return picture;
    const FT_Int32 flags = FT_LOAD_NO_BITMAP | (pixels < HINTED_BELOW ? FT_LOAD_TARGET_LIGHT : FT_LOAD_NO_HINTING);
    if (FT_Load_Glyph(face, glyph, flags) != 0 || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return picture;
    // Moves the outline by part of a pixel before it is rasterized, so that letters can stand
    // between whole pixels: 0.25 is 16 units.
    FT_Outline_Translate(&face->glyph->outline, std::lround(shift * 64), 0);
    FT_Glyph drawn = nullptr;
    // A copy of our own, because the face's slot is overwritten by the next glyph loaded.
    if (FT_Get_Glyph(face->glyph, &drawn) != 0) return picture;
    if (stroke > 0) {
        static const FT_Stroker stroker = [] {
            FT_Stroker made = nullptr;
            FT_Stroker_New(library(), &made);
            return made;
        }();
        // The stroker takes a radius, half the stroke, in 64ths: a stroke of 3 gives 96, or 1.5
        // pixels to each side.
        FT_Stroker_Set(stroker, std::lround(stroke * 32), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
        // Takes the outer border, so the result is the letter grown by the radius and not a hollow
        // ring. The last argument frees the old glyph and puts the new one into drawn.
        FT_Glyph_StrokeBorder(&drawn, stroker, 0, 1);
    }
    // On success the outline is freed and drawn becomes the bitmap; on failure it is still the
    // outline. Either way one FT_Done_Glyph at the end is right.
    if (FT_Glyph_To_Bitmap(&drawn, FT_RENDER_MODE_NORMAL, nullptr, 1) == 0) {
        const auto& bitmap = reinterpret_cast<FT_BitmapGlyph>(drawn);
        picture.width = int(bitmap->bitmap.width);
        picture.height = int(bitmap->bitmap.rows);
        picture.left = bitmap->left;
        // FreeType gives the top edge as a height above the baseline; here y runs downwards, so 12
        // becomes -12.
        picture.top = -bitmap->top;
        picture.cover.resize(size_t(picture.width) * size_t(picture.height));
        for (int y = 0; y < picture.height; ++y) {
            // Copied row by row, because a row in the bitmap may be longer than the picture is
            // wide.
            std::copy_n(bitmap->bitmap.buffer + std::ptrdiff_t(y) * bitmap->bitmap.pitch, picture.width,
                        picture.cover.begin() + std::ptrdiff_t(y) * picture.width);
        }
    }
    FT_Done_Glyph(drawn);
    return picture;
}

}  // namespace engine
