// What a player needs to find this server and to trust it: files for the game's data folder.
#pragma once

#include <filesystem>

#include "server/options.h"

namespace server {

std::string host_name(const Options& options);  // by which others reach this server

// The files are in the folder that is returned, made anew with each start. Throws std::runtime_error.
std::filesystem::path write_invitation(const Options& options, int port, int lobby_port);

}  // namespace server
