#include "engine/os/arrival.h"

#include <utility>
#include <vector>

namespace engine::arrival {

static std::vector<std::pair<Handle<Object>, std::function<void()>>> waiting;
static bool awaited = false;

State now() { return ask ? ask() : State(); }

void then(Object& listener, std::function<void()> act) {
    if (whole()) return act();
    waiting.emplace_back(listener, std::move(act));
}

void wait(Object& listener, std::function<void()> act) {
    awaited = awaited || !whole();
    then(listener, std::move(act));
}

bool player_waits() { return awaited; }

void tell_whole() {
    awaited = false;
    for (const auto& [listener, act] : std::exchange(waiting, {})) {
        if (listener) act();
    }
}

}  // namespace engine::arrival
