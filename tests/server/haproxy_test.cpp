// Two relay processes behind a real HAProxy with the project's configuration.
#include <map>
#include <memory>
#include <thread>

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/io/json.h"
#include "support/checkout.h"
#include "support/child_process.h"
#include "support/running_server.h"

using namespace engine;
using test_support::ChildProcess;
using test_support::RunningServer;

namespace {

// Binding to port 0 lets the system choose a free port, and getsockname tells which. The probe is
// closed before returning so that HAProxy can bind the port itself.
std::string free_address() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    const int probe = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    ::bind(probe, reinterpret_cast<const sockaddr*>(&address), size);
    ::getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
    ::close(probe);
    return "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
}

// One player's side of the relay. Enter keeps the code and token of the room, and later requests
// carry them; the single connection object serves one request after another.
class Player {
public:
    explicit Player(std::string address) : _url("http://" + address + "/api/battery") {}
    // Blocks until there is a reply. One that is no JSON becomes null, from which enter takes an
    // empty code, the sign to try again.
    Json ask(Json body) {
        body.update({{"protocol", 1}, {"token", token}});
        _connection.start({.url = _url, .method = "POST", .body = json::write(body)});
        for (;;) {
            if (const auto reply = _connection.poll()) return json::parse(reply->text()).value_or(nullptr);
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    }
    void enter(const Json& body) {
        const Json room = ask(body);
        code = json::text(json::at(room, "code"));
        token = json::text(json::at(room, "token"));
    }
    // The number goes up with each exchange, beginning with 1.
    Json exchange(const Json& data) {
        return ask({{"op", "exchange"}, {"seq", ++_seq}, {"data", data}, {"code", code}});
    }

    std::string code, token;

private:
    std::string _url;
    HttpConnection _connection;
    int _seq = 0;
};

}  // namespace

TEST(HaProxy, BringsThePlayersOfARoomToTheSameProcess) {
    RunningServer first({"--plain", "--letter=A"});
    // Held by a pointer so that the test can end this process halfway through.
    auto second = std::make_unique<RunningServer>(std::vector<std::string>{"--plain", "--letter=B"});
    const std::string address = free_address();
    const auto relay = [](const RunningServer& server) { return "127.0.0.1:" + std::to_string(server.port()); };
    // The configuration gets its addresses from the environment. With -db HAProxy stays in the
    // foreground, so it remains the child process held here.
    ChildProcess proxy({HAPROXY_PROGRAM, "-db", "-f", checkout::folder() + "/server/haproxy.cfg"},
                       {"PLAYERS=" + address, "RELAY_A=" + relay(first), "RELAY_B=" + relay(*second)});

    struct Room {
        Player pitcher, catcher;
    };
    std::vector<std::unique_ptr<Room>> rooms;
    std::map<char, int> of_process;
    for (int i = 0; i < 20; ++i) {
        // The rooms are kept by pointer, so this reference stays good while the vector grows.
        Room& room = *rooms.emplace_back(new Room{Player(address), Player(address)});
        // With 10 ms after each failure, 500 tries give the proxy at least five seconds.
        for (int tries = 0; room.pitcher.code.empty() && tries < 500; ++tries) {  // it may still be starting
            room.pitcher.enter({{"op", "create"}, {"name", "투수"}});
            if (room.pitcher.code.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        ASSERT_EQ(room.pitcher.code.size(), 12u);
        // A code begins with the letter its process was started with, so the first character tells
        // who made the room.
        ++of_process[room.pitcher.code[0]];
        room.catcher.enter({{"op", "join"}, {"code", room.pitcher.code}});
        ASSERT_EQ(room.catcher.code, room.pitcher.code);
        // The room's number makes each record different, so data from another room would not pass
        // for this one's.
        const Json record = {{"frame", std::string(90'000, 'x')}, {"room", i}};
        room.pitcher.exchange(record);
        // The record can come back only if both players' requests reached the process that has the
        // room.
        EXPECT_EQ(room.catcher.exchange(Json::object())["data"], record);
    }
    EXPECT_EQ(of_process.size(), 2u) << "both take part";

    // Rooms of A must not notice the end of B. Those of B are now asked for at the process that
    // remains, which does not know them and must say so in a proper answer.
    second.reset();
    for (const auto& room : rooms) {
        const Json reply = room->catcher.exchange(Json::object());
        if (room->catcher.code[0] == 'A') EXPECT_EQ(json::at(reply, "peer"), true);
        else EXPECT_EQ(json::at(reply, "error"), "expired");
    }
}
