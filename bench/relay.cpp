// Rooms of two at full rate against the real server: each player asks again 65 ms after each reply, the pitcher sends
// 15 KB. build/dev/bench/bench_relay [--rooms=1000] [--seconds=10] [--tls=0] [--port=N for one that runs already]
#include "engine/core/text.h"
#include "engine/io/json.h"
#include "server_load.h"

using namespace server_load;
using engine::Json;
namespace json = engine::json;

namespace {

struct Load {
    int port = 0;
    SSL_CTX* tls = nullptr;
    Clock::time_point begin, end;
};

class Player {
public:
    Player(Thread& thread, const Load& load) : _thread(thread), _load(load) {}

    awaitable<Json> enter(std::string op, std::string code) {
        _connection = co_await connect(_thread, _load.port, _load.tls);
        const std::string reply = co_await ask(R"({"protocol":1,"op":")" + op + R"(","code":")" + code +
                                               R"(","token":"","name":"Player"})");
        const Json entered = json::parse(reply).value_or(Json());
        _about = "{\"protocol\":1,\"op\":\"exchange\",\"code\":" + json::write(json::at(entered, "code")) +
                 ",\"token\":" + json::write(json::at(entered, "token")) + ",\"seq\":";
        co_return entered;
    }
    awaitable<void> play(std::string record) {
        for (int seq = 1; Clock::now() < _load.end; ++seq) {
            const auto sent = Clock::now();
            const std::string reply = co_await ask(_about + std::to_string(seq) + ",\"data\":" + record + "}");
            if (sent >= _load.begin) {
                _thread.times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sent).count());
                if (reply.find("\"peer\":true") == reply.npos) ++_thread.missed;
            }
            co_await _thread.wait(65ms);
        }
    }

private:
    awaitable<std::string> ask(std::string body) {
        const std::string request = "POST /api/battery HTTP/1.1\r\nHost: 127.0.0.1\r\n"
                                    "Content-Type: application/json\r\nAccept: application/json\r\n"
                                    "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
        if (!co_await _connection->write(request)) throw std::runtime_error("the server hung up");
        std::string reply;
        size_t head = 0;
        for (size_t whole = 0; whole == 0 || reply.size() < whole;) {
            const std::string_view came = co_await _connection->read();
            if (came.empty()) throw std::runtime_error("the server hung up");
            reply += came;
            if (whole > 0 || (head = reply.find("\r\n\r\n") + 4) < 4) continue;
            const std::string headers = engine::lower_ascii(reply.substr(0, head));  // as a proxy writes them
            whole = head + std::stoul(headers.substr(headers.find("content-length: ") + 16));
        }
        co_return reply.substr(head);
    }

    Thread& _thread;
    const Load& _load;
    std::unique_ptr<Connection> _connection;
    std::string _about;
};

awaitable<void> play(std::shared_ptr<Player> player, std::string record) { co_await player->play(record); }

awaitable<void> fill_room(Thread& thread, const Load& load, Clock::duration after) {
    co_await thread.wait(after);
    const auto pitcher = std::make_shared<Player>(thread, load), catcher = std::make_shared<Player>(thread, load);
    const Json room = co_await pitcher->enter("create", "");
    co_await catcher->enter("join", json::text(json::at(room, "code")));
    thread.start(play(catcher, R"({"gameplay_revision":200,"ready":true,"loaded":true,"move":[0.5,0.25]})"));
    co_await play(pitcher, "{\"gameplay_revision\":200,\"frame\":\"" + std::string(15000, 'A') + "\"}");
}

}  // namespace

int main(int count, char** arguments) {
    const int rooms = number(count, arguments, "--rooms=", 1000), seconds = number(count, arguments, "--seconds=", 10);
    const bool tls = number(count, arguments, "--tls=", 1) != 0;
    Load load{.port = number(count, arguments, "--port=", 0)};
    std::unique_ptr<test_support::RunningServer> server;
    if (load.port == 0) {
        server = std::make_unique<test_support::RunningServer>(std::vector<std::string>(tls ? 0 : 1, "--plain"));
        load.port = server->port();
    }
    if (tls) load.tls = SSL_CTX_new(TLS_client_method());  // speed is measured, not trust
    load.begin = Clock::now() + 5s;
    load.end = load.begin + std::chrono::seconds(seconds);
    std::printf("%d rooms\n", rooms);
    run(rooms, server.get(), load.begin, load.end,
        [&](Thread& thread, int room) { return fill_room(thread, load, 3000ms * room / rooms); });
    SSL_CTX_free(load.tls);
}
