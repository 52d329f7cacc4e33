/*
 * One to six threads draw names from a shared atomic counter, and another counts those read, which
 * go_on compares with the whole.
 */
#include <algorithm>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include "engine/app/preload.h"

namespace engine {

Preload::Preload(std::vector<std::string> resource_names) : _names(std::move(resource_names)) {
    const unsigned threads = std::clamp(std::thread::hardware_concurrency(), 1u, 6u);
    for (unsigned i = 0; i < threads; ++i) _threads.emplace_back([this] { work(); });
}

Preload::~Preload() {
    // A worker ends the name in hand, finds none left and can be joined.
    _next = _names.size();
    for (std::thread& thread : _threads) thread.join();
}

void Preload::work() {
    for (size_t i; (i = _next++) < _names.size(); ++_done) read(_names[i]);
}

void Preload::give_back_memory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

bool Preload::go_on() { return _done == _names.size(); }

}  // namespace engine
