/*
 * Goes to the disk at each call: a read loads the file, and an update loads it, hands it to the
 * callback and writes the result back.
 */
#include "scripts/platform/settings_store.h"

#include "engine/core/log.h"

namespace settings_store {

std::filesystem::path path() { return engine::files::user_path("mirenthal.cfg"); }

engine::SettingsFile read() {
    engine::SettingsFile file;
    file.load(path());
    return file;
}

engine::Error update(const std::function<void(engine::SettingsFile&)>& change, const std::filesystem::path& where) {
    engine::SettingsFile file;
    const engine::Error found = file.load(where);
    // A missing file just means beginning with an empty one. After any other failure nothing is
    // written until the old file has been moved away.
    if (found != engine::Error::ok && found != engine::Error::not_found) {
        if (const engine::Error error = engine::files::set_aside(where); error != engine::Error::ok) return error;
        engine::log_warning(where.string() + " could not be read (" + engine::error_name(found) +
                            "); it is kept, and a new one begun");
    }
    change(file);
    return file.save(where);
}

}  // namespace settings_store
