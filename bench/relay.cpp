// Rooms of two at full rate against the real server: each player asks again 65 ms after each reply, the pitcher sends
// 15 KB. build/dev/bench/bench_relay [--rooms=1000] [--seconds=10] [--plain] [--port=N for one that runs already]
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <memory>
#include <thread>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <openssl/ssl.h>

#include "engine/io/json.h"
#include "server/connection.h"
#include "support/running_server.h"

using namespace server;
using namespace std::chrono_literals;
using asio::ip::tcp;
using engine::Json;
namespace json = engine::json;

static constexpr int THREADS = 3;
static constexpr auto BETWEEN_EXCHANGES = 65ms, GETTING_READY = 4000ms;

namespace {

struct Load {
    int port = 0;
    SSL_CTX* tls = nullptr;
    Clock::time_point begin, end;
    std::string frame = std::string(15000, 'A');
};

struct Thread {
    Lane lane;
    std::vector<double> times;  // ms, of each exchange
    int refused = 0;
};

class Player {
public:
    Player(Thread& thread, const Load& load) : _thread(thread), _load(load) {}

    awaitable<void> connect() {
        tcp::socket socket(_thread.lane.context);
        co_await socket.async_connect({asio::ip::address_v4::loopback(), uint16_t(_load.port)}, asio::use_awaitable);
        _connection = std::make_unique<Connection>(_thread.lane, std::move(socket),
                                                   _load.tls ? SSL_new(_load.tls) : nullptr);
        if (!co_await _connection->shake_hands()) throw std::runtime_error("no TLS");
    }
    awaitable<Json> enter(std::string op, std::string code) {
        const std::string reply = co_await ask(R"({"protocol":1,"op":")" + op + R"(","code":")" + code +
                                               R"(","token":"","name":"Player"})");
        const Json entered = json::parse(reply).value_or(Json());
        _about = "{\"protocol\":1,\"op\":\"exchange\",\"code\":" + json::write(json::at(entered, "code")) +
                 ",\"token\":" + json::write(json::at(entered, "token")) + ",\"seq\":";
        co_return entered;
    }
    awaitable<void> play(std::string record) {
        asio::steady_timer timer(_thread.lane.context);
        for (int seq = 1; Clock::now() < _load.end; ++seq) {
            const auto sent = Clock::now();
            const std::string reply = co_await ask(_about + std::to_string(seq) + ",\"data\":" + record + "}");
            const auto now = Clock::now();
            if (sent >= _load.begin) {
                _thread.times.push_back(std::chrono::duration<double, std::milli>(now - sent).count());
                if (reply.find("\"peer\":true") == reply.npos) ++_thread.refused;
            }
            timer.expires_after(BETWEEN_EXCHANGES);
            co_await timer.async_wait(asio::use_awaitable);
        }
    }

private:
    awaitable<std::string> ask(std::string body) {
        const std::string request = "POST /api/battery HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Type: application/json\r\n"
                                    "Accept: application/json\r\nContent-Length: " + std::to_string(body.size()) +
                                    "\r\n\r\n" + body;
        if (!co_await _connection->write(request)) throw std::runtime_error("the server hung up");
        std::string reply;
        for (size_t whole = 0; whole == 0 || reply.size() < whole;) {
            const std::string_view came = co_await _connection->read();
            if (came.empty()) throw std::runtime_error("the server hung up");
            reply += came;
            const size_t head = whole == 0 ? reply.find("\r\n\r\n") : reply.npos;
            if (head != reply.npos) whole = head + 4 + std::stoul(reply.substr(reply.find("Content-Length: ") + 16, 9));
        }
        co_return reply.substr(reply.find("\r\n\r\n") + 4);
    }

    Thread& _thread;
    const Load& _load;
    std::unique_ptr<Connection> _connection;
    std::string _about;
};

awaitable<void> fill_room(Thread& thread, const Load& load, std::chrono::milliseconds after) {
    asio::steady_timer timer(thread.lane.context, after);
    co_await timer.async_wait(asio::use_awaitable);
    Player pitcher(thread, load), catcher(thread, load);
    co_await pitcher.connect();
    co_await catcher.connect();
    const Json room = co_await pitcher.enter("create", "");
    co_await catcher.enter("join", json::text(json::at(room, "code")));
    const std::string small = R"({"gameplay_revision":200,"ready":true,"loaded":true,"move":[0.5,0.25]})";
    asio::co_spawn(thread.lane.context, catcher.play(small), asio::detached);
    co_await pitcher.play("{\"gameplay_revision\":200,\"frame\":\"" + load.frame + "\"}");
    timer.expires_after(1s);  // the catcher is through by then
    co_await timer.async_wait(asio::use_awaitable);
}

double own_time() { return double(std::clock()) / CLOCKS_PER_SEC; }  // s of processor, all threads

int number(int count, char** arguments, const char* name, int otherwise) {
    const size_t length = std::strlen(name);
    for (int i = 1; i < count; ++i) {
        if (std::strncmp(arguments[i], name, length) == 0) return std::atoi(arguments[i] + length);
    }
    return otherwise;
}

}  // namespace

int main(int count, char** arguments) {
    const int rooms = number(count, arguments, "--rooms=", 1000), seconds = number(count, arguments, "--seconds=", 10);
    const bool plain = number(count, arguments, "--plain", 1) == 0;
    Load load{.port = number(count, arguments, "--port=", 0)};
    std::unique_ptr<test_support::RunningServer> server;
    if (load.port == 0) {
        server = std::make_unique<test_support::RunningServer>(
            plain ? std::vector<std::string>{"--plain"} : std::vector<std::string>{});
        load.port = server->port();
    }
    if (!plain) load.tls = SSL_CTX_new(TLS_client_method());  // speed is measured, not trust
    load.begin = Clock::now() + GETTING_READY;
    load.end = load.begin + std::chrono::seconds(seconds);

    std::vector<std::unique_ptr<Thread>> threads;
    std::vector<std::thread> running;
    for (int i = 0; i < THREADS; ++i) threads.push_back(std::make_unique<Thread>());
    for (int room = 0; room < rooms; ++room) {
        Thread& thread = *threads[size_t(room % THREADS)];
        asio::co_spawn(thread.lane.context, fill_room(thread, load, 3000ms * room / rooms), [](std::exception_ptr why) {
            if (why) std::rethrow_exception(why);
        });
    }
    for (const auto& thread : threads) running.emplace_back([&thread] { thread->lane.context.run(); });
    std::this_thread::sleep_until(load.begin);
    const double load_before = own_time(), server_before = server ? server->processor_time() : 0;
    std::this_thread::sleep_until(load.end);
    const double load_used = (own_time() - load_before) / seconds;
    const double server_used = server ? (server->processor_time() - server_before) / seconds : 0;
    const double memory = server ? double(server->memory()) / 1e6 : 0;
    for (std::thread& thread : running) thread.join();

    std::vector<double> times;
    int refused = 0;
    for (const auto& thread : threads) {
        times.insert(times.end(), thread->times.begin(), thread->times.end());
        refused += thread->refused;
    }
    std::sort(times.begin(), times.end());
    const auto at = [&](double share) { return times.empty() ? 0.0 : times[size_t(share * double(times.size() - 1))]; };
    std::printf("%d rooms, %.0f exchanges/s, %d without the other player\n"
                "reply after: half %.1f ms, 99%% %.1f ms, all %.1f ms\n"
                "processors busy: server %.2f, load %.2f; server holds %.0f MB\n",
                rooms, double(times.size()) / seconds, refused, at(0.5), at(0.99), at(1), server_used, load_used, memory);
    threads.clear();
    SSL_CTX_free(load.tls);
}
