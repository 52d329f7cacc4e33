// Two friends at full rate in a room of the game server: each asks again 65 ms after each reply, the pitcher sends 15 KB.
#pragma once

#include <string>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "server_load.h"

namespace server_load {

using engine::Json;
namespace json = engine::json;

// One request on a line that stays open; the reply's body.
inline awaitable<std::string> post(Connection& connection, std::string body, std::string headers = "",
                                   std::string path = "/api/battery") {
    const std::string request = "POST " + path + " HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Type: application/json\r\n"
                                "Accept: application/json\r\n" + headers + "Content-Length: " +
                                std::to_string(body.size()) + "\r\n\r\n" + body;
    if (!co_await connection.write(request)) throw std::runtime_error("the server hung up");
    std::string reply;
    size_t head = 0;
    for (size_t whole = 0; whole == 0 || reply.size() < whole;) {
        const std::string_view came = co_await connection.read();
        if (came.empty()) throw std::runtime_error("the server hung up");
        reply += came;
        if (whole > 0 || (head = reply.find("\r\n\r\n") + 4) < 4) continue;
        const std::string heads = engine::lower_ascii(reply.substr(0, head));  // as a proxy writes them
        whole = head + std::stoul(heads.substr(heads.find("content-length: ") + 16));
    }
    co_return reply.substr(head);
}

class Player {
public:
    Player(Thread& thread, const Load& load) : _thread(thread), _load(load) {}

    awaitable<Json> enter(std::string op, std::string code) {
        _connection = co_await connect(_thread, _load.port, _load.tls);
        const std::string reply = co_await post(*_connection, R"({"protocol":1,"op":")" + op + R"(","code":")" + code +
                                                                  R"(","token":"","name":"Player"})");
        const Json entered = json::parse(reply).value_or(Json());
        _about = "{\"protocol\":1,\"op\":\"exchange\",\"code\":" + json::write(json::at(entered, "code")) +
                 ",\"token\":" + json::write(json::at(entered, "token")) + ",\"seq\":";
        co_return entered;
    }
    awaitable<void> play(std::string record) {
        for (int seq = 1; Clock::now() < _load.end; ++seq) {
            const auto sent = Clock::now();
            const std::string reply =
                co_await post(*_connection, _about + std::to_string(seq) + ",\"data\":" + record + "}");
            if (sent >= _load.begin) {
                _thread.times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sent).count());
                if (reply.find("\"peer\":true") == reply.npos) ++_thread.missed;
            }
            co_await _thread.wait(65ms);
        }
    }

private:
    Thread& _thread;
    const Load& _load;
    std::unique_ptr<Connection> _connection;
    std::string _about;
};

inline awaitable<void> play(std::shared_ptr<Player> player, std::string record) { co_await player->play(record); }

inline awaitable<void> fill_room(Thread& thread, const Load& load, Clock::duration after) {
    co_await thread.wait(after);
    const auto pitcher = std::make_shared<Player>(thread, load), catcher = std::make_shared<Player>(thread, load);
    const Json room = co_await pitcher->enter("create", "");
    co_await catcher->enter("join", json::text(json::at(room, "code")));
    thread.start(play(catcher, R"({"gameplay_revision":200,"ready":true,"loaded":true,"move":[0.5,0.25]})"));
    co_await play(pitcher, "{\"gameplay_revision\":200,\"frame\":\"" + std::string(15000, 'A') + "\"}");
}

}  // namespace server_load
