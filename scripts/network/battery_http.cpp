/*
 * Starts one request on the kept connection, polls it once a frame, and emits the reply when
 * poll() returns one.
 */
#include "scripts/network/battery_http.h"

using namespace engine;

Error BatteryHttp::request(const std::string& url, const std::vector<std::string>& headers, const std::string& method,
                           const std::string& body, Repeat repeat) {
    const Error error = _connection.start({.url = url, .method = method, .headers = headers, .body = body,
                                           .timeout = timeout, .connect_timeout = timeout,
                                           .body_limit = body_size_limit, .repeatable = repeat == Repeat::allowed,
                                           .authority = authority});
    // A start that fails leaves the stepping as it was: a busy answer must not stop the polling of
    // the request under way.
    if (error == Error::ok) set_frame_steps(true);
    return error;
}

void BatteryHttp::cancel_request() {
    _connection.cancel();
    set_frame_steps(false);
}

void BatteryHttp::frame_step(double) {
    const auto reply = _connection.poll();
    if (!reply) return;
    // Before the signal: a listener that calls request() there turns stepping on again, and
    // stopping it afterwards would leave that request unpolled.
    set_frame_steps(false);
    request_completed.emit(*reply);  // may begin the next
}

std::string user_agent(const std::string& version, const std::string& platform) {
    return "User-Agent: Dalvorin/" + version + " (Mirenthal" + (platform.empty() ? "" : "; " + platform) + ")";
}
