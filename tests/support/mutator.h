// Damages messages as faults, bad lines and foes do, so that a test can see what the receiver makes of them. The same
// seed gives the same damage.
#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "engine/core/random.h"

namespace test_support {

// Damages a text one to three times, either by putting another JSON value after a colon or by
// changing raw bytes. A text without a colon after the drawn place gets changed bytes instead. The
// generator lives on between calls, so the same damage needs the same seed and the same calls in
// the same order.
class Mutator {
public:
    explicit Mutator(int64_t seed) : _random(seed) {}

    std::string operator()(std::string text) {
        for (int64_t times = _random.integer(1, 3); times > 0; --times) {
            if (_random.uniform() < 0.6) change_a_value(text);
            else change_bytes(text);
        }
        return text;
    }

private:
    // JSON stays JSON, mostly: a value becomes another one.
    void change_a_value(std::string& text) {
        static constexpr std::array<std::string_view, 20> VALUES = {
            "null", "true", "0", "-1", "1", "1.5", "1e999", "9223372036854775807", "-9223372036854775808",
            "18446744073709551616", "\"\"", "\"\\u0000\"", "\"\xed\x95\"", "\"\\ud800\"", "\"\xe2\x80\x8d\"",
            "[]", "{}", "[[[[[[{\"a\":[]}]]]]]]", "\"me\"", "\"P\""};
        const size_t colon = text.find(':', at(text));
        if (colon == text.npos) return change_bytes(text);
        // A value ends at the first comma or brace, or else with the text. In {"a":{"b":1}} the
        // cut from the first colon leaves one brace too many, which is no longer JSON.
        const size_t end = std::min(text.find_first_of(",}", colon), text.size());
        std::string value(VALUES[size_t(_random.integer(0, int64_t(VALUES.size()) - 1))]);
        if (_random.uniform() < 0.05) value = "\"" + std::string(size_t(_random.integer(100, 20'000)), 'a') + "\"";
        text.replace(colon + 1, end - colon - 1, value);
    }
    void change_bytes(std::string& text) {
        const size_t from = at(text), length = std::min(size_t(_random.integer(1, 12)), text.size() - from);
        switch (_random.integer(0, 3)) {
            case 0: text.erase(from, length); break;
            case 1: text.insert(at(text), text.substr(from, length)); break;
            case 2: text.insert(from, 1, char(_random.integer(0, 255))); break;
            // Flips a single bit. The place may be one past the end, so it is drawn back to the
            // last byte.
            default: if (!text.empty()) text[std::min(from, text.size() - 1)] ^= char(1 << _random.integer(0, 7));
        }
    }
    size_t at(const std::string& text) { return size_t(_random.integer(0, int64_t(text.size()))); }

    engine::Random _random;
};

}  // namespace test_support
