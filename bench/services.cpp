// How many players clubs and accounts bear: one request an item, answered by the service itself. What is written waits
// for the disk, so run it where the server will run; TMPDIR chooses the disk.
#include <benchmark/benchmark.h>

#include "server/club_api.h"
#include "server/club_lobby.h"
#include "tests/support/temporary_folder.h"

using namespace server;

namespace {

struct League {
    League() : api(folder.path, [this] { return now; }) {
        for (int i = 0; i < 200; ++i) {
            tokens.push_back(ask("", {{"op", "register"}, {"name", "선수"}})["token"]);
            if (i % 10) ask(tokens.back(), {{"op", "draft_enter"}});
            else ask(tokens.back(), {{"op", "club_create"}, {"name", std::to_string(i + 10)}});
        }
    }
    Json ask(const std::string& token, Json fields) {
        fields.update({{"protocol", 1}, {"token", token}});
        return api.answer({.method = "POST", .path = "/api/club", .body = std::move(fields)}).body;
    }
    TemporaryFolder folder;
    double now = 1'800'000'000;
    ClubApi api;
    std::vector<std::string> tokens;
};

void refreshed_club_page(benchmark::State& state) {
    League league;
    size_t next = 0;
    for (auto _ : state) {
        const std::string& token = league.tokens[next++ % league.tokens.size()];
        league.ask(token, {{"op", "me"}});
        league.ask(token, {{"op", "draft_list"}});
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(refreshed_club_page)->Unit(benchmark::kMicrosecond)->UseRealTime();

void reported_match(benchmark::State& state) {
    League league;
    size_t next = 0;
    const Json match = {{"op", "report_match"}, {"position", "SS"}, {"at_bats", 4}, {"hits", 2}, {"home_runs", 1},
                        {"win", true}, {"level", 3}};
    for (auto _ : state) {
        league.now += 1;
        league.ask(league.tokens[next++ % league.tokens.size()], match);
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(reported_match)->Unit(benchmark::kMicrosecond)->UseRealTime();

struct Line : LineClient {
    explicit Line(uint64_t number) : LineClient(number) {}
    void send(std::string_view) override {}
    size_t waiting() const override { return 0; }
    void close() override {}
};

void greeted_lobby_player(benchmark::State& state) {
    const TemporaryFolder folder;
    ClubLobby lobby(folder.path);
    uint64_t lines = 0;
    for (auto _ : state) {
        Line line(++lines);
        lobby.connected(line);
        lobby.line(line, R"({"op":"hello","protocol":1,"nickname":"선수","token":""})");
        lobby.closed(line);
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(greeted_lobby_player)->Unit(benchmark::kMicrosecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
