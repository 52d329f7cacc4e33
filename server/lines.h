// A server of lines: each message is one line of UTF-8 that ends with a newline. Everything here, its service included,
// runs on one thread, so the service needs no lock.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace server {

class Network;

// One who is connected. Lives from connected() until closed() has returned.
class LineClient {
public:
    virtual ~LineClient() = default;
    // Queued and sent as the other side lets it. Who leaves more than 256 KiB waiting is cut off.
    virtual void send(std::string_view line) = 0;
    virtual size_t waiting() const = 0;  // bytes not sent yet: what may be left out can look here first
    virtual void close() = 0;            // once what waits is sent; no line of his comes any more
    const uint64_t id;                   // never used again
    const std::string household;         // whom limits count as one; "" for this machine

protected:
    explicit LineClient(uint64_t number, std::string from = "") : id(number), household(std::move(from)) {}
};

class LineService {
public:
    virtual ~LineService() = default;
    virtual void connected(LineClient& client) = 0;
    virtual void line(LineClient& client, std::string_view line) = 0;  // without its newline
    virtual void closed(LineClient& client) = 0;                       // once for each connected()
    virtual void tick() = 0;                                           // ten times a second
};

inline constexpr size_t LINE_LIMIT = 16384;  // bytes before the newline; who sends a longer one is cut off

// Starts to listen and returns the port. The service must outlive the network.
int listen_for_lines(Network& network, int port, LineService& service);

}  // namespace server
