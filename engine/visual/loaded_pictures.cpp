/*
 * Gathers weak references under one mutex until take empties the list, so waiting here keeps no
 * texture alive and the taker must lock each one.
 */
#include "engine/visual/loaded_pictures.h"

#include <mutex>
#include <utility>

namespace engine::loaded_pictures {

static std::vector<std::weak_ptr<const Texture>> loaded;
static std::mutex mutex;

void add(const std::shared_ptr<const Texture>& texture) {
    const std::lock_guard lock(mutex);
    if (texture->file()) loaded.push_back(texture);
}

std::vector<std::weak_ptr<const Texture>> take() {
    const std::lock_guard lock(mutex);
    return std::exchange(loaded, {});
}

}  // namespace engine::loaded_pictures
