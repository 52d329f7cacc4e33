#include "engine/text/text_layout.h"

#include <algorithm>

#include "engine/core/text.h"

namespace engine {

namespace {

constexpr float NARROWEST = 0.2f;  // letter, in sizes

bool is_far_eastern(char32_t c) {
    return (c >= 0x3040 && c < 0x3100) || (c >= 0x3400 && c < 0xA000) || (c >= 0xF900 && c < 0xFB00);
}

// Marks that never begin a line.
bool clings(char32_t c) {
    return std::u32string_view(U"、。，．！？：；）」』】》〉ーっッゃゅょャュョ…,.!?:;)").find(c) !=
           std::u32string_view::npos;
}

// Where a line may end: the length up to and without the gap, given the text from the line's beginning.
struct Break {
    size_t length, next;
};

// The last place to break at or before the given length; the length itself where there is none.
Break break_before(std::u32string_view line, size_t length) {
    for (size_t at = length; at > 0; --at) {
        if (line[at] == ' ') {
            size_t end = at;
            while (end > 0 && line[end - 1] == ' ') --end;
            if (end > 0) return {end, at + 1};
        }
        if (at < line.size() && (is_far_eastern(line[at - 1]) || is_far_eastern(line[at])) && !clings(line[at]))
            return {at, at};
    }
    return {length, length};
}

}  // namespace

std::vector<TextLine> break_lines(const Font& font, std::string_view text, float size, float width) {
    std::vector<TextLine> lines;
    const std::u32string all = to_utf32(text);
    for (size_t first = 0; first <= all.size();) {
        const size_t paragraph_end = std::min(all.find(U'\n', first), all.size());
        std::u32string_view rest = std::u32string_view(all).substr(first, paragraph_end - first);
        // No more is looked at than could stand in one line.
        const size_t most = width > 0 ? size_t(width / size / NARROWEST) + 2 : SIZE_MAX;
        for (size_t at = first;;) {
            const std::string as_text = to_utf8(rest.substr(0, most));
            const auto shaped = font.shape(as_text);
            if (rest.size() <= most && (width <= 0 || rest.size() <= 1 || shaped->width * size <= width + 0.01f)) {
                lines.push_back({as_text, at, shaped->width * size});
                break;
            }
            size_t fits = std::min(most, rest.size()) - 1;
            while (fits > 1 && shaped->position_of(fits) * size > width + 0.01f) --fits;
            const Break by = break_before(rest, fits);
            const std::string line = to_utf8(rest.substr(0, by.length));
            lines.push_back({line, at, font.width(line, size)});
            rest.remove_prefix(by.next);
            at += by.next;
        }
        first = paragraph_end + 1;
    }
    return lines;
}

std::string cut_to_width(const Font& font, std::string_view text, float size, float width) {
    const auto shaped = font.shape(text);
    if (shaped->width * size <= width + 0.01f) return std::string(text);
    const float room = width - font.width("…", size);
    size_t fits = shaped->characters;
    while (fits > 0 && shaped->position_of(fits) * size > room) --fits;
    std::string cut = first_characters(text, fits);
    while (!cut.empty() && cut.back() == ' ') cut.pop_back();
    return cut + "…";
}

}  // namespace engine
