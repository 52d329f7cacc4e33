// Rooms of two at full rate against the real server.
// build/dev/bench/bench_relay [--rooms=1000] [--seconds=10] [--tls=0] [--port=N for one that runs already]
#include "room_load.h"

using namespace server_load;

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
