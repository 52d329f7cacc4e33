// What players type and choose, checked before it is kept or shown to others; and how they are told no.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/io/json_fwd.h"

namespace server {

// The code that a player's game puts into words; "" when nothing was refused.
using Refusal = std::string_view;

// Has something to see and stays in its line: no line breaks, no signs that turn the direction of writing.
bool readable(std::string_view text);
// A readable name without the blanks around it, of so many characters.
std::optional<std::string> name_in(const engine::Json& value, size_t least, size_t most);
// The same for names that differ only in capitals and blanks.
std::string name_key(std::string_view name);

// Ids travel as text. 0, which is nobody's, for anything else.
int64_t id_in(const engine::Json& value);

bool is_position(std::string_view text);  // one of the nine, "SS"

}  // namespace server
