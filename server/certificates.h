// Certificates for a server that was given none: an authority of its own, which players are handed as a file to trust,
// and under it one for all names and addresses by which this machine is reached.
#pragma once

#include <string>
#include <vector>

#include "server/network.h"
#include "server/wall_clock.h"

namespace server {

// authority.key stays in the folder, authority.pem until it expires, after ten years; the certificate is made anew with
// each call, for all that this machine knows itself by and for `others`. Throws std::runtime_error where nothing can be
// written.
TlsFiles make_certificate(const std::filesystem::path& folder, const std::vector<std::string>& others = {},
                          const WallClock& clock = unix_time);

// The name for which a certificate was made, or else the address. Throws std::runtime_error where it has none.
std::string certified_name(const std::filesystem::path& certificate);
bool certifies(const std::filesystem::path& certificate, const std::string& name_or_address);

}  // namespace server
