// One device in a room for two on the game server's battery relay: makes or joins the room, then sends this device's
// latest record and brings the other's, several times a second, until it leaves. It knows nothing of what the records
// hold. Made by the co-op session, as its child.
#pragma once

#include <limits>
#include <string>

#include "engine/io/json.h"
#include "scripts/network/battery_http.h"

class BatteryClient : public engine::Node {
public:
    BatteryClient();

    std::string endpoint;      // of the relay; from the player's server file
    std::string code;          // of the room, 12 characters; "" before the first
    std::string token;         // not empty: in a room
    std::string role;          // "P" made the room and pitches, "C" joined and catches
    std::string peer_name;
    bool peer_present = false;
    bool peer_left = false;    // on purpose; nobody has taken his seat since
    double peer_age = std::numeric_limits<double>::infinity();  // s since the other was heard, as of the last reply
    double rtt_ms = 0;         // smoothed
    engine::Json outgoing = engine::Json::object();             // goes out with the next exchange
    std::string error;         // the last failure, for the player; "" after a success
    double clock = 0;          // s of frames since it entered the tree
    double last_good = 0;      // clock at the last good reply
    bool busy = false;         // a request is under way

    void create_room(const std::string& nickname);
    void join_room(const std::string& invite, const std::string& nickname);  // as the player typed it
    void leave_room();                 // with the latest record; tried again until the server has heard it
    bool reaches_server() const { return clock - last_good < ONLINE_FOR; }
    bool online() const;               // the other player is there, and both lines hold
    std::string display_code() const;  // ABCD-EFGH-JKLM

    engine::Signal<> changed;               // after every reply, and when he has left
    engine::Signal<engine::Json> received;  // a newer record of the other
    engine::Signal<std::string> failed;     // in Korean, for the player

    void on_enter_tree() override;
    void on_exit_tree() override;      // the game ends: whoever is still in the room is told
    void frame_step(double dt) override;

private:
    static constexpr double ONLINE_FOR = 2.5, PATIENCE = 4;  // s
    engine::HttpRequest _request(const std::string& op, const std::string& room, const engine::Json& more) const;
    void _end_room();
    void _send(const std::string& op, const std::string& room, const engine::Json& more = engine::Json::object());
    void _judge(const engine::HttpReply& reply);
    void _enter(const engine::Json& reply);
    void _take(const engine::Json& reply);
    void _hear(const engine::Json& reply);
    void _fail(const std::string& message);
    void _say_goodbye();
    void _end_leaving();

    BatteryHttp* _http = nullptr;
    std::string _operation;
    int64_t _seq = 0, _peer_seq = 0;
    double _next_send = 0, _sent_at = 0;
    double _patience = PATIENCE;       // with an exchange; more after each that came to nothing
    bool _closing = false;
};
