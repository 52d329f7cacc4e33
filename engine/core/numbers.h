// Numbers as files write them: "-1.5e3", always with a point. (Not every standard library reads reals from a piece of
// text.)
#pragma once

#include <optional>
#include <string_view>

namespace engine {

// The number that the text begins with, and cuts it off. Nothing, and no cut, where none stands.
std::optional<float> take_number(std::string_view& text);

}  // namespace engine
