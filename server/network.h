// The threads that carry all connections of the game server. What a connection is, and how one listens: connection.h.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

namespace server {

struct TlsFiles {
    std::filesystem::path certificate, key;  // PEM; the certificate with its chain. "": without TLS, 127.0.0.1 only
};

class Network {
public:
    // `proxy`: address of one on another machine that brings many players. Throws std::runtime_error for files that are
    // no use.
    explicit Network(const TlsFiles& tls, const std::string& proxy = "");
    ~Network();
    Network(const Network&) = delete;
    Network& operator=(const Network&) = delete;

    void run();   // until the process is asked to end; what listens was told so before
    void stop();  // ends the threads: nothing is read, answered or called any more

    struct State;
    State& state() { return *_state; }

private:
    std::unique_ptr<State> _state;
};

}  // namespace server
