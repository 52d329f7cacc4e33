// Players who sit in the lobby of the clubs and do nothing: each is greeted and then heard of every 20 s.
// build/dev/bench/bench_idle_lobby [--players=10000] [--seconds=40]
#include "server_load.h"

using namespace server_load;

namespace {

// One player: waits for his turn, connects, says hello and then pings. An answer without the
// expected word counts as missed, also outside the measured time.
awaitable<void> sit(Thread& thread, const Load& load, Clock::duration after) {
    co_await thread.wait(after);
    const auto connection = co_await connect(thread, load.port, load.tls);
    const std::string welcome =
        co_await ask_lobby(*connection, R"({"op":"hello","protocol":1,"nickname":"Player","token":""})");
    thread.missed += welcome.find("\"welcome\"") == welcome.npos;
    while (Clock::now() < load.end) {
        co_await thread.wait(20s);
        const auto sent = Clock::now();
        const std::string answer = co_await ask_lobby(*connection, R"({"op":"ping","request_id":"1"})");
        thread.missed += answer.find("\"ok\"") == answer.npos;
        // Only pings sent between begin and end are timed. The loop looks at the clock before its
        // wait of 20 s, so a last ping may go out after the end and is left out here.
        if (sent >= load.begin && sent < load.end)
            thread.times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sent).count());
    }
}

}  // namespace

int main(int count, char** arguments) {
    const int players = number(count, arguments, "--players=", 10'000);
    const int seconds = number(count, arguments, "--seconds=", 40);
    const test_support::RunningServer server;
    Load load{.port = server.lobby_port(), .tls = SSL_CTX_new(TLS_client_method())};  // speed is measured, not trust
    // Players come 3 ms apart: 10000 take 30 s, and number 2500 starts after 7.5 s. Measuring
    // begins 5 s after the last has come, here at 35 s, and ends at 75 s.
    const auto coming = 3ms * players;
    load.begin = Clock::now() + coming + 5s;
    load.end = load.begin + std::chrono::seconds(seconds);
    std::printf("%d players in the lobby\n", players);
    run(players, &server, load.begin, load.end,
        [&](Thread& thread, int player) { return sit(thread, load, coming * player / players); });
    // Only after run, because the connections use it.
    SSL_CTX_free(load.tls);
}
