// From the press that leads to a page of the lobby, or to an item of its shop, until it can be drawn: models are read
// and dressed, the page is written. It has 50 ms.
#include <benchmark/benchmark.h>

#include "bench/processor_time.h"
#include "engine/io/files.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/profile/shop_catalog.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

// Members go in reverse order, so the folder is removed only after the tree and all in it are
// gone.
struct Game {
    TemporaryFolder files_of_a_new_player;
    Tree tree;
    View* view;
    Stadium* stadium;
    CanvasList list;

    Game() {
        files::set_resource_root(checkout::folder());
        // Set before the stadium is made, so that it finds them from its first frame on.
        device().headless = true;
        command_line().game = {"--skip-warmup"};
        Ui::of(tree);
        view = &tree.root().make<View>("Main");
        view->size = {1920, 1080};
        view->units = tree.view_size = {1600, 900};
        tree.window_size = {1920, 1080};
        stadium = &view->make<Stadium>("Stadium");
        while (!stadium->runtime_ready) frame();
        frame();
    }
    // One whole frame in the order tick, frame, canvas, drawn. It needs view to be set, and the
    // constructor already calls it while it waits for the stadium.
    void frame() {
        tree.physics_tick(1.0 / 60);
        tree.frame(1.0 / 60);
        list.clear();
        view->draw_canvas(*view, list);
        tree.drawn();
    }
    // Includes the frame after the press, so work that the press leaves to that frame is counted
    // too.
    double turn(const std::function<void()>& press) {  // s of the processor's time
        const double start = processor_time();
        press();
        frame();
        return processor_time() - start;
    }
};

void turn_pages(benchmark::State& state) {
    Game game;
    DemoMenu& menu = *game.stadium->demo_menu;
    double slowest = 0;
    std::string name;
    for (auto _ : state) {
        double worst = 0;
        // Keeps two records: worst is the slowest opening of this round, slowest that of all
        // rounds, together with its name.
        const auto open = [&](std::string_view what, const std::function<void()>& press) {
            const double taken = game.turn(press);
            worst = std::max(worst, taken);
            if (taken > slowest) slowest = taken, name = what;
        };
        // Pages come before the items, so in the first round an item isn't charged for what a page
        // has already loaded.
        for (const LobbyPage& page : LOBBY_PAGES) open(page.id, [&] { menu.open_page(page); });
        for (const ShopItem& item : shop_catalog::items())
            open(item.id, [&] { lobby_pages::open_shop(menu, item.category, "all", item.id); });
        // A round counts as its slowest opening, not as the sum: 12, 47 and 30 ms give 47.
        state.SetIterationTime(worst);
    }
    state.counters["slowest_ms"] = slowest * 1000;
    state.SetLabel(name);
}
// Has to stay ahead of the 20 rounds below: those make a new Game, but run in the same process and
// may find things loaded.
BENCHMARK(turn_pages)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond)->Name("first time");
BENCHMARK(turn_pages)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond)->Name("worst of each round");

}  // namespace

BENCHMARK_MAIN();
