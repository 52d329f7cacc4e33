// Speed of bringing a team to the field: nine bodies made and dressed, and put into the other team's colours and back.
#include <benchmark/benchmark.h>

#include <chrono>
#include <set>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/model.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_fielder.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/team_appearance.h"
#include "scripts/profile/shop_catalog.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// The tree owns the nine fielders, for slots 0 to 8; players only points to them. Making a Team is
// itself what the first two benchmarks time.
struct Team {
    Team() {
        files::set_resource_root(checkout::folder());
        for (int slot = 0; slot < 9; ++slot) players.push_back(&tree.root().make<MatchFielder>("Fielder", slot));
    }
    Tree tree;
    std::vector<MatchFielder*> players;
};

// The first team loads and makes what all later ones share.
void first_team(benchmark::State& state) {
    // The Team is a temporary, so taking it down again is part of the time as well.
    for (auto _ : state) Team();
}
// One iteration only, and registered before the others: benchmarks run in this order, and a team
// made earlier in the process would already have loaded the shared things.
BENCHMARK(first_team)->Iterations(1)->Unit(benchmark::kMillisecond);

void next_team(benchmark::State& state) {
    for (auto _ : state) Team();
}
BENCHMARK(next_team)->Unit(benchmark::kMillisecond);

void change_sides(benchmark::State& state) {
    Team team;
    bool red = false;
    for (auto _ : state) {
        // Flips each time, so that every iteration asks for colours other than those worn and
        // never for the same ones again.
        red = !red;
        for (MatchFielder* player : team.players) team_appearance::apply(player, red);
    }
    // What nine show beyond what one does: only gloves may differ.
    std::set<const void*> meshes, materials;
    // The sets hold addresses, so a mesh or material used by several bodies counts once. Meshes
    // that are hidden, themselves or through a parent, are left out.
    const auto count = [&](const MatchFielder& player) {
        for (const MeshInstance* mesh : player.all<MeshInstance>()) {
            if (!mesh->mesh || !mesh->visible_in_tree()) continue;
            meshes.insert(mesh->mesh.get());
            for (size_t i = 0; i < mesh->mesh->surfaces.size(); ++i)
                materials.insert(mesh->active_material(int(i)).get());
        }
    };
    // The first player is counted alone and the sizes noted before the others join the same sets.
    // Counting him again below adds nothing. If one showed 10 meshes and each of the other eight
    // differed in a single one, nine would show 18.
    count(*team.players.front());
    state.counters["meshes_of_one"] = double(meshes.size());
    state.counters["materials_of_one"] = double(materials.size());
    for (const MatchFielder* player : team.players) count(*player);
    state.counters["meshes_of_nine"] = double(meshes.size());
    state.counters["materials_of_nine"] = double(materials.size());
}
BENCHMARK(change_sides)->Unit(benchmark::kMicrosecond);

// Another build for a whole body: at once, and the longest of the slices that a frame is asked for.
struct Built {
    // Prepares the jobs outside the timed loops, with every measure at 1, so that the two
    // benchmarks below time only the building.
    Built() {
        files::set_resource_root(checkout::folder());
        model = models::instance("assets/player/fielder.glb");
        character_appearance::Measures most;
        most.fill(1);
        for (const MeshInstance* mesh : model->all<MeshInstance>()) prepare(jobs, body_sculpt::part(*mesh), most);
    }
    std::unique_ptr<Node3D> model;
    std::vector<body_sculpt::Job> jobs;
};

void build_at_once(benchmark::State& state) {
    const Built body;
    for (auto _ : state) benchmark::DoNotOptimize(body_sculpt::build(body.jobs));
}
BENCHMARK(build_at_once)->Unit(benchmark::kMillisecond);

void longest_slice(benchmark::State& state) {
    const Built body;
    for (auto _ : state) {
        // Slices are used up by stepping, so each iteration needs new ones; the jobs are only
        // read.
        body_sculpt::Slices slices(body.jobs);
        double longest = 0;
        for (bool done = false; !done;) {
            const auto start = std::chrono::steady_clock::now();
            done = slices.step();
            const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
            longest = std::max(longest, taken.count());
        }
        // Reports the longest step and not their sum: steps of 2, 5 and 3 ms count as 5 ms, since
        // a frame has to bear one step and not the whole build.
        state.SetIterationTime(longest);
    }
}
// Without manual time the value set in the loop would be ignored and the whole build timed.
BENCHMARK(longest_slice)->UseManualTime()->Unit(benchmark::kMillisecond);

void dress_athlete(benchmark::State& state) {
    files::set_resource_root(checkout::folder());
    const auto model = models::instance("assets/player/fielder.glb");
    player_materials::apply(*model);
    // One iteration is two changes of shape. It ends with "normal", so the next one starts from
    // the same body.
    for (auto _ : state) {
        character_shape::apply(model.get(), "custom:power_slugger");
        character_shape::apply(model.get(), "normal");
    }
}
// The same function is registered twice. This single run must stay first, for it alone meets what
// later runs may find already made.
BENCHMARK(dress_athlete)->Iterations(1)->Unit(benchmark::kMillisecond)->Name("dress_athlete, the first time");
BENCHMARK(dress_athlete)->Unit(benchmark::kMillisecond);

// A match begins: nine men, and the user's own as fielder, batter and runner in everything that can be bought.
void match_with_all_gear(benchmark::State& state) {
    // The const covers the Team and its list, not the fielders pointed to, so they can still be
    // dressed below.
    const Team team;
    Tree tree;
    Player& fielder = tree.root().make<Player>("Walker");
    BatterActor& batter = tree.root().make<BatterActor>("Batter");
    FpRunner& runner = tree.root().make<FpRunner>("Runner");
    GearLoadout all;
    // Items that aren't gear are passed over. Where several share a slot, each replaces the one
    // before, so the last in the catalogue is worn.
    for (const ShopItem& item : shop_catalog::items()) {
        if (shop_catalog::gear_slot(item.slot)) all[std::string(item.slot)] = item.id;
    }
    // Before the loop, so that the gear is already chosen when the shapes are applied.
    shop_catalog::activate_gear(all, {});
    bool red = false;
    for (auto _ : state) {
        red = !red;
        for (MatchFielder* player : team.players) team_appearance::apply(player, red);
        for (Node* own :
             {static_cast<Node*>(fielder.avatar()), static_cast<Node*>(&batter), static_cast<Node*>(runner.model)})
            character_shape::apply(own, "custom:normal");
    }
}
// Again the first run is registered ahead of the repeated one and kept to one iteration.
BENCHMARK(match_with_all_gear)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond)
    ->Name("match_with_all_gear, the first time");
BENCHMARK(match_with_all_gear)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
