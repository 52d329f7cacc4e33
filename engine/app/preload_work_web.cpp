// A page has one thread: it reads between frames.
#include <chrono>

#include "engine/app/preload.h"

namespace engine {

static constexpr std::chrono::milliseconds SLICE(12);

Preload::Preload(std::vector<std::string> resource_names) : _names(std::move(resource_names)) {}
Preload::~Preload() = default;
void Preload::give_back_memory() {}  // a page keeps what it once had

void Preload::work() {
    const auto until = std::chrono::steady_clock::now() + SLICE;
    while (_done < _names.size() && std::chrono::steady_clock::now() < until) read(_names[_done++]);
}

bool Preload::go_on() {
    work();
    return _done == _names.size();
}

}  // namespace engine
