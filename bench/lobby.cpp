// From the press that leads to a page of the lobby until that page can be drawn. It has 50 ms, models included.
#include <benchmark/benchmark.h>

#include <ctime>

#include <unistd.h>

#include "engine/app/preload.h"
#include "engine/io/files.h"
#include "engine/ui/ui.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/season_progress.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

double processor_time() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

struct Lobby {
    TemporaryFolder files_of_a_new_player;
    Tree tree;
    View& view = tree.root().make<View>("Main");
    DemoProfile profile;
    ControlPreferences preferences;
    SeasonProgress season;
    CareerProgress career;
    DemoMenu* menu = nullptr;
    CanvasList list;

    Lobby() {
        files::set_resource_root(SOURCE_DIR);
        const Preload resources(Preload::read_list("scenes/main"));  // as the game does behind its loading screen
        while (!resources.finished()) usleep(1000);
        Ui::of(tree);
        view.size = {1920, 1080};
        view.units = tree.view_size = {1600, 900};
        tree.window_size = {1920, 1080};
        view.draws_3d = false;
        auto& quality = view.add(std::make_unique<PerformanceProfile>(preferences));
        menu = &view.make<CanvasLayer>("DemoMenu", 12).add(std::make_unique<DemoMenu>(LobbyLinks{
            .profile = profile, .preferences = preferences, .quality = quality, .season = season, .career = career}));
        menu->show_home();
        frame();
    }
    void frame() {
        tree.frame(1.0 / 60);
        list.clear();
        view.draw_canvas(view, list);
        tree.drawn();
    }
    double turn(const std::function<void()>& press) {  // s of the processor's time
        const double start = processor_time();
        press();
        frame();
        return processor_time() - start;
    }
};

void turn_pages(benchmark::State& state) {
    Lobby lobby;
    double first = 0;
    std::string slowest;
    const auto open = [&](std::string_view name, const std::function<void()>& press) {
        const double taken = lobby.turn(press);
        if (taken > first) first = taken, slowest = name;
        return taken;
    };
    for (auto _ : state) {
        double worst = 0;
        for (const LobbyPage& page : LOBBY_PAGES) {
            worst = std::max(worst, open(page.id, [&] { lobby.menu->open_page(page.id); }));
        }
        for (const ShopItem& item : shop_catalog::ITEMS) {
            worst = std::max(worst, open(item.id, [&] { lobby_pages::open_shop(*lobby.menu, item.category, "all", item.id); }));
        }
        state.SetIterationTime(worst);
    }
    state.counters["slowest_ms"] = first * 1000;
    state.SetLabel(slowest);
}
BENCHMARK(turn_pages)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond)->Name("first time");
BENCHMARK(turn_pages)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond)->Name("worst of each round");

}  // namespace

BENCHMARK_MAIN();
