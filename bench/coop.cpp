// What a match of two people costs: the pitcher's device takes a picture eleven times a second, within 1 ms and 15 KB;
// the catcher's reads it and leads everybody into it, for less than it would take to play the match.
#include <benchmark/benchmark.h>

#include "scripts/coop/match_replica.h"
#include "tests/support/bare_match.h"

namespace {

void play(DemoMatch& match) {
    if (!match.active || match.phase == MatchPhase::finished) {
        match.seed = 1;
        match.start_match("");
    }
    match.advance(1.0 / 60);
}

void taking_a_picture(benchmark::State& state) {
    BareMatch bare;
    size_t largest = 0;
    for (auto _ : state) {
        state.PauseTiming();
        for (int i = 0; i < 30; ++i) play(bare.match());
        state.ResumeTiming();
        largest = std::max(largest, encode(capture(bare.match())).size());
    }
    state.counters["KB"] = double(largest) / 1000;
}
BENCHMARK(taking_a_picture)->Unit(benchmark::kMicrosecond)->Iterations(2000);

void reading_a_picture(benchmark::State& state) {
    BareMatch bare;
    for (int i = 0; i < 1500; ++i) play(bare.match());
    const std::string text = encode(capture(bare.match()));
    for (auto _ : state) benchmark::DoNotOptimize(decode_snapshot(text));
}
BENCHMARK(reading_a_picture)->Unit(benchmark::kMicrosecond);

void showing_a_step(benchmark::State& state) {
    BareMatch bare;
    for (int i = 0; i < 1500; ++i) play(bare.match());
    MatchReplica replica(bare.match());
    replica.take(capture(bare.match()));
    for (auto _ : state) replica.advance(1.0 / 60);
}
BENCHMARK(showing_a_step)->Unit(benchmark::kMicrosecond);

void playing_a_step(benchmark::State& state) {
    BareMatch bare;
    for (auto _ : state) play(bare.match());
}
BENCHMARK(playing_a_step)->Unit(benchmark::kMicrosecond)->Iterations(20000);

}  // namespace

BENCHMARK_MAIN();
