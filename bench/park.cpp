// The processor's time for a frame of each built park, as a shortstop, the batter, a centre fielder and the camera in
// the stands see it, and for one of a match. Like bench/render.cpp it tells Mesa's driver to do nothing.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>

#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "processor_time.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"

using namespace engine;

namespace {

Renderer* renderer() {
    static const auto context = OffscreenContext::create();
    static const auto made = context ? Renderer::create(false) : nullptr;
    return made.get();
}

Stadium& build(Tree& tree, View& window, std::string_view park) {
    files::set_resource_root(checkout::folder());
    files::set_user_root(std::filesystem::temp_directory_path() / "park_bench");
    files::write_whole(files::user_path("demo_profile.json"), json::write({{"version", 1}, {"stadium_id", park}}));
    command_line().game = {"--skip-warmup"};
    window.size = {1600, 900};
    Stadium& stadium = window.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) {
        tree.frame(1 / 60.0);
        tree.drawn();
    }
    return stadium;
}

void park_frame(benchmark::State& state, std::string_view park, int view) {
    Renderer* const painter = renderer();
    if (!painter) return state.SkipWithError("no OpenGL");
    Tree tree;
    View& window = tree.root().make<View>("Window");
    Stadium& stadium = build(tree, window, park);
    stadium.routes.empty_field();  // the lobby covers the park
    stadium.goto_view(view);
    tree.frame(1 / 60.0);
    painter->draw(window);
    for (auto _ : state) {
        tree.frame(1 / 60.0);
        painter->draw(window);
    }
    state.counters["draws"] = painter->counts().draws;
    state.counters["triangles"] = painter->counts().triangles;
}

// The first plates of a match, by a shortstop who only watches. Half of all frames take less than the counters tell.
void match_frame(benchmark::State& state) {
    Renderer* const painter = renderer();
    if (!painter) return state.SkipWithError("no OpenGL");
    Tree tree;
    View& window = tree.root().make<View>("Window");
    Stadium& stadium = build(tree, window, "classic");
    stadium.demo_match->seed = 1;
    stadium.routes.go(destination::Match{"SS"});
    stadium.demo_match->bench->auto_skip = false;  // one step a frame
    std::vector<double> steps, pictures;
    double draws = 0;
    for (auto _ : state) {
        const double began = processor_time();
        tree.physics_tick(1 / 60.0);
        tree.frame(1 / 60.0);
        const double stepped = processor_time();
        painter->draw(window);
        tree.drawn();
        steps.push_back(stepped - began);
        pictures.push_back(processor_time() - stepped);
        draws += painter->counts().draws;
    }
    const auto median = [](std::vector<double>& times) {
        std::ranges::nth_element(times, times.begin() + long(times.size() / 2));
        return times[times.size() / 2];
    };
    state.counters["step"] = median(steps);
    state.counters["picture"] = median(pictures);
    state.counters["draws"] = draws / double(pictures.size());
}

}  // namespace

int main(int argc, char** argv) {
    setenv("GALLIUM_NOOP", "1", 0);
    for (const std::string_view park : stadium_definitions::IDS) {
        const char* views[] = {"shortstop", "home", "outfield", "stands"};
        for (int view = 0; view < 4; ++view) {
            benchmark::RegisterBenchmark((std::string(park) + "/" + views[view]).c_str(), park_frame, park, view)
                ->Unit(benchmark::kMillisecond);
        }
    }
    benchmark::RegisterBenchmark("match", match_frame)->Unit(benchmark::kMillisecond)->Iterations(1800);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
