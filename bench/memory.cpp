// How light the game is: what it has to read and how long it takes until the lobby shows, what it holds there, in a
// match that is played, in the lobby once more, and then all of it in another park.
// build/dev/bench/bench_memory [--size=1920x1080] [--position=SS] [--seconds=240] [--files]
// [--page=android]: with the quality of a browser's page on that system.
// As in the other measures the driver does nothing, but it does hold much. What the game itself holds tells a run with
// --headless; what lies on the card comes to that.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <mutex>
#include <utility>

#include "engine/app/application.h"
#include "engine/app/preload.h"
#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/scripted_player.h"
#include "scripts/runtime/boot.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

constexpr double MB = 1e6;

class ReadFiles {
public:
    ReadFiles() {
        files::resource_read = [this](std::string_view name, const Bytes& data) {
            const std::lock_guard lock(_mutex);
            _files.try_emplace(std::string(name), data.size());
        };
    }
    ~ReadFiles() { files::resource_read = {}; }
    // But for those that may come later. Packed: as they are sent.
    void tell(const std::vector<std::string>& later, bool each) {
        std::map<std::string, size_t> read;
        {
            const std::lock_guard lock(_mutex);
            read = _files;
        }
        for (const std::string& name : later) read.erase(name);
        double bytes = 0, packed = 0;
        for (const auto& [name, size] : read) {
            if (each) std::printf("%9zu  %s\n", size, name.c_str());
            bytes += double(size);
            Bytes file;
            if (files::read(files::resource_root() / name, file) == Error::ok) packed += double(gzip(file).size());
        }
        std::printf("read         %5.1f MB, %.1f packed\n", bytes / MB, packed / MB);
    }

private:
    std::mutex _mutex;
    std::map<std::string, size_t> _files;
};

double held(const std::string& what) {  // MB
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with(what)) return std::atof(line.c_str() + what.size()) * 1024 / MB;
    }
    return 0;
}

double on_card() {  // MB
    const Renderer* renderer = Application::current()->renderer();
    return renderer ? double(renderer->picture_bytes() + renderer->form_bytes() + renderer->target_bytes()) / MB : 0;
}

class Meter : public Node {
public:
    Meter(Boot& boot, ReadFiles& read) : Node("Meter"), _boot(boot), _read(read) {
        set_physics_steps(true);
        set_physics_priority(-1);  // before the match in each tick
    }
    void on_enter_tree() override { run(_measure()); }
    void physics_step(double dt) override {
        if (_player) _player->step(dt);
        _most_on_card = std::max(_most_on_card, on_card());
    }

private:
    void _tell(const char* when) {
        std::printf("%-12s %5.0f MB in the process (%.0f at most)", when, held("VmRSS:"), held("VmHWM:"));
        if (const Renderer* renderer = Application::current()->renderer())
            std::printf("; on the card %.0f MB of pictures, %.0f of forms, %.0f to draw into (%.0f at most since)",
                        double(renderer->picture_bytes()) / MB, double(renderer->form_bytes()) / MB,
                        double(renderer->target_bytes()) / MB, std::exchange(_most_on_card, 0));
        std::puts("");
        std::fflush(stdout);
    }
    Task<void> _measure() {
        const CommandLine& line = command_line();
        while (!_boot.stadium || !_boot.stadium->runtime_ready || _boot.screen) co_await tree()->next_drawn();
        co_await tree()->next_drawn();
        std::printf("lobby after  %5.1f s\n", clocks::seconds() - _start);
        _read.tell(Preload::read_list("scenes/later"), line.has("--files"));
        _tell("at once");
        for (int frame = 0; frame < 1800; ++frame) co_await tree()->next_drawn();
        _tell("lobby");

        Stadium& stadium = *_boot.stadium;
        DemoMatch& match = *stadium.demo_match;
        match.seed = 1;
        stadium.routes.go(destination::Match{line.value("--position", "SS")});
        _player = std::make_unique<ScriptedPlayer>(match, 1, ScriptedPlayer::Skill());
        const double seconds = std::atof(line.value("--seconds", "240").c_str());
        while (match.age < seconds && match.phase != MatchPhase::finished) {
            // The idle driver keeps a little of each draw: without this it would hold more than the game.
            Application::current()->view().draws_3d = _frame++ % 30 == 0;
            co_await tree()->next_drawn();
        }
        _tell("match");
        _read.tell({}, false);
        _player.reset();
        stadium.routes.home();
        for (int frame = 0; frame < 60; ++frame) co_await tree()->next_drawn();
        _tell("lobby again");
        if (stadium.stadium_id == OTHER_PARK) device().quit(0);
        else stadium.apply_stadium_selection(OTHER_PARK);  // everything begins anew, this too
    }

    static constexpr const char* OTHER_PARK = "dome";
    Boot& _boot;
    ReadFiles& _read;
    double _start = clocks::seconds();
    std::unique_ptr<ScriptedPlayer> _player;
    int _frame = 0;
    double _most_on_card = 0;  // MB, since it was told
};

}  // namespace

int main(int count, char** texts) {
    const std::vector<std::string> asked(texts + 1, texts + count);
    const bool headless = std::ranges::find(asked, "--headless") != asked.end();
    const auto size = std::ranges::find_if(asked, [](const std::string& text) { return text.starts_with("--size="); });
    setenv("GALLIUM_NOOP", "1", 0);
    const TemporaryFolder player;
    files::write_whole(files::user_path("demo_profile.json"),
                       json::write({{"version", 1}, {"player_name", "한결"}, {"team_name", "바람골"}}));
    std::vector<std::string> line{texts[0],
                                  headless ? "--headless" : "--offscreen",
                                  size == asked.end() ? "--size=1920x1080" : *size,
                                  "--fixed-fps=60",
                                  "--user-data=" + player.path.string(),
                                  "--",
                                  "--skip-warmup"};
    line.insert(line.end(), asked.begin(), asked.end());
    std::vector<char*> pointers;
    for (std::string& text : line) pointers.push_back(text.data());
    ReadFiles read;
    return Application::run(int(pointers.size()), pointers.data(), {}, [&](Application& application) {
        if (const std::string system = command_line().value("--page"); !system.empty()) {
            device().build = Device::Build::web;
            device().web_host = system;
            if (Renderer* renderer = application.renderer()) {
                renderer->set_picture_room(Renderer::PAGE_ROOM);
                renderer->set_live(true);
            }
        }
        Boot& boot = application.view().make<Boot>("Boot");
        application.view().add(std::make_unique<Meter>(boot, read));
    });
}
