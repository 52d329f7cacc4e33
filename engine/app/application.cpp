#include "engine/app/application.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <thread>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include "engine/app/window.h"
#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/os/device.h"
#include "engine/ui/ui.h"

namespace engine {

static Application* running = nullptr;
Application* Application::current() { return running; }

namespace {

// The nearest folder above the program that holds the resources.
std::filesystem::path find_resources() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    for (auto folder = program.parent_path(); !folder.empty(); folder = folder.parent_path()) {
        if (std::filesystem::exists(folder / "shaders", error) && std::filesystem::exists(folder / "assets", error))
            return folder;
        if (folder == folder.root_path()) break;
    }
    return std::filesystem::current_path(error);
}

std::filesystem::path user_folder(const std::string& name) {
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) return std::filesystem::path(data) / name;
    if (const char* home = std::getenv("HOME"); home && *home)
        return std::filesystem::path(home) / ".local/share" / name;
    return std::filesystem::temp_directory_path() / name;
}

std::string system_locale() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        const std::string locale = value ? std::string(value).substr(0, std::string(value).find('.')) : "";
        if (!locale.empty() && locale != "C" && locale != "POSIX") return locale;
    }
    return "ko_KR";  // the game's own
}

constexpr const char* SWITCHES = R"(
  --size=1600x900   pixels of the picture
  --offscreen       pictures without a window
  --headless        no graphics at all
  --fixed-fps=60    every frame is 1/60 s, however long it takes
  --es              OpenGL ES 3.0 instead of OpenGL 3.3
  --user-data=F     folder of the player's files
  --resources=F     folder that holds assets/ and shaders/
  --help            this text
)";

IVec2 parse_size(const std::string& text) {
    int width = 0, height = 0;
    if (std::sscanf(text.c_str(), "%dx%d", &width, &height) != 2) return {1600, 900};
    return {clamp(width, 64, 8192), clamp(height, 64, 8192)};
}

}  // namespace

int Application::run(int count, char** texts, const Options& options, const std::function<void(Application&)>& start) {
    const CommandLine& line = command_line() = CommandLine::parse(count, texts);
    if (line.engine_has("--help") || line.engine_has("-h") || line.has("--help")) {
        std::printf("%s\n%s%s", options.title.c_str(), SWITCHES, options.help.c_str());
        return 0;
    }
    Device& record = device();
    const Device before = record;  // the window's and the loop's services end with them
    Application application;
#ifdef __GLIBC__
    // Large blocks go back to the system as soon as they are free: the loading threads' pictures would stay as holes.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
#endif
    application._options = options;
    application._start = start;
    const std::string resources = line.engine_value("--resources"), data = line.engine_value("--user-data");
    files::set_resource_root(resources.empty() ? find_resources() : std::filesystem::path(resources));
    files::set_user_root(data.empty() ? user_folder(options.data_name) : std::filesystem::path(data));
    std::signal(SIGXFSZ, SIG_IGN);  // a file that may not grow is one that could not be written
    if (const Error claimed = files::claim_user_root(); claimed != Error::ok) {
        log_warning("Nothing will be kept in " + files::user_root().string() + " (" + error_name(claimed) + ")");
    }

    const std::string fps = line.engine_value("--fixed-fps", line.engine_has("--fixed-fps") ? "60" : "");
    if (!fps.empty()) application._fixed_dt = 1.0 / clamp(std::atof(fps.c_str()), 1.0, 1000.0);
    const bool headless = line.engine_has("--headless"), offscreen = line.engine_has("--offscreen"),
               embedded = line.engine_has("--es");
    const IVec2 pixels = parse_size(line.engine_value("--size", "1600x900"));
    if (!headless) {
        application._window =
            offscreen ? Window::in_memory(pixels, embedded) : Window::on_screen(options, pixels, embedded);
        if (application._window) application._renderer = Renderer::create();
        if (!application._renderer) return record = before, 1;
    }
    record.headless = headless;
    record.locale = system_locale();
    record.renderer = application._renderer ? application._renderer->name() : "none";
    record.simple_renderer = application._renderer && application._renderer->embedded();
    record.quit = [&application](int exit_code) { application.quit(exit_code); };
    record.set_frame_cap = [&application](int rate) { application._frame_cap = rate; };
    record.set_physics_rate = [&application](int rate) { application._physics_rate = clamp(rate, 30, 240); };

    application._audio =
        AudioDevice::open(headless || offscreen ? AudioDevice::Output::memory : AudioDevice::Output::speakers);
    application._tree = std::make_unique<Tree>();
    running = &application;
    const auto fill = [&application] {
        application._view = &application._tree->root().make<View>("Window");
        application._view->update = View::Update::always;
        Ui::of(*application._tree);
        application._start(application);
    };
    application.set_size(headless ? pixels : application._window->pixels());
    fill();
    do {
        application._restarts = false;
        application.loop();
        if (application._restarts) {
            application._view->free();
            application._tree->paused = false;
            fill();
        }
    } while (application._restarts);
    application._tree.reset();
    running = nullptr;
    record = before;
    return application._exit_code;
}

void Application::set_size(IVec2 pixels) {
    const Vec2 size(pixels);
    const Vec2 per_base = size / _options.base_units;
    const Vec2 units = size / std::min(per_base.x, per_base.y);
    const bool changed = _tree->window_size != size || _tree->view_size != units;
    _tree->window_size = size;
    _tree->view_size = units;
    if (_view) {
        _view->size = pixels;
        _view->units = units;
    }
    if (changed) _tree->view_resized.emit();
}

void Application::loop() {
    double last = clocks::seconds(), owed = 0;
    _due = last;
    while (!_over && !_restarts) {
        const double now = clocks::seconds();
        // After a long halt (a sleeping laptop) the game goes on where it was.
        const double dt = _fixed_dt > 0 ? _fixed_dt : std::min(now - last, 0.25);
        last = now;
        if (_window) {
            _window->take_events(*this);
            set_size(_window->pixels());
        } else {
            set_size(IVec2(_tree->window_size));
        }
        owed += dt;
        const double tick = 1.0 / _physics_rate;
        for (int ticks = 0; owed >= tick - 1e-9 && ticks < 8; ++ticks) {
            owed -= tick;
            _tree->physics_tick(tick);
        }
        owed = clamp(owed, 0.0, tick);
        _tree->frame(dt);
        draw_now();
        _tree->drawn();
        if (_audio) {
            if (const Camera* camera = _view->camera()) _audio->set_listener(camera->eye());
            _audio->update(dt);
        }
        if (_fixed_dt == 0) wait_for_next(now);
    }
}

void Application::draw_now() {
    if (!_renderer) return;
    _renderer->draw_frame(*_view, _window->framebuffer());
    _window->show();
}

void Application::wait_for_next(double frame_start) {
    double rate = _window ? _frame_cap : std::max(_frame_cap, 60);
    // A screen that shows no more frames than wanted does the waiting itself. Where the driver does not wait for it,
    // this limit a little above the screen's own holds.
    const double screen = device().refresh_rate;
    if (_window && (rate <= 0 || rate >= screen - 1)) rate = screen * 1.05;
    _due = std::max(_due + 1.0 / rate, frame_start);  // a late frame does not make the next one early
    const double left = _due - clocks::seconds();
    if (left > 0) std::this_thread::sleep_for(std::chrono::duration<double>(left));
}

Image Application::screenshot() {
    return _renderer ? _renderer->read_framebuffer(_window->framebuffer(), _window->pixels()) : Image();
}

void Application::quit(int exit_code) {
    _exit_code = exit_code;
    _over = true;
}

void Application::restart() { _restarts = true; }

}  // namespace engine
