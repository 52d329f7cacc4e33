// The texts of one language, looked up by the Korean ones: whole texts first, then patterns with "{}" for numbers and
// names, then word by word. Owned by i18n.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/io/json_fwd.h"

class I18nTranslation {
public:
    static constexpr size_t MOST_CACHED = 4000;

    // table: Korean text -> language code -> text. Where the language is missing the Korean text stands.
    void setup(std::string_view code, const engine::Json& table);
    std::string message(std::string_view source) const;
    const std::string& locale() const { return _locale; }
    size_t cached() const { return _cache.size(); }

private:
    struct Template {
        std::vector<std::string> pattern;  // what stands around the variable parts, one more than those
        std::vector<std::string> shown;
        size_t said = 0;                   // bytes of the pattern
    };
    const std::string* exact(std::string_view text) const;
    std::string from_template(std::string_view source) const;
    std::string word_by_word(std::string_view source) const;

    std::string _locale;
    std::unordered_map<std::string, std::string> _table;
    std::vector<Template> _templates;  // those with the most text around come first
    mutable std::unordered_map<std::string, std::string> _cache;
};
