/*
 * Turns addresses between their binary and written forms and picks the one by which others can
 * reach this machine. address_for_others first asks the system which local address its routes
 * would use, then takes the first nearby one from the network interfaces, and at last falls back
 * on loopback.
 */
#include "server/addresses.h"

#include <algorithm>
#include <regex>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

namespace server {

// "" for what is no address of the internet.
static std::string text_of(const sockaddr* address) {
    // For a family other than these two it stays null, and the zeroed buffer comes back as "".
    const void* number = nullptr;
    if (address->sa_family == AF_INET) number = &reinterpret_cast<const sockaddr_in*>(address)->sin_addr;
    if (address->sa_family == AF_INET6) number = &reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr;
    char text[INET6_ADDRSTRLEN] = {};
    if (number) inet_ntop(address->sa_family, number, text, sizeof text);
    return text;
}

std::vector<OwnAddress> own_addresses() {
    std::vector<OwnAddress> found;
    ifaddrs* all = nullptr;
    if (::getifaddrs(&all) != 0) return found;
    for (const ifaddrs* one = all; one; one = one->ifa_next) {
        const std::string text = one->ifa_addr ? text_of(one->ifa_addr) : "";
        if (text.empty()) continue;
        // IPv6 addresses and loopback are listed too, but not as nearby.
        const bool connected = (one->ifa_flags & IFF_RUNNING) && !(one->ifa_flags & IFF_LOOPBACK);
        found.push_back({text, connected && one->ifa_addr->sa_family == AF_INET});
    }
    ::freeifaddrs(all);
    return found;
}

// From which this machine would speak to the world outside; "" where no way leads there. Nothing is sent.
static std::string address_outwards() {
    sockaddr_in address{};
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    address.sin_family = AF_INET;
    address.sin_port = htons(9);
    inet_pton(AF_INET, "192.0.2.1", &address.sin_addr);  // kept free for examples, so surely outside
    socklen_t size = sizeof address;
    const int probe = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    // Connecting a datagram socket only makes the system choose a route and a local address.
    // getsockname then overwrites the destination in the same struct with that local address.
    const bool found = ::connect(probe, any, size) == 0 && ::getsockname(probe, any, &size) == 0;
    ::close(probe);
    return found ? text_of(any) : "";
}

bool is_address(const std::string& text) {
    in_addr v4{};
    in6_addr v6{};
    if (inet_pton(AF_INET, text.c_str(), &v4) == 1)
        return v4.s_addr != INADDR_ANY && v4.s_addr != INADDR_BROADCAST && !IN_MULTICAST(ntohl(v4.s_addr));
    return inet_pton(AF_INET6, text.c_str(), &v6) == 1 && !IN6_IS_ADDR_UNSPECIFIED(&v6) && !IN6_IS_ADDR_MULTICAST(&v6);
}

std::string address_in(std::string_view bytes) {
    char text[INET6_ADDRSTRLEN] = {};
    if (bytes.size() == 4 || bytes.size() == 16)
        inet_ntop(bytes.size() == 4 ? AF_INET : AF_INET6, bytes.data(), text, sizeof text);
    return text;
}

bool is_host_name(const std::string& text) {
    static const std::regex NAME("([a-z0-9]([a-z0-9-]*[a-z0-9])?\\.)*[a-z]([a-z0-9-]*[a-z0-9])?", std::regex::icase);
    return text.size() <= 253 && std::regex_match(text, NAME);
}

// Only an IPv6 address has colons, which would run into the port: "::1" becomes "[::1]".
std::string in_link(const std::string& host) { return host.find(':') == host.npos ? host : "[" + host + "]"; }

std::string address_for_others() {
    if (std::string outwards = address_outwards(); !outwards.empty()) return outwards;
    const std::vector<OwnAddress> own = own_addresses();
    const auto nearby = std::ranges::find(own, true, &OwnAddress::nearby);
    return nearby == own.end() ? "127.0.0.1" : nearby->text;
}

}  // namespace server
