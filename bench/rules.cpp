// Speed of what decides a ball and a ballgame. Items a second: sub-steps of 1/240 s, look-aheads, facts.
#include <benchmark/benchmark.h>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/referee/match_rules.h"

using engine::DVec3;

namespace {

// Balls of all kinds: a fly to the wall, a grounder that rolls out, a pop-up behind the plate, a long one under the
// roof.
const DVec3 BATTED[] = {{5, 22, -39}, {-8, 2, -28}, {6, 26, 4}, {0, 35, -35}};

void ball_flight(benchmark::State& state, const char* park) {
    ball_physics::configure_stadium(park);
    int64_t steps = 0;
    for (auto _ : state) {
        for (const DVec3& velocity : BATTED) {
            BallState ball = ball_physics::make_state({0, 1, 0}, velocity);
            for (int i = 0; i < 120 && !ball.stopped; ++i, steps += 8) ball_physics::step(ball, 1.0 / 30.0);
            benchmark::DoNotOptimize(ball);
        }
    }
    state.SetItemsProcessed(steps);
}
BENCHMARK_CAPTURE(ball_flight, classic, "classic");
BENCHMARK_CAPTURE(ball_flight, dome, "dome");

// What the defence does to see where a ball goes: 5 s in steps of 1/60 s.
void fielding_look_ahead(benchmark::State& state) {
    ball_physics::configure_stadium("classic");
    const BallState struck = ball_physics::make_state({0, 1, 0}, BATTED[0]);
    for (auto _ : state) {
        BallState ball = struck;
        for (int i = 0; i < 300; ++i) {
            ball_physics::step(ball, 1.0 / 60.0);
            benchmark::DoNotOptimize(ball.p);
        }
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(fielding_look_ahead);

void pitch_aim(benchmark::State& state) {
    for (auto _ : state) {
        benchmark::DoNotOptimize(pitch_physics::aim_velocity({-0.5, 1.8, -16.9}, {0.1, 0.8, 0}, 36.0, 0));
    }
}
BENCHMARK(pitch_aim);

// Runners on, a ground ball, everyone moves up: each fact with its answer and its place in the log.
void rules_event(benchmark::State& state) {
    MatchRules rules;
    int64_t facts = 0;
    for (auto _ : state) {
        if (rules.outs >= 2) rules.reset();
        rules.begin_pitch();
        const int batter = rules.start_live_ball();
        const std::array<int, 3> on = rules.bases;
        for (int base = 3; base >= 1; --base) {
            const int id = on[size_t(base) - 1];
            if (id < 0) continue;
            rules.leave_base(id, 1.0);
            benchmark::DoNotOptimize(rules.touch_base(id, base + 1, 2.0));
            facts += 2;
        }
        benchmark::DoNotOptimize(rules.touch_base(batter, 1, 3.0));
        benchmark::DoNotOptimize(rules.end_play());
        facts += 4;
    }
    state.SetItemsProcessed(facts);
}
BENCHMARK(rules_event);

}  // namespace

BENCHMARK_MAIN();
