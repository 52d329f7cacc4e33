/*
 * Maps names to plugins it does not own; providing a name again replaces the pointer, and unknown
 * names give nullptr.
 */
#include "engine/os/plugins.h"

#include <functional>
#include <map>

namespace engine::plugins {

static std::map<std::string, Plugin*, std::less<>> known;

void provide(std::string name, Plugin* plugin) { known[std::move(name)] = plugin; }

Plugin* find(std::string_view name) {
    const auto found = known.find(name);
    return found == known.end() ? nullptr : found->second;
}

}  // namespace engine::plugins
