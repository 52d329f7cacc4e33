/*
 * Decodes and encodes UTF-8, and cuts, joins and rewrites strings. Counting and cutting by
 * character go through UTF-32: to_utf32 takes one character after another off the front, and
 * to_utf8 turns the result back, so damage in the input comes out as U+FFFD. Trimming, splitting
 * and replacing compare bytes instead, which works because in sound UTF-8 no character turns up
 * inside another. No state is shared between calls.
 */
#include "engine/core/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace engine {

// The character that begins there, and how many bytes it takes; U+FFFD and one byte where none does.
static std::pair<char32_t, size_t> take_character(std::string_view text) {
    constexpr std::pair<char32_t, size_t> DAMAGED(U'\ufffd', 1);
    // text must hold at least one byte here; to_utf32 asks before each call.
    const uint8_t first = uint8_t(text.front());
    if (first < 0x80) return {first, 1};
    // Bytes 0x80 to 0xbf only continue a character and 0xf8 and above begin none, so both give 0.
    const size_t length = first < 0xc0 ? 0 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : first < 0xf8 ? 4 : 0;
    if (length == 0 || length > text.size()) return DAMAGED;
    // Keeps the bits of the first byte that belong to the code. For C3 A9 length is 2, the mask
    // 0x1f and code 3; the next byte adds 0x29, which makes 0xe9.
    char32_t code = first & (0x7f >> length);
    for (size_t i = 1; i < length; ++i) {
        const uint8_t next = uint8_t(text[i]);
        if ((next & 0xc0) != 0x80) return DAMAGED;
        code = code << 6 | (next & 0x3f);
    }
    constexpr char32_t LEAST[] = {0, 0, 0x80, 0x800, 0x10000};  // below it the text was longer than need be
    // C0 80 gives 0, which is below LEAST[2], and is refused. So are surrogates and what lies past
    // the last code point.
    const bool sound = code >= LEAST[length] && code <= 0x10ffff && !(code >= 0xd800 && code < 0xe000);
    return sound ? std::pair(code, length) : DAMAGED;
}

std::u32string to_utf32(std::string_view text) {
    std::u32string out;
    out.reserve(text.size());
    while (!text.empty()) {
        const auto [character, length] = take_character(text);
        out.push_back(character);
        text.remove_prefix(length);
    }
    return out;
}

std::string to_utf8(std::u32string_view text) {
    std::string out;
    out.reserve(text.size() * 3);
    for (char32_t c : text) {
        if (c > 0x10ffff || (c >= 0xd800 && c < 0xe000)) c = 0xfffd;
        if (c < 0x80) {
            out += char(c);
        } else if (c < 0x800) {
            out += char(0xc0 | c >> 6);
            out += char(0x80 | (c & 0x3f));
        } else {
            // Three bytes and four differ only in how they begin: 0x20ac gives e2 82 ac.
            if (c < 0x10000) {
                out += char(0xe0 | c >> 12);
            } else {
                out += char(0xf0 | c >> 18);
                out += char(0x80 | (c >> 12 & 0x3f));
            }
            out += char(0x80 | (c >> 6 & 0x3f));
            out += char(0x80 | (c & 0x3f));
        }
    }
    return out;
}

size_t character_count(std::string_view text) { return to_utf32(text).size(); }

std::string first_characters(std::string_view text, size_t count) {
    // The UTF-32 string lives until the whole expression is done, so the view stays valid. A count
    // past the end gives the whole text.
    return to_utf8(std::u32string_view(to_utf32(text)).substr(0, count));
}

std::string trimmed(std::string_view text) {
    // The last ones are as wide as a letter, a Chinese character, half of it, and nothing.
    static constexpr std::string_view BLANKS[] = {" ",      "\t",     "\r",     "\n",     "\v",    "\f",
                                                  "\u00a0", "\u3000", "\u2002", "\u2003", "\u200b", "\ufeff"};
    // Blanks may be mixed, so passes go on until one removes nothing: of space, tab, space, x the
    // first leaves space, x.
    for (bool found = true; found;) {
        found = false;
        for (const std::string_view blank : BLANKS) {
            for (; text.starts_with(blank); found = true) text.remove_prefix(blank.size());
            for (; text.ends_with(blank); found = true) text.remove_suffix(blank.size());
        }
    }
    return std::string(text);
}

// Marks side by side or at an end give empty parts: "a//b" cut at "/" gives "a", "" and "b". An
// empty text gives one empty part.
std::vector<std::string> split(std::string_view text, std::string_view mark) {
    std::vector<std::string> parts;
    size_t from = 0;
    for (size_t at; (at = text.find(mark, from)) != std::string_view::npos; from = at + mark.size()) {
        parts.emplace_back(text.substr(from, at - from));
    }
    parts.emplace_back(text.substr(from));
    return parts;
}

std::string join(const std::vector<std::string>& parts, std::string_view mark) {
    std::string out;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i) out += mark;
        out += parts[i];
    }
    return out;
}

std::string replaced(std::string text, std::string_view what, std::string_view by) {
    // Nothing is found everywhere, and the loop would never end.
    if (what.empty()) return text;
    // Steps over what was put in, so that replacing "a" by "aa" does not find its own work again.
    for (size_t at = 0; (at = text.find(what, at)) != std::string::npos; at += by.size())
        text.replace(at, what.size(), by);
    return text;
}

std::string repeated(std::string_view text, int times) {
    std::string out;
    for (int i = 0; i < times; ++i) out += text;
    return out;
}

std::string upper_ascii(std::string text) {
    // Bytes of longer characters lie outside a to z and stay as they are.
    for (char& c : text) c = c >= 'a' && c <= 'z' ? char(c - 32) : c;
    return text;
}
std::string lower_ascii(std::string text) {
    for (char& c : text) c = c >= 'A' && c <= 'Z' ? char(c + 32) : c;
    return text;
}

std::string format(const char* pattern, ...) {
    va_list list, again;
    va_start(list, pattern);
    // Measuring uses list up, so the call that writes needs a copy.
    va_copy(again, list);
    const int length = std::vsnprintf(nullptr, 0, pattern, list);
    va_end(list);
    // A negative length means failure and gives an empty text.
    std::string out(size_t(std::max(length, 0)), '\0');
    std::vsnprintf(out.data(), out.size() + 1, pattern, again);
    va_end(again);
    return out;
}

}  // namespace engine
