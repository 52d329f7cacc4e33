// What clubs, sign-in and matches of two friends speak to their servers through: a node that sends one HTTP request at
// a time and tells its end by one signal. The connection stays open for the next request to the same host. Made by
// whoever speaks, as his own child; never shared.
#pragma once

#include <string>
#include <vector>

#include "engine/net/http.h"
#include "engine/scene/node.h"

class BatteryHttp : public engine::Node {
public:
    BatteryHttp() : Node("BatteryHttp") {}

    double timeout = 12;               // s from the call of request() to the last byte
    int64_t body_size_limit = 128000;  // bytes
    std::filesystem::path authority;   // that alone must vouch for the server; none: any that is trusted

    // What may reach the server twice is sent again over a new connection when the kept one turns out dead.
    enum class Repeat { never, allowed };
    // ok when it was started; busy while another is under way; else why it cannot be: then no signal follows.
    engine::Error request(const std::string& url, const std::vector<std::string>& headers, const std::string& method,
                          const std::string& body, Repeat repeat);
    void cancel_request();             // no signal comes for it
    bool pending() const { return _connection.busy(); }
    engine::Signal<engine::HttpReply> request_completed;  // any status counts as a success

    void frame_step(double dt) override;
    void on_exit_tree() override { cancel_request(); }

private:
    engine::HttpConnection _connection;
};

// How the game names itself to its server, with the version of the part that speaks.
std::string user_agent(const std::string& version, const std::string& platform = "");
