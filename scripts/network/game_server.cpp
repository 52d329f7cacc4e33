/*
 * Works out where the game server stands, which authority vouches for it and under which name a
 * player's secrets are kept. The files are read afresh at each call, so a change in them holds
 * from the next one.
 */
#include "scripts/network/game_server.h"

#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "engine/io/settings_file.h"
#include "engine/net/http.h"

using namespace engine;

namespace game_server {

// Missing or no use: the defaults hold.
static SettingsFile server_file(const char* name = "game_server.cfg") {
    SettingsFile file;
    file.load(files::user_path(name));
    return file;
}

static Place place_in(const SettingsFile& file) {
    // Names under .invalid are reserved and never resolve, so without a file no server is reached.
    return {trimmed(file.text("server", "host", "game.invalid")), int(file.whole("server", "port", 443)),
            file.boolean("server", "tls", true), file.text("server", "path")};
}

std::filesystem::path authority() { return files::user_path("game_server.pem"); }

// Asks the file itself: place_in() puts in a default host, with which this would hold even without
// a file.
bool configured() { return !server_file().text("server", "host").empty(); }

std::string endpoint(std::string_view path) {
    trust_authority();
    const Place place = place_in(server_file());
    // "::1" becomes "[::1]", so its colons stay apart from the port's.
    const std::string host = place.host.find(':') == place.host.npos ? place.host : "[" + place.host + "]";
    return (place.tls ? "https://" : "http://") + host + ":" + std::to_string(place.port) + place.path +
           std::string(path);
}

void trust_authority() { set_trust_store(files::exists(authority()) ? authority() : ""); }

// Anybody can copy an id: it holds together with what its server must prove, its authority or else its name.
static Identity identity_in(const SettingsFile& file, const Place& place, bool vouched) {
    Identity known;
    // Each part counts: another host, port, TLS setting or path gives another name, under which
    // nothing has been kept yet.
    known.place = sha256_hex(place.host + ":" + std::to_string(place.port) + ":" + (place.tls ? "true" : "false") +
                             place.path);
    const std::string id = file.text("server", "id");
    std::string text;
    files::read_text(authority(), text);
    // Without the carriage returns, a copy with Windows line ends still hashes to the same id.
    if (vouched && sha256_hex(replaced(text, "\r", "")) == id) {
        known.lasting = id;
        known.authority = authority();
    } else if (!id.empty() && place == place_in(file)) {
        // The port is left out: after a move from 443 to 8443, written in the file too, the name
        // stays the same.
        known.lasting = sha256_hex(id + (place.tls ? "@" + place.host + place.path : ""));
    }
    return known;
}

Identity identity() {
    const SettingsFile file = server_file();
    const Place place = place_in(file);
    return identity_in(file, place, place.tls);  // for whoever asks lets that authority alone vouch
}

Identity lobby_identity(const Place& place, bool vouched) {
    return identity_in(server_file("club_endpoint.cfg"), place, vouched);
}

bool is_secure(const std::string& url) {
    if (url.find("://") == url.npos) return false;
    const size_t host = url.find("://") + 3, end = std::min(url.find('/', host), url.size());
    if (url.substr(host, end - host).find('@') != url.npos) return false;  // what follows it would be the host
    return url.starts_with("https://") || url.starts_with("http://127.0.0.1:");
}

}  // namespace game_server
