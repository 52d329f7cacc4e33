// What the licence page shows: who made the engine, its components and the game's fonts, and on what terms. Texts only.
#pragma once

#include <string>

namespace license_notices {

// 0 the engine, 1 its components, 2 and everything else the game's own resources.
std::string text_for(int section);

}  // namespace license_notices
