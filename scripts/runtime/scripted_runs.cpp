#include "runtime/scripted_runs.h"

#include <array>

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "runtime/stadium.h"

using namespace engine;

namespace scripted_runs {

namespace {

// Eye and what it looks at, world frame.
struct Shot {
    const char* name;
    int view;  // preset, or -1: from eye to target
    Vec3 eye, target;
};

std::vector<Shot> park_shots(const Stadium& stadium) {
    constexpr float EYE = 1.7f, BASE = 19.397353f;
    return {{"overview", 3, {}, {}},
            {"shortstop", 0, {}, {}},
            {"home", 1, {}, {}},
            {"outfield", 2, {}, {}},
            {"first_base", -1, {23.5f, EYE, -BASE}, {0, 0.4f, -BASE}},
            {"third_base", -1, {-23.5f, EYE, -BASE}, {0, 0.4f, -BASE}},
            {"base_detail", -1, {20.1f, EYE, -18.8f}, {19.397f, 0.04f, -19.397f}},
            {"grass_detail", -1, {0, EYE, -11}, {0, 0, -13}},
            {"home_detail", -1, {0, EYE, 2}, {0, 0, -0.6f}},
            {"fence_detail", -1, stadium._edge(25, -6, EYE), stadium._edge(37, 0, 6)}};
}

Task<void> capture(Stadium& stadium, std::filesystem::path folder) {
    files::make_folders(folder);
    for (const Shot& shot : park_shots(stadium)) {
        if (shot.view >= 0) {
            stadium.goto_view(shot.view);
        } else {
            stadium.character_camera->set_position(shot.eye);
            stadium.character_camera->look_at(shot.target);
        }
        co_await stadium.tree()->wait_frames(2);
        co_await stadium.tree()->next_drawn();
        const Error saved = Application::current()->screenshot().save_png(folder / (std::string(shot.name) + ".png"));
        log_info(format("CAPTURE %s %d", shot.name, int(saved)));
    }
    log_info(format("CAPTURE_DONE seats=%d crowd=%d", stadium.seat_count, stadium.crowd_count));
    device().quit(0);
}

Task<void> smoke(Stadium& stadium) {
    co_await stadium.tree()->wait_ticks(12);
    const auto near = [](double value, double wanted, double by) { return std::abs(value - wanted) <= by; };
    const std::array<std::pair<const char*, bool>, 5> checks{
        {{"base path", near(Ballpark::BASE_PATH, 27.432, 0.001)},
         {"centre field", near(stadium._radius(0), 122, 0.01)},
         {"foul lines", near(stadium._radius(45), 100, 0.01)},
         {"seats", stadium.seat_count > 5000},
         {"crowd", stadium.crowd_count > 100}}};
    int failed = 0;
    for (const auto& [name, holds] : checks) {
        if (holds) continue;
        log_error(std::string("smoke test: ") + name);
        ++failed;
    }
    if (failed == 0) {
        log_info(format("STADIUM_SMOKE_OK seats=%d crowd=%d static_triangles=%d", stadium.seat_count, stadium.crowd_count,
                        stadium.static_triangles));
    }
    device().quit(failed ? 1 : 0);
}

}  // namespace

bool wanted() { return command_line().has("--smoke") || !command_line().value("--capture-dir").empty(); }

Task<void> run(Stadium& stadium) {
    const std::string folder = command_line().value("--capture-dir");
    if (command_line().has("--smoke")) {
        co_await smoke(stadium);
    } else if (!folder.empty()) {
        co_await capture(stadium, folder);
    }
}

}  // namespace scripted_runs
