// A page may open no connections of its own.
#include "engine/net/stream.h"

namespace engine {

// The problem text is there from the start and never changes, so problem() gives the same answer
// before a connect, after it and after close().
struct NetStream::State {
    Status status = Status::closed;
    std::string problem = "a browser opens no sockets";
};

NetStream::NetStream() : _state(std::make_unique<State>()) {}
NetStream::~NetStream() = default;

// Fails at once and ignores its arguments. The status stays failed through poll(), which only
// reports it, until close() sets it to closed.
Error NetStream::connect(const std::string&, int, bool) {
    _state->status = Status::failed;
    return Error::unavailable;
}
void NetStream::close() { _state->status = Status::closed; }
NetStream::Status NetStream::poll() { return _state->status; }
NetStream::Status NetStream::status() const { return _state->status; }
bool NetStream::reached() const { return false; }
const std::string& NetStream::problem() const { return _state->problem; }
bool NetStream::vouched_by(const std::filesystem::path&) const { return false; }
Bytes NetStream::read(size_t) { return {}; }
bool NetStream::write(std::string_view) { return false; }

}  // namespace engine
