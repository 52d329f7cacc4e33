// What only some builds of the game carry, found by its name: the bridge to a phone's own services. The platform
// provides them before the game starts; so does a test.
#pragma once

#include <string>
#include <string_view>

namespace engine {

class Plugin {
public:
    virtual ~Plugin() = default;
};

namespace plugins {
void provide(std::string name, Plugin* plugin);  // stays the caller's; nullptr takes it away
Plugin* find(std::string_view name);             // nullptr where this build has none
}  // namespace plugins

}  // namespace engine
