#include "scripts/platform/i18n_translation.h"

#include <algorithm>
#include <functional>

#include "engine/core/text.h"
#include "engine/io/json.h"

namespace {

constexpr std::string_view MARK = "{}";

// Bytes of the separator that begins here: a blank or the middle dot.
size_t separator_at(std::string_view text, size_t at) {
    if (std::string_view(" \t\r\n\v\f").find(text[at]) != std::string_view::npos) return 1;
    return text.substr(at).starts_with("·") ? 2 : 0;
}

size_t first_character(std::string_view text, size_t at) {
    size_t end = at + 1;
    while (end < text.size() && (uint8_t(text[end]) & 0xc0) == 0x80) ++end;
    return end - at;
}

// The variable parts of a text that is made like the pattern: each as short as possible, none empty, none over a line's
// end. Taking the first place of every fixed piece does that; only the last piece has to stand at the end.
bool match(const std::vector<std::string>& pattern, std::string_view text, std::vector<std::string_view>& parts) {
    parts.clear();
    if (!text.starts_with(pattern.front()) || !text.ends_with(pattern.back())) return false;
    size_t at = pattern.front().size();
    for (size_t i = 1; i < pattern.size(); ++i) {
        if (at >= text.size()) return false;
        const size_t least = at + first_character(text, at);
        const bool last = i + 1 == pattern.size();
        const size_t end = last ? text.size() - pattern[i].size() : text.find(pattern[i], least);
        if (end == std::string_view::npos || end < least) return false;
        parts.push_back(text.substr(at, end - at));
        if (parts.back().find_first_of("\r\n") != std::string_view::npos) return false;
        at = end + pattern[i].size();
    }
    return true;
}

}  // namespace

void I18nTranslation::setup(std::string_view code, const engine::Json& table) {
    _locale = code;
    for (const auto& [key, languages] : table.items()) {
        const std::string text = engine::json::text(engine::json::at(languages, code), key);
        if (key.find(MARK) == std::string::npos) {
            _table[key] = text;
        } else {
            const size_t said = engine::replaced(key, MARK, "").size();
            _templates.push_back({engine::split(key, MARK), engine::split(text, MARK), said});
        }
    }
    // A pattern that says little ("{} 해제") would take the texts of those that say more.
    std::ranges::stable_sort(_templates, std::greater(), &Template::said);
}

std::string I18nTranslation::message(std::string_view source) const {
    if (source.empty()) return {};
    if (const std::string* text = exact(source)) return *text;
    std::string key(source);
    if (const auto known = _cache.find(key); known != _cache.end()) return known->second;
    std::string result = from_template(source);
    if (result == source) result = word_by_word(source);
    if (_cache.size() > MOST_CACHED) _cache.clear();
    return _cache[std::move(key)] = result;
}

const std::string* I18nTranslation::exact(std::string_view text) const {
    const auto found = _table.find(std::string(text));
    return found == _table.end() ? nullptr : &found->second;
}

std::string I18nTranslation::from_template(std::string_view source) const {
    std::vector<std::string_view> parts;
    for (const Template& known : _templates) {
        if (!match(known.pattern, source, parts)) continue;
        std::string result = known.shown.front();
        for (size_t i = 1; i < known.shown.size(); ++i) {
            const std::string_view part = i <= parts.size() ? parts[i - 1] : MARK;
            const std::string* translated = exact(part);
            result += translated ? *translated : part;
            result += known.shown[i];
        }
        return result;
    }
    return std::string(source);
}

// Of words that mean more together ("도루 저지 +5%") the longest known phrase is taken.
std::string I18nTranslation::word_by_word(std::string_view source) const {
    constexpr int MOST_WORDS = 4;
    std::string result;
    for (size_t at = 0; at < source.size();) {
        if (const size_t separator = separator_at(source, at)) {
            result += source.substr(at, separator);
            at += separator;
            continue;
        }
        std::string_view shown;
        size_t next = 0;
        int words = 0;
        for (size_t end = at + 1; end <= source.size() && words < MOST_WORDS; ++end) {
            if (end < source.size() && !separator_at(source, end)) continue;
            const std::string_view run = source.substr(at, end - at);
            const std::string* translated = exact(run);
            if (++words == 1 || translated) {
                shown = translated ? *translated : run;
                next = end;
            }
        }
        result += shown;
        at = next;
    }
    return result;
}
