// A page has one thread: it reads between frames, and for as long as a frame takes where they are slow.
#include <algorithm>
#include <chrono>

#include "engine/app/preload.h"

namespace engine {

using Clock = std::chrono::steady_clock;
static constexpr std::chrono::milliseconds SLICE(12), LONGEST(200);

Preload::Preload(std::vector<std::string> resource_names) : _names(std::move(resource_names)) {}
Preload::~Preload() = default;
void Preload::give_back_memory() {}  // a page keeps what it once had

void Preload::work() {
    static Clock::time_point last;
    const auto begin = Clock::now();
    const auto until = begin + std::clamp<Clock::duration>(begin - last, SLICE, LONGEST);
    while (_done < _names.size() && Clock::now() < until) read(_names[_done++]);
    last = Clock::now();
}

bool Preload::go_on() {
    work();
    return _done == _names.size();
}

}  // namespace engine
