/*
 * Reads the sign-in settings from the game's resources and decides whether they can be used;
 * valid() judges the address in the same form that requests are built on.
 */
#include "scripts/auth/google_login_config.h"

#include "engine/core/text.h"
#include "engine/io/settings_file.h"

using namespace engine;

GoogleLoginConfig GoogleLoginConfig::shipped() {
    SettingsFile file;
    // A missing file reads as an empty one, which leaves enabled false.
    file.parse(files::read_resource_text("assets/config/google_login.cfg").value_or(""));
    constexpr std::string_view section = "google_login";
    return {.enabled = file.boolean(section, "enabled", false),
            .server_client_id = file.text(section, "server_client_id"),
            .api_base_url = file.text(section, "api_base_url")};
}

std::string GoogleLoginConfig::base() const {
    std::string address = trimmed(api_base_url);
    if (address.ends_with('/')) address.pop_back();
    return address;
}

bool GoogleLoginConfig::valid() const {
    // A ? or # in the base would swallow the operation's name appended to it.
    const std::string address = base();
    return enabled && server_client_id.size() > 32 && server_client_id.ends_with(".apps.googleusercontent.com") &&
           address.starts_with("https://") && address.size() > 12 && address.find_first_of("?#@*") == address.npos;
}
