// What Random::seed_from_system() gives while a test or a picture needs the same numbers at every run.
#pragma once

#include <cstdint>
#include <optional>

namespace engine {

void set_system_seed(std::optional<int64_t> seed);  // none: the system's own again

}  // namespace engine
