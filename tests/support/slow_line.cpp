/*
 * Plays the server to games on a loopback port and hands the body of each request to a relay
 * function, at moments that the weather sets. It has no threads: work() accepts, reads and sends
 * without blocking, so nothing moves between two calls. A connection carries one exchange at a
 * time, whose `due` is first the moment the question reaches the relay and then the moment its
 * answer goes out. quiet() reads that same state to look ahead.
 */
#include "support/slow_line.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

namespace test_support {

SlowLine::SlowLine(Relay relay, int64_t seed) : _relay(std::move(relay)), _random(uint64_t(seed)) {
    // Does not block, so accept4() in _accept() returns at once when no game is waiting.
    _listener = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    // The zeroed address asks for port 0, for which the system picks a free one; getsockname()
    // writes the pick back into it.
    if (::bind(_listener, any, size) != 0 || ::listen(_listener, 16) != 0 || ::getsockname(_listener, any, &size) != 0)
        throw std::runtime_error("no port");
    _port = ntohs(address.sin_port);
}

SlowLine::~SlowLine() {
    for (const Connection& connection : _connections) ::close(connection.socket);
    ::close(_listener);
}

void SlowLine::_accept() {
    for (int socket; (socket = ::accept4(_listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;) {
        const int at_once = 1;
        ::setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &at_once, sizeof at_once);
        _connections.push_back({.socket = socket, .heard = {}, .answer = {}});
    }
}

bool SlowLine::_read(Connection& connection) {
    char bytes[16384];
    for (;;) {
        const ssize_t count = ::recv(connection.socket, bytes, sizeof bytes, 0);
        if (count == 0) return false;
        // EAGAIN: all that came is read and the line is still open. Any other error ends the
        // connection, as a count of 0 does.
        if (count < 0) return errno == EAGAIN;
        connection.heard.append(bytes, size_t(count));
    }
}

// Of the request that has come whole; "" while it has not.
std::string SlowLine::_take_body(Connection& connection) const {
    const size_t head = connection.heard.find("\r\n\r\n"), length = connection.heard.find("Content-Length: ");
    if (head == std::string::npos || length > head) return {};
    const size_t size = size_t(std::atoll(connection.heard.c_str() + length + 16));
    if (connection.heard.size() < head + 4 + size) return {};
    std::string body = connection.heard.substr(head + 4, size);
    connection.heard.erase(0, head + 4 + size);
    return body;
}

double SlowLine::_one_way() {
    return weather.delay / 2 + (weather.jitter > 0 ? _random.range(0, weather.jitter) : 0);
}

bool SlowLine::_work(Connection& connection, double now) {
    if (!_read(connection) || weather.down) return false;
    // Stays set after the weather thaws: the connection is kept open but silent, until the game
    // hangs up or the weather goes down.
    connection.dead = connection.dead || weather.frozen;
    if (connection.dead) return true;
    if (connection.due < 0) {
        connection.answer = _take_body(connection);  // until the relay has it, the question
        if (connection.answer.empty()) return true;
        const double luck = _random.uniform();
        using enum Connection::Fate;
        // With a loss of 0.2, luck below 0.1 is lost_there, from 0.1 to below 0.2 lost_back, and
        // from 0.2 on arrives.
        connection.fate = luck >= weather.loss ? arrives : luck < weather.loss / 2 ? lost_there : lost_back;
        connection.due = now + _one_way();
        connection.asked = false;
    }
    if (!connection.asked && now >= connection.due) {
        if (connection.fate == Connection::Fate::lost_there) return false;
        bytes_up += int64_t(connection.answer.size());
        largest = std::max(largest, connection.answer.size());
        const auto [status, body] = _relay(connection.answer);
        ++exchanges;
        bytes_down += int64_t(body.size());
        connection.answer = "HTTP/1.1 " + std::to_string(status) + " .\r\nContent-Type: application/json\r\n" +
                            "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
        // Added to the planned moment, not to now, so a late frame does not lengthen the way.
        // Without delay the answer goes out in this same call.
        connection.due += _one_way();
        connection.asked = true;
    }
    if (!connection.asked || now < connection.due) return true;
    connection.due = -1;
    connection.answered = now;
    const std::string& answer = connection.answer;
    const bool sent = ::send(connection.socket, answer.data(), answer.size(), MSG_NOSIGNAL) == ssize_t(answer.size());
    return sent && connection.fate == Connection::Fate::arrives;
}

double SlowLine::quiet(double now) const {
    constexpr double BETWEEN_EXCHANGES = 0.065;          // s that a game lets pass after an answer
    if (_connections.size() != 2 || weather.down) return 0;
    double until = INFINITY;
    for (const Connection& connection : _connections) {
        const bool asks = connection.due < 0;
        if (asks && !connection.heard.empty()) return 0;
        const bool on_its_way = connection.asked || connection.fate == Connection::Fate::lost_there;
        // The earliest moment of either connection counts. A question still on its way there needs
        // at least half the delay to come back: due at 2.00 with a delay of 0.1, nothing arrives
        // before 2.05. Jitter could only make it later.
        until = std::min(until, asks         ? connection.answered + BETWEEN_EXCHANGES
                                : on_its_way ? connection.due
                                             : connection.due + weather.delay / 2);
    }
    return std::max(0.0, until - now);
}

void SlowLine::work(double now) {
    _accept();
    std::erase_if(_connections, [&](Connection& connection) {
        if (_work(connection, now)) return false;
        ::close(connection.socket);
        return true;
    });
}

}  // namespace test_support
