// Whether the player's folder can be kept just now, where a host brings it to another place.
#pragma once

#include <atomic>

#include "engine/core/result.h"

namespace engine::files {

inline std::atomic<Error> host_keeps = Error::ok;  // set by the host. too_large: there is no room

}  // namespace engine::files
