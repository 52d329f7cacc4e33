// What Random::seed_from_system() gives while a test or a picture needs the same numbers at every run: this seed to the
// first who asks, the following ones to the next.
#pragma once

#include <cstdint>
#include <optional>

namespace engine {

void set_system_seed(std::optional<int64_t> seed);  // none: the system's own again

}  // namespace engine
