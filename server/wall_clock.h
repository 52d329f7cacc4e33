// The time as services know it: seconds since 1970. They are given it, so that a test can let a season pass.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

namespace server {

using WallClock = std::function<double()>;

inline double unix_time() {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

// Early in 2026. A clock that shows less belongs to a machine that was switched on and has not heard the time yet.
inline constexpr int64_t EARLIEST_TIME = 1'767'225'600;

}  // namespace server
