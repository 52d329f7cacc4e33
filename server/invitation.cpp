#include "server/invitation.h"

#include <stdexcept>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/io/codecs.h"
#include "engine/io/settings_file.h"
#include "server/certificates.h"
#include "server/secrets.h"

namespace server {

// The address that others on the network see: that of the way out. Nothing is sent.
static std::string own_address() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(9);
    inet_pton(AF_INET, "192.0.2.1", &address.sin_addr);  // kept free for examples, so surely outside
    socklen_t size = sizeof address;
    const int probe = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool found = ::connect(probe, reinterpret_cast<const sockaddr*>(&address), size) == 0 &&
                       ::getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size) == 0;
    ::close(probe);
    char text[INET_ADDRSTRLEN] = "127.0.0.1";
    if (found) inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
    return text;
}

std::string host_name(const Options& options) {
    if (options.plain) return "127.0.0.1";
    return options.certificate.empty() ? own_address() : certified_name(options.certificate);
}

// By which players know this server again when its address has changed. It stays as long as what is kept of them.
static std::string lasting_id(const std::filesystem::path& data) {
    std::string id;
    if (engine::files::read_text(data / "id", id) == engine::Error::ok && !id.empty()) return id;
    id = random_token(32);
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
    check(engine::files::remove(authority));
    if (own_authority) {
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
