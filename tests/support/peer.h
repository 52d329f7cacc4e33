// A peer of the game server that keeps to no protocol: it sends any bytes and waits for what comes back. Every wait
// is bounded.
#pragma once

#include <string>
#include <string_view>

namespace test_support {

class Peer {
public:
    explicit Peer(int port);  // without TLS, on this machine
    ~Peer();
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    bool send(std::string_view data);
    void end_sending();     // half of the connection is closed; answers still come
    std::string read();     // what comes next; "" at the end
    std::string read_all(); // until the other side closes
    std::string read_line();  // without its newline

private:
    int _socket;
    std::string _rest;
};

}  // namespace test_support
