#include "scripts/network/game_server.h"

#include "engine/core/text.h"
#include "engine/io/settings_file.h"
#include "engine/net/http.h"

using namespace engine;

namespace game_server {

// Missing or no use: the defaults hold.
static SettingsFile server_file() {
    SettingsFile file;
    file.load(files::user_path("game_server.cfg"));
    return file;
}

bool configured() { return !server_file().text("server", "host").empty(); }

std::string endpoint(std::string_view path) {
    trust_authority();
    const SettingsFile file = server_file();
    const std::string host = trimmed(file.text("server", "host", "game.invalid"));
    const int64_t port = file.whole("server", "port", 443);
    const bool tls = file.boolean("server", "tls", true);
    return (tls ? "https://" : "http://") + host + ":" + std::to_string(port) + std::string(path);
}

void trust_authority() {
    const auto authority = files::user_path("game_server.pem");
    set_trust_store(files::exists(authority) ? authority : "");
}

bool is_secure(const std::string& url) {
    if (url.find("://") == url.npos) return false;
    const size_t host = url.find("://") + 3, end = std::min(url.find('/', host), url.size());
    if (url.substr(host, end - host).find('@') != url.npos) return false;  // what follows it would be the host
    return url.starts_with("https://") || url.starts_with("http://127.0.0.1:");
}

}  // namespace game_server
