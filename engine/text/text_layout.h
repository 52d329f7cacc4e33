// Lines out of longer texts: breaking at blanks (and between Chinese and Japanese characters), and cutting with "…".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/text/font.h"

namespace engine {

struct TextLine {
    std::string text;   // without the blank or line end it was broken at
    size_t first = 0;   // its first character's place in the whole text
    float width = 0;
};

// At line ends, and where a line would be wider than width (0: never). A word that is too wide alone is cut.
std::vector<TextLine> break_lines(const Font& font, std::string_view text, float size, float width = 0);
// The text, or as much of its beginning as fits with "…" behind it.
std::string cut_to_width(const Font& font, std::string_view text, float size, float width);

}  // namespace engine
