// Sound messages with a fault in them: bytes changed, pieces cut out, doubled or taken from another, numbers and marks
// where none belong. The same seed makes the same ones.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "engine/core/random.h"

namespace test_support {

inline std::string mutant(engine::Random& random, const std::vector<std::string>& samples) {
    static const std::vector<std::string> ODD = {
        "null", "true", "-1", "0", "1e308", "-1e999", "9223372036854775807", "18446744073709551616", "0.1", "\"\"",
        "{}", "[]", "[[[[", "{\"\":", "\"", "\\", "\\u0000", "\\ud800", "\xff", "\xed\xa0\x80", "한", ",", ":", "}", "]",
        "\n", "\r\n", std::string(1, '\0'), std::string(20000, 'a'), std::string(40, '[')};
    const auto any = [&random](size_t count) { return size_t(random.integer(0, int64_t(count) - 1)); };
    std::string text = samples[any(samples.size())];
    for (int64_t faults = random.integer(1, 4); faults > 0; --faults) {
        const size_t at = any(text.size() + 1);
        const size_t length = std::min(any(24), text.size() - at);
        const std::string& other = samples[any(samples.size())];
        const size_t from = any(other.size() + 1);
        switch (random.integer(0, 5)) {
            case 0: if (at < text.size()) text[at] = char(random.integer(0, 255)); break;
            case 1: text.erase(at, length); break;
            case 2: text.insert(at, text.substr(at, length)); break;
            case 3: text.replace(at, length, other, from, length); break;
            case 4: text.insert(at, ODD[any(ODD.size())]); break;
            default: {  // in the place of a whole value
                const size_t colon = text.find(':', at), end = text.find_first_of(",}", colon);
                if (end != text.npos) text.replace(colon + 1, end - colon - 1, ODD[any(ODD.size())]);
            }
        }
    }
    return text;
}

}  // namespace test_support
