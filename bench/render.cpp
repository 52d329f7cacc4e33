// The processor's time for a frame of a full park. The driver is told to do nothing, as far as Mesa can be told: what
// remains is ours and the thin layer below the calls.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "engine/core/random.h"
#include "engine/render/draw_list.h"
#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "engine/visual/model.h"
#include "support/checkout.h"

using namespace engine;

namespace {

std::shared_ptr<Mesh> seat() {
    Surface surface = shapes::box({0.44f, 0.06f, 0.42f});
    surface.append(shapes::box({0.44f, 0.4f, 0.05f}), Transform(Vec3(0, 0.2f, 0.2f)));
    surface.material = std::make_shared<StandardMaterial>();
    return Mesh::of(std::move(surface));
}

struct Park {
    Tree tree;
    View& view = tree.root().make<View>("View");
    std::vector<AnimationPlayer*> players;

    explicit Park(int bodies) {
        files::set_resource_root(checkout::folder());
        view.size = {1920, 1080};
        view.samples = 2;
        Environment& air = view.make<Environment>("Air");
        air.background = Environment::Background::sky;
        Light& sun = view.make<Light>("Sun");
        sun.set_rotation({-0.85f, -0.56f, 0});
        sun.shadows = true;
        // 20,000 seats in chunks of 384 round the field.
        const auto form = seat();
        for (int chunk = 0; chunk < 52; ++chunk) {
            MultiMesh& seats = view.make<MultiMesh>("Seats");
            seats.mesh = form;
            std::vector<MultiMesh::Instance> places;
            const double angle = TAU * chunk / 52;
            for (int i = 0; i < 384; ++i) {
                const double away = 60 + i / 24 * 0.8, turn = angle + i % 24 * 0.009;
                places.push_back({{turn_y(turn), Vec3(float(std::sin(turn) * away), float(i / 24) * 0.4f,
                                                      float(std::cos(turn) * away))},
                                  Vec4(1.0f),
                                  Vec4(0.0f)});
            }
            seats.set_instances(std::move(places));
        }
        for (int i = 0; i < 120; ++i) {
            Surface wall = shapes::box({6, 3, 0.5f});
            wall.material = std::make_shared<StandardMaterial>();
            MeshInstance& part = view.make<MeshInstance>("Wall", Mesh::of(std::move(wall)));
            part.set_transform({turn_y(TAU * i / 120),
                                Vec3(float(std::sin(TAU * i / 120) * 55), 1.5f, float(std::cos(TAU * i / 120) * 55))});
        }
        for (int i = 0; i < bodies; ++i) {
            auto body = models::instance("assets/player/fielder.glb");
            if (!body) break;
            body->set_position({float(i % 5) * 6 - 12, 0, -8 - float(i / 5) * 12});
            Node3D& added = view.add(std::move(body));
            players.push_back(added.find_first<AnimationPlayer>());
            players.back()->play("Run");
            players.back()->seek(0.05 * i);
        }
        Camera& camera = view.make<Camera>("Camera");
        camera.set_position({0, 1.7f, 4});
        camera.look_at({0, 1.5f, -20});
        camera.make_current();
    }
};

void whole_frame(benchmark::State& state) {
    Park park(int(state.range(0)));
    static const auto context = OffscreenContext::create();
    static const auto renderer = context ? Renderer::create(false) : nullptr;
    if (!renderer) return state.SkipWithError("no OpenGL");
    renderer->draw(park.view);
    for (auto _ : state) {
        state.PauseTiming();
        for (AnimationPlayer* player : park.players) player->advance(1 / 60.0);
        state.ResumeTiming();
        renderer->draw(park.view);
    }
    state.counters["draws"] = renderer->counts().draws;
    state.counters["seen"] = renderer->counts().seen;
}
BENCHMARK(whole_frame)->Arg(0)->Arg(14)->Unit(benchmark::kMillisecond);

// Finding, culling, posing and sorting, without any OpenGL.
void draw_list(benchmark::State& state) {
    Park park(int(state.range(0)));
    FormFacts forms;
    for (auto _ : state) {
        state.PauseTiming();
        for (AnimationPlayer* player : park.players) player->advance(1 / 60.0);
        state.ResumeTiming();
        const WorldContents world = WorldContents::of(park.view.world());
        const DrawList list(world, *park.view.camera(), park.view.size, true, ~0u, 42, forms);
        benchmark::DoNotOptimize(list.solid.data());
    }
}
BENCHMARK(draw_list)->Arg(0)->Arg(14)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    setenv("GALLIUM_NOOP", "1", 0);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
