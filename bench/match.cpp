// Speed of a match without its picture: the defence in a play, one step an item. A whole match step has 250 us, for
// eighteen of them may run in one tick.
#include <benchmark/benchmark.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/match/match_recorder.h"
#include "support/checkout.h"
#include "tests/support/bare_match.h"
#include "tests/support/live_play.h"

using namespace engine;

namespace {

struct Field {
    Field() : play((files::set_resource_root(checkout::folder()), tree.root())) {}
    Tree tree;
    LivePlay play;
};

// Whole matches between computers: everybody, whatever the phase.
void match_step(benchmark::State& state) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    for (auto _ : state) {
        if (!match.active || match.phase == MatchPhase::finished) {
            match.seed = 1;
            match.start_match("");
        }
        match.advance(1.0 / 60);
    }
}
BENCHMARK(match_step)->Unit(benchmark::kMicrosecond)->MinTime(3);

// A grounder, a pop-up, a fly, a ball into the gap.
const DVec3 HITS[] = {{-12, 0.5, -24}, {6, 20, -9}, {16, 24, -28}, {12, 12, -38}};

// Nine fielders and a runner, from the hit until the ball is held.
void fielding_a_ball(benchmark::State& state) {
    Field field;
    size_t next = 0;
    for (auto _ : state) {
        if (field.play.field.play.possession >= 0 || field.play.field.play.age > 9 || next == 0) {
            state.PauseTiming();
            field.play.hit(HITS[next++ % std::size(HITS)]);
            state.ResumeTiming();
        }
        field.play.step(1.0 / 60);
    }
}
BENCHMARK(fielding_a_ball)->Unit(benchmark::kMicrosecond);

// Who goes for it: made five times a second.
void fielding_plan(benchmark::State& state) {
    Field field;
    field.play.hit(HITS[state.range(0)]);
    const BallState ball = field.play.scene.active_ball->state;
    for (auto _ : state) benchmark::DoNotOptimize(field.play.field.plan.choose(ball, {}));
}
BENCHMARK(fielding_plan)->DenseRange(0, 3)->Unit(benchmark::kMicrosecond);

// A step's share of what the replay costs while a ball is live: 24 samples a second, everybody on the field.
void recording_a_play(benchmark::State& state) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("SS");
    while (match.phase != MatchPhase::live) match.advance(1.0 / 60);
    match.recorder->begin_play();
    for (auto _ : state) {
        match.age += 1.0 / 60;
        match.recorder->advance(1.0 / 60);
    }
}
BENCHMARK(recording_a_play)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
