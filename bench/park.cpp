// The processor's time for a frame of the built park, as a shortstop and as the camera in the stands see it. Like bench/render.cpp
// it tells Mesa's driver to do nothing.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

namespace {

void park_frame(benchmark::State& state) {
    static const auto context = OffscreenContext::create();
    static const auto renderer = context ? Renderer::create() : nullptr;
    if (!renderer) return state.SkipWithError("no OpenGL");
    files::set_resource_root(SOURCE_DIR);
    Tree tree;
    View& view = tree.root().make<View>("Window");
    view.size = {1600, 900};
    Stadium& stadium = view.make<Stadium>("Stadium");
    for (int frame = 0; frame < 600 && !stadium.runtime_ready; ++frame) tree.frame(1 / 60.0);
    stadium.goto_view(int(state.range(0)));
    tree.frame(1 / 60.0);
    renderer->draw(view);
    for (auto _ : state) renderer->draw(view);
    state.counters["draws"] = renderer->counts().draws;
    state.counters["triangles"] = renderer->counts().triangles;
}
BENCHMARK(park_frame)->Arg(0)->Arg(3)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    setenv("GALLIUM_NOOP", "1", 0);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
