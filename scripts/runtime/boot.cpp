#include "scripts/runtime/boot.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/app/preload.h"
#include "engine/io/json.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/platform/game_keys.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/menu_music.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/runtime/content_installer.h"
#include "scripts/runtime/loading_screen.h"
#include "scripts/runtime/read_stadium.h"
#include "scripts/runtime/scripted_runs.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

// The window stays while a change of park starts everything anew.
static Device::WindowMode window_mode = Device::WindowMode::window;

static void show_window(Device::WindowMode mode) {
    window_mode = mode;
    if (device().set_window_mode) device().set_window_mode(mode);
}

// Whether already the lobby shows what a browser brings later: the player's own things, or letters of far more kinds.
static bool lobby_needs_all() {
    if (scripted_runs::wanted()) return true;  // which play at once
    if (i18n::in_chinese_characters()) return true;
    std::string text;
    if (files::read_text(files::user_path("demo_profile.json"), text) != Error::ok) return false;
    const Json saved = json::parse(text).value_or(Json()), first = ProfileRecord().to_json();
    constexpr std::array LOOKS{"equipped_bat",      "equipped_glove", "equipped_gear",     "equipped_skin",
                               "custom_appearance", "stadium_id",     "selected_character"};
    return std::ranges::any_of(LOOKS, [&](const char* look) {
        const Json& now = json::at(saved, look);
        return !now.is_null() && now != first[look];
    });
}

std::string Boot::no_picture() {
    if (!files::resource_exists("assets/locale/strings.json")) {
        return "게임 파일이 없습니다. 압축을 모두 풀고 그 폴더에서 실행해 주세요.\n\n"
               "The game's files are missing. Please unpack all of them, and start the game in their folder.";
    }
    i18n::setup();
    return i18n::translated("이 컴퓨터에서는 게임 화면을 그릴 수 없습니다. OpenGL 3.3이 필요합니다.\n"
                            "그래픽 드라이버를 업데이트한 뒤 다시 실행해 주세요.");
}

Boot::Boot() : Node("Boot") { set_input(true); }

void Boot::on_enter_tree() { run(_start()); }
void Boot::on_exit_tree() {
    zentrofal_equipment::let_gloves_wait(false);
    i18n::shutdown();
}

Task<void> Boot::_start() {
    i18n::setup();
    static bool first_start = true;  // a change of park starts again from here
    if (std::exchange(first_start, false) && device().build == Device::Build::windows && !device().editor) {
        show_window(Device::WindowMode::full_screen);
    }
    music = &make<MenuMusic>("MenuMusic");
    screen = &make<LoadingScreen>("LoadingScreen");
    co_await tree()->next_frame();
    co_await _install_content();
    co_await tree()->next_frame();
    if (!arrival::whole() && lobby_needs_all()) co_await _rest_arrives();
    const bool loaded = co_await _load_resources();
    if (!loaded) {
        screen->show_error();
        co_return;
    }
    screen->set_progress(0.3);

    zentrofal_equipment::let_gloves_wait(true);
    auto root = std::make_unique<Stadium>();
    stadium = root.get();
    music->bind_stadium(read_stadium(*stadium));
    add(std::move(root));
    if (!stadium->runtime_ready) co_await stadium->runtime_prepared.next();
    screen->set_progress(1.0);
    co_await tree()->next_frame();
    screen->free();
    screen = nullptr;
    music->booting = false;
    Preload::give_back_memory();
    run(_read_the_rest());
}

// Over the lobby, as long as he does not go back.
void Boot::_show_waiting(bool on) {
    if (on == (screen != nullptr)) return;
    if (on) {
        screen = &make<LoadingScreen>("LoadingScreen");
        screen->offer_way_back().pressed.connect(*this, [this] { stadium->routes.back(); });
    } else {
        std::exchange(screen, nullptr)->free();
    }
}

// In a browser. Who wants to see some of it meanwhile waits before the loading screen.
Task<void> Boot::_rest_arrives() {
    std::optional<Preload> park;
    const auto is_read = [&] {
        if (!_park_read && !park) park.emplace(Preload::read_list("scenes/park"));
        return _park_read = _park_read || park->go_on();
    };
    const double room = screen ? 0.25 : 1;  // of its gauge
    while (!arrival::whole() || !is_read() || !arrival::tell_whole()) {
        const arrival::State rest = arrival::now();
        if (stadium) _show_waiting(arrival::player_waits());
        if (screen) screen->show_download(rest.share * room, rest.interrupted);
        co_await tree()->next_frame();
    }
}

// What the lobby does not show, while he looks at it; who leaves at once waits for what he needs.
Task<void> Boot::_read_the_rest() {
    co_await _rest_arrives();
    if (screen) {
        co_await tree()->next_frame();
        _show_waiting(false);
    }
    Preload rest(Preload::read_list("scenes/later"));
    while (!rest.go_on() && stadium->demo_menu && stadium->demo_menu->visible()) co_await tree()->next_frame();
    zentrofal_equipment::let_gloves_wait(false);
}

Task<void> Boot::_install_content() {
    static bool done = false;  // checked once a run
    const auto manifest = json::parse(files::read_resource_text("assets/content_manifest.json").value_or(""));
    if (done || !manifest || !json::is_true(json::at(*manifest, "required"))) co_return;
    auto& installer = make<ContentInstaller>("ContentInstaller");
    bool finished = false;  // it may be there before we wait
    installer.finished.connect(*this, [&finished] { finished = true; });
    installer.begin(*manifest);
    while (!finished) co_await tree()->next_frame();
    installer.free();
    done = true;
}

Task<bool> Boot::_load_resources() {
    std::vector<std::string> names = Preload::read_list("scenes/main");
    if (names.empty()) co_return false;
    if (!_park_read && arrival::whole()) {
        for (std::string& name : Preload::read_list("scenes/park")) names.push_back(std::move(name));
        _park_read = true;
    }
    Preload resources(names);
    while (!resources.go_on()) {
        screen->set_progress(resources.fraction() * 0.3);
        co_await tree()->next_frame();
    }
    co_return !resources.lacks_needed();
}

void Boot::input(InputEvent& event) {
    if (!device().is_desktop() || event.kind != InputEvent::Kind::key || !event.pressed || event.repeat) return;
    if (event.key != game_keys::of(GameKey::full_screen) && !(event.key == Key::enter && event.alt)) return;
    using Mode = Device::WindowMode;
    const bool full = window_mode == Mode::full_screen || window_mode == Mode::exclusive;
    show_window(full ? Mode::maximised : Mode::full_screen);
    event.handled = true;
}
