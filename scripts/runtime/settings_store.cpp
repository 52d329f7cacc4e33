/*
 * Keeps the settings in one file of the user's folder; a change loads it, alters it and saves it
 * whole.
 */
#include "scripts/runtime/settings_store.h"

namespace settings_store {

std::filesystem::path path() { return engine::files::user_path("mirenthal.cfg"); }

engine::SettingsFile read() {
    engine::SettingsFile file;
    file.load(path());
    return file;
}

engine::Error update(const std::function<void(engine::SettingsFile&)>& change) {
    engine::SettingsFile file;
    const engine::Error error = file.load(path());
    // A missing file is a fresh start. Any other failure stops here, or saving would overwrite
    // settings that could not be read.
    if (error != engine::Error::ok && error != engine::Error::not_found) return error;
    change(file);
    return file.save(path());
}

}  // namespace settings_store
