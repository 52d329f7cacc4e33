// A connection as its protocol sees it: a coroutine that reads and writes, plain or under TLS. It belongs to one
// thread, costs little while it is idle, and is closed when its time is over. For http_server.cpp and lines.cpp; it
// brings Boost.Asio along.
#pragma once

#include <algorithm>
#include <bit>
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include <boost/asio/awaitable.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>

typedef struct ssl_st SSL;

namespace server {

namespace asio = boost::asio;
using asio::awaitable;
using Clock = std::chrono::steady_clock;

class Connection;
class Network;

struct FreeTls {
    void operator()(SSL* tls) const;
};
using Tls = std::unique_ptr<SSL, FreeTls>;  // none: plain

// One thread with its connections.
struct Lane {
    std::unordered_set<Connection*> connections;
    std::vector<char> scratch = std::vector<char>(65536);
    asio::io_context context{1};
};

// Whom limits count as one: an address, and with IPv6, where everybody has as many as he likes, its first half in 16
// digits. "" for this machine, where a proxy may stand for many, and for what is no address.
std::string household_of(const std::string& address);

// For what a connection holds: it takes room by powers of two, so what may be no longer than one never takes more.
inline void append(std::string& all, std::string_view piece) {
    const size_t size = all.size() + piece.size();
    if (size > all.capacity()) all.reserve(std::bit_ceil(std::max<size_t>(size, 64)));
    all += piece;
}

class Connection {
public:
    Connection(Lane& lane, asio::ip::tcp::socket socket, Tls tls, std::string from = "");
    ~Connection();
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    awaitable<bool> shake_hands();
    // What came, to be used before the next co_await; "" at the end, whatever ended it.
    awaitable<std::string_view> read();
    awaitable<bool> write(std::string_view data);
    // The orderly end: nothing more is written. The other side gets all of it if we read on until it hangs up.
    void say_goodbye();
    // More than so many calls within a second wait for the next one: a flood costs only its sender.
    awaitable<void> pace(int most_a_second);

    // Asks an idle peer whether it is still there: a phone without a network is noticed within a minute.
    void probe();
    void expire_in(std::chrono::seconds time) { _end = Clock::now() + time; }  // unless told anew before
    bool expired() const { return Clock::now() > _end; }
    void close();  // reads and writes that wait end at once
    Lane& lane() { return _lane; }
    // For another one on that thread, which goes on with them. Nothing is left to do with this one.
    std::pair<asio::ip::tcp::socket, Tls> release(Lane& to);

    const uint64_t id;  // never used again
    const std::string household;  // of the other side; "" where it may stand for many: this machine, a proxy

private:
    struct Step {
        size_t bytes = 0;
        enum Next { done, wait_to_read, wait_to_write, failed } next = done;
    };
    Step judge(int result);
    Step try_read();
    Step try_write(std::string_view data);
    awaitable<bool> wait_for(Step::Next what);

    Lane& _lane;
    asio::ip::tcp::socket _socket;
    Tls _tls;
    bool _closed = false;
    Clock::time_point _end, _second;
    int _calls = 0;
};

using Serve = std::function<awaitable<void>(std::shared_ptr<Connection>)>;
// Each connection is served by a coroutine on one of the common threads, or all on `lane`. Returns the port; 0 takes a
// free one.
int listen(Network& network, int port, Serve serve, Lane* lane = nullptr);
Lane& new_lane(Network& network);  // a further thread

}  // namespace server
