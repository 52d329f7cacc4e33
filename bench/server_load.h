// What the measures of the game server share: players' connections by the thousand from a few threads, and who used how
// much of the machine.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <openssl/ssl.h>

#include "server/connection.h"
#include "support/running_server.h"

namespace server_load {

using namespace std::chrono_literals;
using server::asio::awaitable;
using server::Clock;
using server::Connection;

inline int number(int count, char** arguments, const char* name, int otherwise) {
    const size_t length = std::strlen(name);
    for (int i = 1; i < count; ++i) {
        if (std::strncmp(arguments[i], name, length) == 0) return std::atoi(arguments[i] + length);
    }
    return otherwise;
}

struct Thread {
    server::Lane lane;
    std::vector<double> times;  // ms, of what is measured
    int missed = 0;             // answers that were not as they should be, and connections that ended

    void start(awaitable<void> player) {
        server::asio::co_spawn(lane.context, std::move(player), [this](std::exception_ptr lost) {
            missed += bool(lost);
        });
    }
    awaitable<void> wait(Clock::duration time) {
        server::asio::steady_timer timer(lane.context, time);
        co_await timer.async_wait(server::asio::use_awaitable);
    }
};

inline awaitable<std::unique_ptr<Connection>> connect(Thread& thread, int port, SSL_CTX* tls) {
    using server::asio::ip::tcp;
    tcp::socket socket(thread.lane.context);
    const tcp::endpoint there(server::asio::ip::address_v4::loopback(), uint16_t(port));
    co_await socket.async_connect(there, server::asio::use_awaitable);
    server::Tls own_tls(tls ? SSL_new(tls) : nullptr);
    auto connection = std::make_unique<Connection>(thread.lane, std::move(socket), std::move(own_tls));
    if (!co_await connection->shake_hands()) throw std::runtime_error("no TLS");
    co_return connection;
}

struct Load {
    int port = 0;
    SSL_CTX* tls = nullptr;
    Clock::time_point begin, end;
};

// One line to the lobby of the clubs, and what comes back until the end of a line.
inline awaitable<std::string> ask_lobby(Connection& connection, std::string line) {
    if (!co_await connection.write(line + "\n")) throw std::runtime_error("the server hung up");
    std::string answer;
    while (!answer.ends_with('\n')) {
        const std::string_view came = co_await connection.read();
        if (came.empty()) throw std::runtime_error("the server hung up");
        answer += came;
    }
    co_return answer;
}

inline std::string times_text(std::vector<double> times) {
    std::sort(times.begin(), times.end());
    const auto at = [&](double share) { return times.empty() ? 0.0 : times[size_t(share * double(times.size() - 1))]; };
    char text[100];
    std::snprintf(text, sizeof text, "half %.1f ms, 99%% %.1f ms, all %.1f ms", at(0.5), at(0.99), at(1));
    return text;
}

// Runs play(thread, 0), play(thread, 1), ... on a few threads until all are through, and reports what happened from
// `begin` to `end`.
template <class Play>
void run(int coroutines, const test_support::RunningServer* server, Clock::time_point begin, Clock::time_point end,
         Play play) {
    std::vector<std::unique_ptr<Thread>> threads;
    std::vector<std::thread> running;
    for (int i = 0; i < 3; ++i) threads.push_back(std::make_unique<Thread>());
    for (int i = 0; i < coroutines; ++i) {
        Thread& thread = *threads[size_t(i) % threads.size()];
        thread.start(play(thread, i));
    }
    for (const auto& thread : threads) running.emplace_back([&thread] { thread->lane.context.run(); });
    const auto own_time = [] { return double(std::clock()) / CLOCKS_PER_SEC; };  // s of processor, all threads
    const double seconds = std::chrono::duration<double>(end - begin).count();
    std::this_thread::sleep_until(begin);
    const double load_before = own_time(), server_before = server ? server->processor_time() : 0;
    std::this_thread::sleep_until(end);
    const double load_used = (own_time() - load_before) / seconds;
    const double server_used = server ? (server->processor_time() - server_before) / seconds : 0;
    const double memory = server ? double(server->memory()) / 1e6 : 0;
    for (std::thread& thread : running) thread.join();

    std::vector<double> times;
    int missed = 0;
    for (const auto& thread : threads) {
        times.insert(times.end(), thread->times.begin(), thread->times.end());
        missed += thread->missed;
    }
    std::printf("%.0f answers/s, %d not as they should be\n"
                "answer after: %s\n"
                "processors busy: server %.2f, load %.2f; server holds %.0f MB\n",
                double(times.size()) / seconds, missed, times_text(times).c_str(), server_used, load_used, memory);
}

}  // namespace server_load
