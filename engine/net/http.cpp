/*
 * Runs one HTTP request at a time on libcurl's multi interface, without a thread of its own.
 * start() copies the request, sets its options on a reused easy handle and adds that to the multi
 * handle. From then on poll() does the work: within it curl fetches an unrepeatable body through
 * give() and delivers the answer through take(). When curl reports the end, finish() detaches the
 * handle and closes the file, and the reply is moved out to the caller.
 */
#include "engine/net/http.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include "engine/net/sockets.h"

#include <curl/curl.h>

namespace engine {

static std::filesystem::path& trusted() {
    static std::filesystem::path file;
    return file;
}
void set_trust_store(const std::filesystem::path& file) { trusted() = file; }
const std::filesystem::path& trust_store() { return trusted(); }

// curl holds raw pointers into this object during a transfer (the callbacks' argument, the header
// list, the body), so nothing they refer to may change before finish().
struct HttpConnection::State {
    CURLM* multi = nullptr;
    CURL* easy = nullptr;
    curl_slist* headers = nullptr;
    HttpRequest request;
    HttpReply reply;
    FileStream file;
    int64_t received = 0;
    size_t sent = 0;  // of a body that must not go out twice
    // True while the easy handle is attached to the multi handle; finish() relies on it to know
    // whether there is something to detach.
    bool busy = false;

    State() {
        sockets::prepare();
        // The static runs the global setup once per process, and later connections reuse its
        // result. If it fails, both handles stay null and start() answers unavailable.
        static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
        if (ready == CURLE_OK) multi = curl_multi_init();
        if (multi) curl_multi_setopt(multi, CURLMOPT_MAXCONNECTS, 1L);
        if (multi) easy = curl_easy_init();
    }
    ~State() {
        // curl wants this order: detach the easy handle, free it, then free the multi handle.
        finish();
        if (easy) curl_easy_cleanup(easy);
        if (multi) curl_multi_cleanup(multi);
    }
    void finish() {
        if (busy) curl_multi_remove_handle(multi, easy);
        busy = false;
        // Swapping in null lets finish() run again, as it does from the destructor, without
        // freeing the list twice.
        curl_slist_free_all(std::exchange(headers, nullptr));
        if (!request.to_file.empty()) {
            const Error closed = file.close();
            // The first cause wins: an error set by take() is not replaced by one from closing.
            if (reply.error == Error::ok) reply.error = closed;
        }
    }
    // copy() returns what was left, up to the buffer's size: a body of 100 bytes with a buffer of
    // 64 goes out as 64, then 36, and a further call would give 0, which means the end.
    static size_t give(char* into, size_t size, size_t count, void* self) {
        State& state = *static_cast<State*>(self);
        const size_t bytes = state.request.body.copy(into, size * count, state.sent);
        state.sent += bytes;
        return bytes;
    }
    // Returning fewer bytes than were offered makes curl abort, so the reason is stored first. A
    // piece that would cross the limit is dropped whole: with 120000 of 128000 bytes received, a
    // piece of 16384 ends the transfer and 120000 stay.
    static size_t take(char* data, size_t size, size_t count, void* self) {
        State& state = *static_cast<State*>(self);
        const size_t bytes = size * count;
        if (state.received + int64_t(bytes) > state.request.body_limit) {
            state.reply.error = Error::too_large;
            return 0;
        }
        state.received += int64_t(bytes);
        if (state.request.to_file.empty()) {
            state.reply.body.insert(state.reply.body.end(), data, data + bytes);
        } else if (state.file.write(reinterpret_cast<const uint8_t*>(data), int64_t(bytes)) != Error::ok) {
            state.reply.error = Error::cannot_write;
            return 0;
        }
        return bytes;
    }
};

HttpConnection::HttpConnection() : _state(std::make_unique<State>()) {}
HttpConnection::~HttpConnection() = default;

Error HttpConnection::start(const HttpRequest& request) {
    State& state = *_state;
    // Must come first, since everything after it overwrites what a running transfer still uses.
    if (state.busy) return Error::busy;
    if (!state.easy) return Error::unavailable;
    if (!request.url.starts_with("http://") && !request.url.starts_with("https://")) return Error::invalid_parameter;
    // The copy is needed beyond this call: curl does not copy the body given as CURLOPT_POSTFIELDS
    // but reads it from here.
    state.request = request;
    state.reply = {};
    state.received = 0;
    state.sent = 0;
    if (!request.to_file.empty()) {
        if (const Error error = state.file.open_write(request.to_file); error != Error::ok) return error;
    }
    CURL* easy = state.easy;
    curl_easy_reset(easy);  // options only: the open connection is the multi handle's
    for (const std::string& header : request.headers) state.headers = curl_slist_append(state.headers, header.c_str());
    // A header without a value tells curl to leave it out, so a larger body does not first wait
    // for a "100 Continue".
    state.headers = curl_slist_append(state.headers, "Expect:");
    curl_easy_setopt(easy, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, state.headers);
    curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, long(request.follow_redirects));
    curl_easy_setopt(easy, CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(easy, CURLOPT_NOPROXY, "127.0.0.1,localhost,::1");
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, long(request.timeout * 1000));
    curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS, long(request.connect_timeout * 1000));
    if (request.idle_timeout > 0) {
        curl_easy_setopt(easy, CURLOPT_LOW_SPEED_LIMIT, 1L);
        // Whole seconds only, hence rounded up: 0.5 becomes 1, where cutting it off would give 0
        // and switch the check off.
        curl_easy_setopt(easy, CURLOPT_LOW_SPEED_TIME, long(std::ceil(request.idle_timeout)));
    }
    // A GET with a body goes out as a POST. For other methods, CURLOPT_CUSTOMREQUEST below
    // replaces only the name.
    if (request.method == "POST" || !request.body.empty()) {
        curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(state.request.body.size()));
        if (request.repeatable) {
            curl_easy_setopt(easy, CURLOPT_POSTFIELDS, state.request.body.data());
        } else {  // what is read piece by piece cannot be begun anew
            curl_easy_setopt(easy, CURLOPT_POST, 1L);
            curl_easy_setopt(easy, CURLOPT_READFUNCTION, &State::give);
            curl_easy_setopt(easy, CURLOPT_READDATA, &state);
        }
    }
    if (request.method != "GET" && request.method != "POST")
        curl_easy_setopt(easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
    // An authority of the request's own replaces the trust store, and neither the system's
    // authorities nor the default directory are then added to it.
    const std::filesystem::path& authority = request.authority.empty() ? trusted() : request.authority;
    if (!authority.empty()) curl_easy_setopt(easy, CURLOPT_CAINFO, authority.string().c_str());
    if (request.authority.empty()) curl_easy_setopt(easy, CURLOPT_SSL_OPTIONS, long(CURLSSLOPT_NATIVE_CA));
    else curl_easy_setopt(easy, CURLOPT_CAPATH, nullptr);
    // Stops an answer whose announced length is too great; take() counts too, since a length need
    // not be announced.
    curl_easy_setopt(easy, CURLOPT_MAXFILESIZE_LARGE, curl_off_t(request.body_limit));
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, &State::take);
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, &state);
    if (curl_multi_add_handle(state.multi, easy) != CURLM_OK) {
        // busy is still false here, so this only frees the headers and closes the file.
        state.finish();
        return Error::cannot_create;
    }
    state.busy = true;
    return Error::ok;
}

std::optional<HttpReply> HttpConnection::poll() {
    State& state = *_state;
    if (!state.busy) return std::nullopt;
    // Long files would crawl at one buffer a frame: go on while data flows, but not for long.
    const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(4);
    int running = 0;
    int64_t before;
    do {
        before = state.received;
        curl_multi_perform(state.multi, &running);
    } while (running && state.received > before && std::chrono::steady_clock::now() < until);

    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(state.multi, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        // Copied out now, because the message is no longer valid once finish() has removed the
        // handle.
        const CURLcode result = message->data.result;
        long status = 0;
        curl_easy_getinfo(state.easy, CURLINFO_RESPONSE_CODE, &status);
        state.reply.status = int(status);
        // An abort by take() also arrives as a curl error; its own, more exact reason is kept.
        if (result != CURLE_OK && state.reply.error == Error::ok) {
            state.reply.error = result == CURLE_OPERATION_TIMEDOUT ? Error::timed_out
                                : result == CURLE_FILESIZE_EXCEEDED ? Error::too_large
                                                                    : Error::unavailable;
        }
        // Before the reply is moved out, since closing the file may still add an error to it.
        state.finish();
        return std::move(state.reply);
    }
    return std::nullopt;
}

void HttpConnection::cancel() {
    if (_state->busy) _state->finish();
}
bool HttpConnection::busy() const { return _state->busy; }
bool HttpConnection::receiving() const { return _state->busy && _state->received > 0; }
int64_t HttpConnection::received() const { return _state->received; }

}  // namespace engine
