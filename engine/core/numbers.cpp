/*
 * Finds by hand how far the number at the front of the text reaches, then has strtof convert just
 * that stretch.
 */
#include "engine/core/numbers.h"

#include <cmath>
#include <cstdlib>
#include <string>

namespace engine {

std::optional<float> take_number(std::string_view& text) {
    size_t at = 0;
    const auto sign = [&] { at += at < text.size() && (text[at] == '-' || text[at] == '+'); };
    const auto digits = [&] {
        const size_t first = at;
        while (at < text.size() && text[at] >= '0' && text[at] <= '9') ++at;
        return at - first;
    };
    sign();
    size_t known = digits();
    if (text.substr(at).starts_with('.')) {
        ++at;
        known += digits();
    }
    // Digits on either side of the point will do: ".5" and "5." pass, "-." stops here.
    if (known == 0) return {};
    if (const size_t end = at; at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
        ++at;
        sign();
        if (digits() == 0) at = end;  // a unit, "1em"
    }
    // strtof needs a closing zero byte, which a view need not have, hence the copy.
    const float value = std::strtof(std::string(text.substr(0, at)).c_str(), nullptr);
    if (!std::isfinite(value)) return {};
    text.remove_prefix(at);
    return value;
}

}  // namespace engine
