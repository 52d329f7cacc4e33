// Speed of bringing a team to the field: nine bodies made and dressed, and put into the other team's colours and back.
#include <benchmark/benchmark.h>

#include <set>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/defence/match_fielder.h"
#include "scripts/players/team_appearance.h"

using namespace engine;

namespace {

struct Team {
    Team() {
        files::set_resource_root(SOURCE_DIR);
        for (int slot = 0; slot < 9; ++slot) players.push_back(&tree.root().make<MatchFielder>("Fielder", slot));
    }
    Tree tree;
    std::vector<MatchFielder*> players;
};

// The first team loads and makes what all later ones share.
void first_team(benchmark::State& state) {
    for (auto _ : state) Team();
}
BENCHMARK(first_team)->Iterations(1)->Unit(benchmark::kMillisecond);

void next_team(benchmark::State& state) {
    for (auto _ : state) Team();
}
BENCHMARK(next_team)->Unit(benchmark::kMillisecond);

void change_sides(benchmark::State& state) {
    Team team;
    bool red = false;
    for (auto _ : state) {
        red = !red;
        for (MatchFielder* player : team.players) team_appearance::apply(player, red);
    }
    // What nine show beyond what one does: only gloves may differ.
    std::set<const void*> meshes, materials;
    const auto count = [&](const MatchFielder& player) {
        for (const MeshInstance* mesh : player.all<MeshInstance>()) {
            if (!mesh->mesh || !mesh->visible_in_tree()) continue;
            meshes.insert(mesh->mesh.get());
            for (size_t i = 0; i < mesh->mesh->surfaces.size(); ++i) materials.insert(mesh->active_material(int(i)).get());
        }
    };
    count(*team.players.front());
    state.counters["meshes_of_one"] = double(meshes.size());
    state.counters["materials_of_one"] = double(materials.size());
    for (const MatchFielder* player : team.players) count(*player);
    state.counters["meshes_of_nine"] = double(meshes.size());
    state.counters["materials_of_nine"] = double(materials.size());
}
BENCHMARK(change_sides)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
