// Where the game server is: `game_server.cfg` in the player's data folder, section "server" with `host` and `port`, and
// `path` where it stands below one.
// A server that vouches for itself hands out its authority, to be put beside it as `game_server.pem`.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace game_server {

// "https://host:port/path"; of a host that does not exist where no file names one. `tls` false is for a server on
// this machine: "http://127.0.0.1:port/path".
std::string endpoint(std::string_view path);

bool configured();  // a file names one

// From now on, the authority beside the file is trusted too. endpoint() has done so.
void trust_authority();

// Whether players' secrets may be sent there: over TLS, or not beyond this machine.
bool is_secure(const std::string& url);

struct Place {
    std::string host;
    int port = 0;
    bool tls = true;
    std::string path;  // before that of each service; "" or "/of/a/proxy"
    bool operator==(const Place&) const = default;
};
// By what a player's secrets are kept for a server, so that they go to no other.
struct Identity {
    std::string lasting;              // wherever it stands, by the `id` in the file that names it; "": it has none
    std::string place;                // as long as it stands there
    std::filesystem::path authority;  // which alone must vouch for it; none: any that the device trusts
    const std::string& name() const { return lasting.empty() ? place : lasting; }
};
Identity identity();  // of the game server
// Of a club lobby, which `club_endpoint.cfg` may name; `vouched`: authority() has vouched for it, wherever it stands.
Identity lobby_identity(const Place& place, bool vouched);
std::filesystem::path authority();  // the file beside

}  // namespace game_server
