// JSON as the game needs it: keys keep their order; 1, 1.0, "1" and true are four different things.
// Reading never throws; the readers below take any value and answer with the fallback where the kind is wrong.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <nlohmann/json.hpp>

#include "engine/io/json_fwd.h"

namespace engine {
namespace json {

// Nothing for damaged texts, for nesting over `depth` levels and for trailing rubbish. Numbers beyond all bounds become
// null.
std::optional<Json> parse(std::string_view text, int depth = 128);
// One line, UTF-8. Numbers that are not finite become null; damaged UTF-8 is replaced.
std::string write(const Json& value);

// Member of an object, or a shared null where there is none (or value is no object).
const Json& at(const Json& value, std::string_view key);
bool is_true(const Json& value);                      // exactly the boolean true
bool is_number(const Json& value);                    // finite, not a boolean
bool is_whole(const Json& value);                     // 3 and 3.0, within 64 bits
double real(const Json& value, double fallback = 0.0);
int64_t whole(const Json& value, int64_t fallback = 0);  // cut towards zero, clamped
bool boolean(const Json& value, bool fallback = false);
std::string text(const Json& value, std::string_view fallback = "");

}  // namespace json
}  // namespace engine
