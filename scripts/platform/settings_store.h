// The device's settings: one file of sections, each written by one owner alone. Nothing is kept between calls: every
// reader sees the latest save, and no owner's save can lose another's.
#pragma once

#include <filesystem>
#include <functional>

#include "engine/io/settings_file.h"

namespace settings_store {

std::filesystem::path path();
// Empty where there is no file or no readable one: every key then has its reader's fallback.
engine::SettingsFile read();
// Reads the file, lets the owner set his keys, writes all of it. A damaged file is set aside, and a new one begun. For
// other files of the kind, too.
engine::Error update(const std::function<void(engine::SettingsFile&)>& change,
                     const std::filesystem::path& where = path());

}  // namespace settings_store
