// HTTP through the browser, which keeps the connections, checks the certificates and knows whom to trust. It does not
// say when a connection stands: only the other limits of time hold.
#include "engine/net/http.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/core/text.h"

extern "C" {  // http_web.js
int http_web_start(const char* url, const char* method, const char* headers, const char* body, size_t size, int follow);
// poll() takes 0 as still under way and 2 as failed; any other value counts as complete.
int http_web_state(int number);
int http_web_status(int number);
double http_web_received(int number);
void http_web_take(int number, uint8_t* into, size_t most);
void http_web_drop(int number);
}

namespace engine {

static std::filesystem::path& trusted() {
    static std::filesystem::path file;
    return file;
}
void set_trust_store(const std::filesystem::path& file) { trusted() = file; }
const std::filesystem::path& trust_store() { return trusted(); }

// Seconds on a clock that is never set back or forward, so that changing the time of day cannot
// trip the limits.
static double now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

struct HttpConnection::State {
    HttpRequest request;
    int number = 0;  // 0: none is under way
    double begun = 0, last_byte = 0;
    int64_t received = 0;

    ~State() { drop(); }
    void drop() {
        // The number is zeroed as it is handed over, so a second drop(), as from the destructor
        // after poll(), does nothing.
        if (number) http_web_drop(std::exchange(number, 0));
    }
    // ok while it may go on. Who asks late, since his page was hidden, still gets what came in time.
    Error judge(bool over) {
        // Keeps the old count to see whether anything came since the last call; last_byte is
        // therefore the time of the poll that noticed it, not of the arrival itself.
        const auto before = std::exchange(received, int64_t(http_web_received(number)));
        // Checked before all else, so that an answer which is complete but too long is still an
        // error.
        if (received > request.body_limit) return Error::too_large;
        const double time = now();
        if (received > before) last_byte = time;
        if (over) return Error::ok;
        // With a timeout of 12 and a start at 100, a poll at 112.5 is late.
        const bool late = request.timeout > 0 && time - begun > request.timeout;
        const bool idle = request.idle_timeout > 0 && time - last_byte > request.idle_timeout;
        return late || idle ? Error::timed_out : Error::ok;
    }
};

HttpConnection::HttpConnection() : _state(std::make_unique<State>()) {}
HttpConnection::~HttpConnection() = default;

Error HttpConnection::start(const HttpRequest& request) {
    State& state = *_state;
    if (state.number) return Error::busy;
    if (!request.url.starts_with("http://") && !request.url.starts_with("https://")) return Error::invalid_parameter;
    // Kept because the limits and to_file are needed later, in judge() and poll().
    state.request = request;
    state.received = 0;
    state.begun = state.last_byte = now();
    // Browsers refuse a GET that has a body.
    const std::string method = request.method == "GET" && !request.body.empty() ? "POST" : request.method;
    state.number = http_web_start(request.url.c_str(), method.c_str(), join(request.headers, "\n").c_str(),
                                  request.body.data(), request.body.size(), request.follow_redirects);
    return Error::ok;
}

std::optional<HttpReply> HttpConnection::poll() {
    State& state = *_state;
    if (!state.number) return {};
    HttpReply reply;
    const int over = http_web_state(state.number);
    reply.error = state.judge(over != 0);
    // Only a transfer that is neither over nor in breach of a limit goes on; all else falls
    // through and ends it.
    if (reply.error == Error::ok && over == 0) return {};
    if (reply.error == Error::ok && over == 2) reply.error = Error::unavailable;
    reply.status = http_web_status(state.number);
    // Cut to the limit: of 130000 bytes under a limit of 128000, the reply holds 128000 and says
    // too_large.
    reply.body.resize(size_t(std::min(state.received, state.request.body_limit)));
    http_web_take(state.number, reply.body.data(), reply.body.size());
    // Only after status and body have been fetched, as both are asked for by this number.
    state.drop();
    if (!state.request.to_file.empty()) {
        // What came is written even after an error, and that earlier error is kept over one from
        // writing. The exchange leaves the reply's own body empty.
        const Error kept = files::write_whole(state.request.to_file, std::exchange(reply.body, {}));
        if (reply.error == Error::ok) reply.error = kept;
    }
    return reply;
}

void HttpConnection::cancel() { _state->drop(); }
bool HttpConnection::busy() const { return _state->number != 0; }
// Asks the browser directly, so it may turn true before received(), which changes only in poll().
bool HttpConnection::receiving() const { return busy() && http_web_received(_state->number) > 0; }
int64_t HttpConnection::received() const { return _state->received; }

}  // namespace engine
