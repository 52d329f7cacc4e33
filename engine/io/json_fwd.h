// The name of a JSON value, for headers that hand one on without looking inside: the library is large, and slow to
// compile.
#pragma once

#include <nlohmann/json_fwd.hpp>

namespace engine {

using Json = nlohmann::ordered_json;

}  // namespace engine
