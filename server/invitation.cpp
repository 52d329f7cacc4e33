/*
 * Writes the folder "join", with what a player needs to reach this server and to know it again.
 * Both settings files get the same host, id and TLS setting and differ in the port. A server that
 * is its own authority adds that certificate and takes its id from it; another keeps a random id
 * in its data folder. Files that cannot be written end in an exception.
 */
#include "server/invitation.h"

#include <stdexcept>

#include "engine/io/codecs.h"
#include "engine/io/settings_file.h"
#include "server/addresses.h"
#include "server/certificates.h"
#include "server/secrets.h"

namespace server {

std::string host_name(const Options& options) {
    if (options.plain) return "127.0.0.1";
    if (!options.addresses.empty()) return options.addresses.front();
    return options.certificate.empty() ? address_for_others() : certified_name(options.certificate);
}

// By which players know this server again when its address has changed. It stays as long as what is kept of them.
static std::string lasting_id(const std::filesystem::path& data) {
    std::string id;
    // An empty file counts as none and gets a new id.
    if (engine::files::read_text(data / "id", id) == engine::Error::ok && !id.empty()) return id;
    id = random_token(32);
    // An id that was not kept would be another one at the next start, so this must not go on.
    if (engine::files::write_whole(data / "id", id) != engine::Error::ok)
        throw std::runtime_error("cannot write " + (data / "id").string());
    return id;
}

std::filesystem::path write_invitation(const Options& options, int port, int lobby_port) {
    const auto folder = options.data / "join";
    const bool own_authority = !options.plain && options.certificate.empty();
    const std::string host = host_name(options);
    const auto check = [&](engine::Error error) {
        if (error != engine::Error::ok) throw std::runtime_error("cannot write " + folder.string());
    };
    const auto authority = folder / "game_server.pem";
    std::string vouching;
    // A copy from an earlier start must not stay behind when the server now runs plain or with a
    // given certificate.
    check(engine::files::remove(authority));
    if (own_authority) {
        // The authority must have been made before this is called; if it cannot be read, nothing
        // is written.
        check(engine::files::read_text(options.data / "authority.pem", vouching));
        check(engine::files::write_whole(authority, vouching));
    }
    // Who vouches for himself is known by that: nobody else can claim to be him.
    const std::string id = own_authority ? engine::sha256_hex(vouching) : lasting_id(options.data);
    for (const auto& [name, number] : {std::pair{"game_server.cfg", port}, {"club_endpoint.cfg", lobby_port}}) {
        engine::SettingsFile file;
        file.set("server", "host", host);
        file.set("server", "port", number);
        file.set("server", "tls", !options.plain);
        file.set("server", "id", id);
        check(file.save(folder / name));
    }
    return folder;
}

}  // namespace server
