/*
 * Checks names, ids and positions that come from players. Names are judged character by character
 * in UTF-32 by two tests: one finds what would break or turn the line, the other what leaves no
 * mark. A single character of the first kind spoils a name; those of the second do so only when
 * there is nothing else.
 */
#include "server/player_input.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "engine/core/text.h"
#include "engine/io/json.h"

namespace server {

static bool breaks_the_line(char32_t c) {
    return c < 0x20 || (c >= 0x7f && c < 0xa0) || (c >= 0x2028 && c <= 0x202e) || (c >= 0x2066 && c <= 0x2069);
}

static bool shows_nothing(char32_t c) {
    static constexpr std::u32string_view BLANKS = U" \u00a0\u00ad\u034f\u115f\u1160\u180e\u3000\u3164\ufeff\uffa0";
    return BLANKS.find(c) != BLANKS.npos || (c >= 0x2000 && c <= 0x200f) || (c >= 0x2060 && c <= 0x2064) ||
           (c >= 0xfe00 && c <= 0xfe0f);
}

// An empty text is not readable, since all_of is true for no characters.
bool readable(std::string_view text) {
    const std::u32string characters = engine::to_utf32(text);
    return std::none_of(characters.begin(), characters.end(), breaks_the_line) &&
           !std::all_of(characters.begin(), characters.end(), shows_nothing);
}

std::optional<std::string> name_in(const engine::Json& value, size_t least, size_t most) {
    const std::string name = engine::trimmed(engine::json::text(value));
    const size_t count = engine::character_count(name);
    if (count < least || count > most || !readable(name)) return {};
    return name;
}

// Blanks inside go too, not just those around: "Kim Lee" and "kimlee" both give "kimlee".
std::string name_key(std::string_view name) {
    std::u32string characters = engine::to_utf32(name);
    std::erase_if(characters, shows_nothing);
    return engine::lower_ascii(engine::to_utf8(characters));
}

// The whole text must be a positive number: "12a", "-3", "" and what overflows 64 bits give 0.
int64_t id_in(const engine::Json& value) {
    const std::string text = engine::json::text(value);
    int64_t id = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id);
    return error == std::errc() && end == text.data() + text.size() && id > 0 ? id : 0;
}

bool is_position(std::string_view text) {
    static constexpr std::array<std::string_view, 9> POSITIONS = {"P", "C", "1B", "2B", "3B", "SS", "LF", "CF", "RF"};
    return std::find(POSITIONS.begin(), POSITIONS.end(), text) != POSITIONS.end();
}

}  // namespace server
