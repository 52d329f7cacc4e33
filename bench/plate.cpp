// Speed of the batter's rig without a picture: one step of batter, pitcher, catcher and ball an item.
#include <benchmark/benchmark.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/practice/batting.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// Whole pitches, every other one swung at, and the time between them.
void plate_step(benchmark::State& state) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    Batting& rig = tree.root().make<Batting>("Batting");
    rig.start();
    rig.next_batter({.timed = state.range(0) == 1});
    int steps = 0, pitches = 0;
    for (auto _ : state) {
        if (steps % 240 == 0) rig.ready();
        if (steps++ % 240 == 60) {
            rig.throw_pitch({0, {0, 0.9}, 0.9});
            if (++pitches % 2) rig.pitch.swing_at = rig.pitch.arrival_clock - 0.133;
        }
        rig.advance(1.0 / 60);
    }
}
BENCHMARK(plate_step)->ArgName("person")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
