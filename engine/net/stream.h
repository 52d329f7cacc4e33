// A TCP connection, plain or under TLS, that never waits: poll() once a frame, read and write what goes. Chain and host
// name (or address) are always checked.
#pragma once

#include <memory>
#include <string>

#include "engine/io/files.h"

namespace engine {

class NetStream {
public:
    enum class Status { closed, connecting, open, failed };

    NetStream();
    ~NetStream();
    NetStream(const NetStream&) = delete;
    NetStream& operator=(const NetStream&) = delete;

    Error connect(const std::string& host, int port, bool tls);
    void close();
    Status poll();  // goes on connecting; sends what waits
    Status status() const;
    bool reached() const;                // the other side answered, whatever came of it
    const std::string& problem() const;  // of a failed connection, for the log
    // Whether it was the authority in this file (PEM) that vouched for the other side of an open connection.
    bool vouched_by(const std::filesystem::path& authority) const;

    // Bytes that are there now, at most `most`. An orderly end closes the stream once all is read.
    Bytes read(size_t most = 65536);
    // Taken whole and sent as the other side lets it; false when more than 1 MiB waits already, or when not open.
    bool write(std::string_view data);

private:
    struct State;
    std::unique_ptr<State> _state;
};

}  // namespace engine
