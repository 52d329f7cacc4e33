// The processor's time for a frame of each built park, as a shortstop, the batter, a centre fielder and the camera in
// the stands see it. Like bench/render.cpp it tells Mesa's driver to do nothing.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

namespace {

void park_frame(benchmark::State& state, std::string_view park, int view) {
    static const auto context = OffscreenContext::create();
    static const auto renderer = context ? Renderer::create() : nullptr;
    if (!renderer) return state.SkipWithError("no OpenGL");
    files::set_resource_root(SOURCE_DIR);
    files::set_user_root(std::filesystem::temp_directory_path() / "park_bench");
    files::write_whole(files::user_path("demo_profile.json"), json::write({{"version", 1}, {"stadium_id", park}}));
    command_line().game = {"--skip-warmup"};
    Tree tree;
    View& window = tree.root().make<View>("Window");
    window.size = {1600, 900};
    Stadium& stadium = window.make<Stadium>("Stadium");
    while (!stadium.runtime_ready) {
        tree.frame(1 / 60.0);
        tree.drawn();
    }
    stadium.routes.empty_field();  // the lobby covers the park
    stadium.goto_view(view);
    tree.frame(1 / 60.0);
    renderer->draw(window);
    for (auto _ : state) {
        tree.frame(1 / 60.0);
        renderer->draw(window);
    }
    state.counters["draws"] = renderer->counts().draws;
    state.counters["triangles"] = renderer->counts().triangles;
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
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
