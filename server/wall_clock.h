// The time as services know it: seconds since 1970. They are given it, so that a test can let a season pass.
#pragma once

#include <chrono>
#include <functional>

namespace server {

using WallClock = std::function<double()>;

inline double unix_time() {
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

}  // namespace server
