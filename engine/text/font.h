// Typefaces with their chains of stand-ins, shaped text and its measures. Text is shaped once at size 1 and scaled, so
// what is measured is what is drawn, at every size. Loaded fonts are shared and kept for the run. Main thread.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math.h"
#include "engine/core/object.h"
#include "engine/io/files.h"

namespace engine {

class Font;

// One line, at size 1: times the size gives units. The pen starts at 0 on the baseline, y goes down.
struct ShapedText {
    struct Glyph {
        const Font* font;    // the one of the chain that has it
        uint32_t id;         // its place in that font
        float x, y;          // of its origin
        float advance;
        uint32_t character;  // first of the text's characters that it shows
    };
    std::vector<Glyph> glyphs;
    std::string text;        // that it shows
    float width = 0;
    uint32_t characters = 0;
    // Pen position before the given character (0..characters), and the character whose gap lies nearest to x.
    float position_of(size_t character) const;
    size_t character_at(float x) const;
};

// One glyph as pixels: the share covered, 0..255 each.
struct GlyphPicture {
    int width = 0, height = 0;
    int left = 0, top = 0;   // of the picture's corner from the glyph's origin, pixels, y down
    std::vector<uint8_t> cover;
};

class Font : public Object {
public:
    // Cached by name. Nothing where there is no such file or it is no font.
    static std::shared_ptr<Font> load(const std::string& resource_name);
    static std::shared_ptr<Font> read(Bytes file, std::string name_for_messages = {});
    // A large face for letters that few texts have: its file is read when one from first to last is looked for in vain
    // in all faces before it. Only as a fallback: until then it has no measures.
    static std::shared_ptr<Font> when_needed(const std::string& resource_name, char32_t first, char32_t last);
    // Latin letters and signs, compiled in. Stands at the end of every chain, unseen.
    static const std::shared_ptr<Font>& built_in();
    // Chinese characters are written differently from country to country: "ja", "zh_TW"; all else as in "zh_CN". Texts
    // that were shaped before keep their forms.
    static void set_language(std::string_view code);
    ~Font() override;

    const std::string& path() const { return _path; }

    // Asked in this order for glyphs that this face lacks, each with its own chain.
    const std::vector<std::shared_ptr<Font>>& fallbacks() const { return _fallbacks; }
    void add_fallback(std::shared_ptr<Font> font);
    bool has_character(char32_t character) const;  // in this very face

    // --- measures in the units of size
    float width(std::string_view text, float size) const;  // of one line
    float line_height(float size) const { return (_ascent + _descent) * size; }
    // Height of capitals; a line looks centred when half of it lies above the middle.
    float cap_height(float size) const { return _cap_height * size; }
    // First character to last. Shared with the cache, valid for good.
    std::shared_ptr<const ShapedText> shape(std::string_view text) const;

    // As it looks at so many pixels a size unit, moved right by a share of a pixel. stroke: width of the outline's pen
    // in pixels, half of it outside the letter; 0 is the letter itself.
    GlyphPicture draw_glyph(uint32_t glyph, float pixels, float shift = 0, float stroke = 0) const;

private:
    struct Face;
    Font();
    const Font* font_for(char32_t character) const;
    const Font* find_in_chain(char32_t character, int depth) const;
    static std::map<std::string, std::shared_ptr<Font>>& loaded();

    std::unique_ptr<Face> _face;
    std::string _path;
    std::vector<std::shared_ptr<Font>> _fallbacks;
    float _ascent = 1, _descent = 0.25f, _cap_height = 0.7f;
};

}  // namespace engine
