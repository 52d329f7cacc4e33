/*
 * Draws ids from one atomic counter; the first is 1.
 */
#include "engine/core/object.h"

#include <atomic>

namespace engine {

uint64_t Object::next_id() {
    static std::atomic<uint64_t> last{0};
    return ++last;
}

}  // namespace engine
