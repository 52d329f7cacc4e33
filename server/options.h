// What the game server was told on its command line.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace server {

extern const char* const USAGE;

struct Options {
    bool help = false;                     // only asks how the server is used
    int port = 42443, lobby_port = 42600;  // 0: a free one
    std::filesystem::path data;            // where everything that lasts is kept; one process a folder
    std::filesystem::path page;            // folder with the game for browsers; none: not handed out
    std::vector<std::string> addresses;    // or names by which others reach it, the best first; none: its own
    std::filesystem::path certificate, key;  // none: made here
    std::string letter;                    // begins the codes of this process's rooms, where several share the players
    std::string proxy;                     // address of the one that brings the players, when it is another machine's
    bool plain = false;                    // without TLS, for this machine alone
    std::filesystem::path google_keys;     // public keys of the ID tokens; none: nobody can sign in
    std::string google_client_id;
};

// Throws std::runtime_error with what is wrong.
Options read_options(int count, const char* const* arguments);

}  // namespace server
