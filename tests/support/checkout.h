// Where this checkout lies and the server that it built. One small source is told so; all others have the same command
// line in every checkout, and a second one takes them from the compiler's cache.
#pragma once

#include <string>

namespace checkout {

std::string folder();
std::string server_program();

}  // namespace checkout
