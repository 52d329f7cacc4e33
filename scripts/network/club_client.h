// One connection to a club lobby server: a line of JSON each way at a time. It introduces the player, keeps club and
// room as the server pushes them, and drops what is silent, damaged or too much. Made by the club lobby panel, as its
// child.
#pragma once

#include <filesystem>
#include <string>

#include "engine/io/json.h"
#include "engine/net/stream.h"
#include "engine/scene/node.h"
#include "scripts/network/game_server.h"

class ClubClient : public engine::Node {
public:
    static constexpr int PROTOCOL = 1, PORT = 42600;
    static constexpr size_t MAX_LINE = 16384, MAX_BUFFER = 262144;  // bytes

    ClubClient();

    bool authenticated = false;
    std::string player_id, nickname;
    engine::Json club = engine::Json::object(), room = engine::Json::object();  // as last sent; empty: in none
    std::string status_text;
    bool gameplay_available = false;
    std::filesystem::path credential_path;          // one token a server
    bool remember_identity = true;

    // False where it cannot even be tried. Without TLS only within the player's own network.
    bool connect_to_server(const std::string& host, int port, const std::string& display_name, bool tls = true);
    void disconnect_from_server();
    // The request's id; "" when it was not sent.
    std::string send_command(const std::string& operation, const engine::Json& fields = engine::Json::object());

    engine::Signal<bool> connection_changed;
    engine::Signal<> state_changed;
    engine::Signal<const engine::Json&> packet_received;
    engine::Signal<std::string> request_failed;     // a code

    static bool is_private(const std::string& host);

    void on_exit_tree() override { disconnect_from_server(); }
    void frame_step(double dt) override;

private:
    enum class Takes : uint8_t { more, nothing };   // a connection that has failed takes nothing more
    Takes _read_lines();
    Takes _handle(const engine::Json& packet);
    bool _welcome(const engine::Json& packet);
    bool _queue(const engine::Json& message);
    std::string _remembered_token();
    void _remember(const std::string& token);
    void _forget_connection();
    void _fail(const std::string& code);

    engine::NetStream _stream;
    std::string _incoming;
    game_server::Place _place;
    game_server::Identity _server;                  // once the line is open
    bool _open = false, _greeted = false;
    bool _by_place = false;                         // the token was kept before the server had a lasting id
    bool _refused = false;                          // the server did not know the token: the next hello has none
    double _connecting = 0, _since_ping = 0, _silent = 0;  // s
    int64_t _requests = 0;
};
