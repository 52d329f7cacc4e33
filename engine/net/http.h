// HTTP over TLS without waiting: start a request, poll() once a frame, read the reply when it is there. Certificates
// and host names are always checked; which authorities are trusted can be set.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/files.h"

namespace engine {

// File with further authorities to trust (PEM), beside the system's own. For connections made from now on.
void set_trust_store(const std::filesystem::path& file);
const std::filesystem::path& trust_store();

struct HttpRequest {
    std::string url;
    std::string method = "GET";
    std::vector<std::string> headers;   // "Name: value", sent as given
    std::string body;
    double timeout = 12;                // s from the start to the last byte; 0: none
    double connect_timeout = 10;        // s
    double idle_timeout = 0;            // s without a byte; 0: none
    int64_t body_limit = 128000;        // bytes; a longer answer is an error
    bool follow_redirects = false;
    bool repeatable = true;             // sent again when a kept connection turns out dead; false: never twice
    std::filesystem::path to_file;      // the body goes straight there, instead of into the reply
    std::filesystem::path authority;    // PEM: this one alone must vouch for the server; none: any that is trusted
};

struct HttpReply {
    Error error =
        Error::ok;  // of the transfer: any status is a success. timed_out, too_large, unavailable, cannot_write
    int status = 0;
    Bytes body;                         // what had come, also when it was cut off
    std::string text() const { return {body.begin(), body.end()}; }
};

// One request at a time. The connection is kept for the next request to the same host.
class HttpConnection {
public:
    HttpConnection();
    ~HttpConnection();
    HttpConnection(const HttpConnection&) = delete;
    HttpConnection& operator=(const HttpConnection&) = delete;

    Error start(const HttpRequest& request);  // busy, invalid_parameter, cannot_create
    std::optional<HttpReply> poll();          // once, when it is over
    void cancel();                            // no reply comes
    bool busy() const;
    bool receiving() const;                   // the body has begun to arrive
    int64_t received() const;                 // bytes of the body so far

private:
    struct State;
    std::unique_ptr<State> _state;
};

}  // namespace engine
