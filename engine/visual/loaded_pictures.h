// The textures from files that have been loaded and may be seen any time: who draws has something of each ready by then.
#pragma once

#include <memory>
#include <vector>

#include "engine/visual/texture.h"

namespace engine::loaded_pictures {

void add(const std::shared_ptr<const Texture>& texture);  // once it is as it stays; from any thread
std::vector<std::weak_ptr<const Texture>> take();         // those since the last call

}  // namespace engine::loaded_pictures
