#include "server/invitation.h"

#include <stdexcept>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/io/codecs.h"
#include "engine/io/settings_file.h"
#include "server/certificates.h"
#include "server/secrets.h"

namespace server {

static std::string text_of(const sockaddr_in& address) {
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
    return text;
}

// From which this machine would speak to the world outside; "" where no way leads there. Nothing is sent.
static std::string address_outwards() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(9);
    inet_pton(AF_INET, "192.0.2.1", &address.sin_addr);  // kept free for examples, so surely outside
    socklen_t size = sizeof address;
    const int probe = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool found = ::connect(probe, reinterpret_cast<const sockaddr*>(&address), size) == 0 &&
                       ::getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size) == 0;
    ::close(probe);
    return found ? text_of(address) : "";
}

// On the first network that this machine is connected to, be it a cable between two; "" where there is none.
static std::string address_nearby() {
    std::string found;
    ifaddrs* all = nullptr;
    if (::getifaddrs(&all) != 0) return found;
    for (const ifaddrs* one = all; one && found.empty(); one = one->ifa_next) {
        const bool connected = (one->ifa_flags & IFF_RUNNING) && !(one->ifa_flags & IFF_LOOPBACK);
        if (connected && one->ifa_addr && one->ifa_addr->sa_family == AF_INET)
            found = text_of(*reinterpret_cast<const sockaddr_in*>(one->ifa_addr));
    }
    ::freeifaddrs(all);
    return found;
}

// The address that others on the network see.
static std::string own_address() {
    std::string address = address_outwards();
    if (address.empty()) address = address_nearby();
    return address.empty() ? "127.0.0.1" : address;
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
