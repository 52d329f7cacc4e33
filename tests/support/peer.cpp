/*
 * Talks raw TCP to a port of this machine over one blocking socket, whose waits give up after 20
 * s. All reading goes through read(), which first hands out what read_line() took beyond its
 * newline, so lines and loose bytes can be read in turn and nothing is lost.
 */
#include "support/peer.h"

#include <stdexcept>
#include <utility>

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

namespace test_support {

Peer::Peer(int port) : _socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    const timeval patience{20, 0};
    ::setsockopt(_socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    ::setsockopt(_socket, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    const int at_once = 1;  // each piece is sent by itself
    ::setsockopt(_socket, IPPROTO_TCP, TCP_NODELAY, &at_once, sizeof at_once);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (::connect(_socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        throw std::runtime_error("the server does not listen");
}

Peer::~Peer() { ::close(_socket); }

bool Peer::send(std::string_view data) {
    while (!data.empty()) {
        // Without MSG_NOSIGNAL, writing to a closed connection would end the test by SIGPIPE.
        const ssize_t sent = ::send(_socket, data.data(), data.size(), MSG_NOSIGNAL);
        if (sent <= 0) return false;
        // The kernel may take only a part; the next round sends the rest.
        data.remove_prefix(size_t(sent));
    }
    return true;
}

void Peer::end_sending() { ::shutdown(_socket, SHUT_WR); }

std::string Peer::read() {
    if (!_rest.empty()) return std::exchange(_rest, {});
    char piece[65536];
    const ssize_t got = ::recv(_socket, piece, sizeof piece, 0);
    // A close, an error and a time-out all give "".
    return got > 0 ? std::string(piece, size_t(got)) : std::string();
}

std::string Peer::read_all() {
    std::string all;
    for (std::string came; !(came = read()).empty();) all += came;
    return all;
}

std::string Peer::read_line() {
    std::string line;
    size_t end;
    while ((end = line.find('\n')) == line.npos) {
        const std::string came = read();
        if (came.empty()) return line;
        line += came;
    }
    // Nothing is overwritten: read() has emptied it. "a\nb" returns "a" and keeps "b".
    _rest = line.substr(end + 1);
    return line.substr(0, end);
}

}  // namespace test_support
