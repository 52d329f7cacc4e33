// In a browser no shader writes into memory.
#include "engine/render/undefined_use.h"

namespace engine {

std::unique_ptr<UndefinedUse> UndefinedUse::create(bool) { return nullptr; }
UndefinedUse::~UndefinedUse() = default;
UndefinedUse::Guard UndefinedUse::guard(const std::string&, const std::string&) { return {}; }
void UndefinedUse::tell() {}

}  // namespace engine
