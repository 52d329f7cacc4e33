// The screen of a match, while one is played: facts read, buttons set, everything painted anew and turned into
// triangles, as in every frame. It has 500 us and 12 draws.
#include <benchmark/benchmark.h>

#include "bench/processor_time.h"
#include "engine/io/files.h"
#include "engine/ui/controls.h"
#include "engine/ui/ui.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/scripted_player.h"
#include "support/checkout.h"
#include "tests/support/bare_match.h"

using namespace engine;

namespace {

void match_screen(benchmark::State& state, const char* position) {
    constexpr double DT = 1.0 / 60;
    files::set_resource_root(checkout::folder());
    Tree tree;
    View& view = tree.root().make<View>("Main");
    // 1920 pixels for 1600 units is 1.2 pixels a unit, and the same in height. The tree is given
    // the same two sizes as the view.
    view.size = {1920, 1080};
    view.units = tree.view_size = {1600, 900};
    tree.window_size = {1920, 1080};
    BareMatch bare(&view);
    DemoMatch& match = bare.match();
    const ControlPreferences preferences;
    auto& hud = view.make<CanvasLayer>("Layer", 7).add(std::make_unique<MatchHud>(&match, preferences));
    match.seed = 4;
    match.start_match(position);
    // The loop moves the match itself, one advance a frame.
    match.set_physics_steps(false);
    ScriptedPlayer player(match, 4, {});
    CanvasList list;
    size_t most_draws = 0;
    double late = 0;  // frames: letters that are drawn for the first time
    for (auto _ : state) {
        player.step(DT);
        match.advance(DT);
        // The clock starts after the player and the match have moved, so only the screen is timed:
        // its step, and the painting into the list.
        const double start = processor_time();
        hud.frame_step(DT);
        // The list is used again for each frame; left full, it would add up the batches and
        // vertices of all frames.
        list.clear();
        view.draw_canvas(view, list);
        const double taken = processor_time() - start;
        state.SetIterationTime(taken);
        // The comparison adds 1 or 0: a frame of 620 us counts, one of 480 us does not.
        late += taken > 500e-6;
        most_draws = std::max(most_draws, list.batches.size());
    }
    state.counters["most_draws"] = double(most_draws);
    state.counters["over_500us"] = late;
    // Of the last frame only, whereas most_draws is the highest of all frames.
    state.counters["vertices"] = double(list.vertices.size());
}
// 12000 frames of 1/60 s are 200 s of play.
BENCHMARK_CAPTURE(match_screen, short_stop, "SS")->UseManualTime()->Iterations(12000)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(match_screen, pitcher, "P")->UseManualTime()->Iterations(12000)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(match_screen, catcher, "C")->UseManualTime()->Iterations(12000)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
