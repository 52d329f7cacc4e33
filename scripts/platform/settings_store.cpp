#include "scripts/platform/settings_store.h"

#include "engine/core/log.h"

namespace settings_store {

std::filesystem::path path() { return engine::files::user_path("mirenthal.cfg"); }

engine::SettingsFile read() {
    engine::SettingsFile file;
    file.load(path());
    return file;
}

engine::Error update(const std::function<void(engine::SettingsFile&)>& change) {
    engine::SettingsFile file;
    const engine::Error found = file.load(path());
    if (found != engine::Error::ok && found != engine::Error::not_found) {
        if (const engine::Error error = engine::files::set_aside(path()); error != engine::Error::ok) return error;
        engine::log_warning("The settings could not be read (" + std::string(engine::error_name(found)) +
                            "); the old file lies beside the new one");
    }
    change(file);
    return file.save(path());
}

}  // namespace settings_store
