// Where the game server is: `game_server.cfg` in the player's data folder, section "server" with `host` and `port`.
// A server that vouches for itself hands out its authority, to be put beside it as `game_server.pem`.
#pragma once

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

}  // namespace game_server
