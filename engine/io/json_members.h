// The members of a JSON object as they are written, for what is only passed on: to build a long value and write it
// again costs many times as much as to look through it.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

namespace engine::json {

struct Member {
    std::string_view name, value;  // parts of the text: the name without quotes, its escapes as they are
};

// Nothing unless the text is an object that parse() takes, down to the last character.
std::optional<std::vector<Member>> members(std::string_view text, int depth);

size_t number_length(std::string_view text);  // of the number that it begins with; 0: none

}  // namespace engine::json
