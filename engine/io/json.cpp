#include "engine/io/json.h"

#include <algorithm>
#include <cmath>

#include "engine/core/math.h"

namespace engine::json {

static constexpr int DEPTH_LIMIT = 128;

// The library writes and copies values by recursion, so depth is refused before it grows.
static bool is_too_deep(std::string_view text) {
    int depth = 0;
    bool in_text = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (in_text) {
            if (c == '\\') ++i;
            in_text = c != '"';
        } else if (c == '"') {
            in_text = true;
        } else if (c == '[' || c == '{') {
            if (++depth > DEPTH_LIMIT) return true;
        } else if (c == ']' || c == '}') {
            --depth;
        }
    }
    return false;
}

std::optional<Json> parse(std::string_view text) {
    if (is_too_deep(text)) return {};
    Json value = Json::parse(text.begin(), text.end(), nullptr, false);
    if (value.is_discarded()) return {};
    return value;
}

std::string write(const Json& value) { return value.dump(-1, ' ', false, Json::error_handler_t::replace); }

const Json& at(const Json& value, std::string_view key) {
    static const Json none;
    if (!value.is_object()) return none;
    const auto found = value.find(key);
    return found == value.end() ? none : *found;
}

bool is_true(const Json& value) { return value.is_boolean() && value.get<bool>(); }
bool is_number(const Json& value) { return value.is_number() && std::isfinite(value.get<double>()); }

bool is_whole(const Json& value) {
    if (value.is_number_unsigned()) return value.get<uint64_t>() <= uint64_t(INT64_MAX);
    if (value.is_number_integer()) return true;
    if (!value.is_number_float()) return false;
    const double number = value.get<double>();
    return number >= -0x1.0p63 && number < 0x1.0p63 && number == std::trunc(number);
}

double real(const Json& value, double fallback) { return is_number(value) ? value.get<double>() : fallback; }

int64_t whole(const Json& value, int64_t fallback) {
    if (value.is_number_unsigned()) return int64_t(std::min(value.get<uint64_t>(), uint64_t(INT64_MAX)));
    if (value.is_number_integer()) return value.get<int64_t>();
    return is_number(value) ? to_int(value.get<double>()) : fallback;
}

bool boolean(const Json& value, bool fallback) { return value.is_boolean() ? value.get<bool>() : fallback; }

std::string text(const Json& value, std::string_view fallback) {
    return value.is_string() ? value.get<std::string>() : std::string(fallback);
}

}  // namespace engine::json
