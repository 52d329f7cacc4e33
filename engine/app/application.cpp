/*
 * Runs the program from the command line to its exit code. open() sets up folders, window,
 * renderer, audio and tree in that order, and fill() lets the start function build the scene.
 * After that turn() is called again and again, by the loop in run() or by the host: it takes
 * events, runs physics ticks and the frame, draws, and returns how long to wait, or nothing once
 * quit() was called. The shared device record carries callbacks into the application, which is why
 * the destructor puts the former record back.
 */
#include "engine/app/application.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "engine/app/host.h"
#include "engine/app/window.h"
#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/os/device.h"
#include "engine/ui/ui.h"

namespace engine {

static Application* running = nullptr;
Application* Application::current() { return running; }

namespace {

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
    // "1280x720" is taken as it is, "1280" alone gives 1600 by 900, and "10x9000" is pulled to 64
    // by 8192.
    if (std::sscanf(text.c_str(), "%dx%d", &width, &height) != 2) return {1600, 900};
    return {clamp(width, 64, 8192), clamp(height, 64, 8192)};
}

// The nearest folder above the program that has them.
std::filesystem::path find_resources() {
    namespace fs = std::filesystem;
    std::error_code error;
    for (fs::path folder = host::program_folder(); !folder.empty(); folder = folder.parent_path()) {
        if (fs::exists(folder / "shaders", error) && fs::exists(folder / "assets", error)) return folder;
        // The parent of a root folder is the root itself, so without this the search would not end
        // where nothing is found.
        if (folder == folder.root_path()) break;
    }
    return fs::current_path(error);
}

}  // namespace

int Application::run(int count, char** texts, const Options& options, const std::function<void(Application&)>& start) {
    host::prepare();
    const CommandLine& line = command_line() = CommandLine::parse(count, texts);
    if (line.engine_has("--help") || line.engine_has("-h") || line.has("--help")) {
        std::printf("%s\n%s%s", options.title.c_str(), SWITCHES, options.help.c_str());
        return 0;
    }
    std::shared_ptr<Application> application(new Application(options, start));
    if (!application->open(line)) return 1;
    // Where the host drives the turns itself, its function holds a share of the application, which
    // therefore outlives this return.
    if (host::takes_over([application] { return application->turn(); })) return 0;
    while (const auto wait = application->turn()) {
        if (*wait > 0) std::this_thread::sleep_for(std::chrono::duration<double>(*wait));
    }
    const int exit_code = application->_exit_code;
    application.reset();  // its renderer may have something to tell yet
    const bool nobody_looks = line.engine_has("--offscreen") || line.engine_has("--headless");
    // A run without a window fails if errors were logged: exit code 0 becomes 1, so that a script
    // notices. An exit code other than 0 is passed on as it is.
    return exit_code == 0 && nobody_looks && errors_logged() > 0 ? 1 : exit_code;
}

Application::Application(Options options, std::function<void(Application&)> start)
    : _options(std::move(options)), _start(std::move(start)), _device_before(device()) {}

Application::~Application() {
    // The tree goes first, while the current application and the device record still stand for
    // nodes that use them as they are destroyed.
    _tree.reset();
    running = nullptr;
    device() = _device_before;
}

bool Application::open(const CommandLine& line) {
    const std::string resources = line.engine_value("--resources"), data = line.engine_value("--user-data");
    files::set_resource_root(resources.empty() ? find_resources() : files::path_of(resources));
    files::set_user_root(data.empty() ? host::user_folder(_options.data_name) : files::path_of(data));
    if (const Error claimed = host::claim_user_folder(); claimed != Error::ok) {
        log_warning("Nothing will be kept in " + files::user_root().string() + " (" + error_name(claimed) + ")");
    }

    const std::string fps = line.engine_value("--fixed-fps", line.engine_has("--fixed-fps") ? "60" : "");
    // 50 gives frames of 0.02 s, and the bare switch means 60. Text that is no number reads as 0
    // and is raised to 1, a frame of a whole second. A step above 0 also marks fixed time for
    // turn() and step().
    if (!fps.empty()) _fixed_dt = 1.0 / clamp(std::atof(fps.c_str()), 1.0, 1000.0);
    const bool headless = line.engine_has("--headless"), offscreen = line.engine_has("--offscreen"),
               embedded = line.engine_has("--es");
    const IVec2 pixels = parse_size(line.engine_value("--size", "1600x900"));
    Device& record = device();
    record.locale = host::locale();
    if (!headless) {
        if (!files::resource_exists("shaders/canvas.glsl")) {
            log_error("no picture: there are no shaders in " + files::resource_root().string());
        } else {
            _window = offscreen ? Window::in_memory(pixels, embedded) : Window::on_screen(_options, pixels, embedded);
        }
        if (_window) _renderer = Renderer::create(offscreen);
        // Missing shaders, a failed window and a failed renderer all end here, so the player is
        // told in one place.
        if (!_renderer) {
            _window.reset();
            if (!offscreen && _options.no_picture) Window::tell(_options.title, _options.no_picture());
            return false;
        }
    }
    record.headless = headless;
    if (_renderer) _renderer->set_live(!offscreen);
    if (_renderer && record.is_web()) _renderer->set_picture_room(Renderer::PAGE_ROOM);
    record.renderer = _renderer ? _renderer->name() : "none";
    record.simple_renderer = _renderer && _renderer->embedded();
    record.quit = [this](int exit_code) { quit(exit_code); };
    record.set_frame_cap = [this](int rate) { _frame_cap = rate; };
    record.set_physics_rate = [this](int rate) { _physics_rate = clamp(rate, 30, 240); };

    _audio = AudioDevice::open(headless || offscreen ? AudioDevice::Output::memory : AudioDevice::Output::speakers);
    _tree = std::make_unique<Tree>();
    running = this;
    // The tree knows its size before the start function builds on it. The view made in fill() gets
    // its own size in the first step.
    set_size(headless ? pixels : _window->pixels());
    fill();
    return true;
}

void Application::fill() {
    _view = &_tree->root().make<View>("Window");
    _view->update = View::Update::always;
    Ui::of(*_tree);
    _start(*this);
    _restarts = false;
    // The clock starts after the scene is built, so that loading does not count as time of the
    // first frame.
    _last = _due = clocks::seconds();
    _owed = 0;
}

void Application::set_size(IVec2 pixels) {
    const Vec2 size(pixels);
    const Vec2 per_base = size / _options.base_units;
    // The smaller scale wins, so the base area fits whole and the other side gains room. With a
    // base of 1600 by 900, a window of 2000 by 900 has scales 1.25 and 1 and becomes 2000 by 900
    // units.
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

std::optional<double> Application::turn() {
    // Done between two steps, since restart() may be called by a node of the very scene that is
    // freed here. The tree, window and audio stay.
    if (_restarts) {
        _view->free();
        if (_renderer) _renderer->change_place();
        _tree->paused = false;
        fill();
    }
    const double now = clocks::seconds();
    if (!_over) step(now);
    if (_over) return {};
    return _fixed_dt > 0 || _restarts ? 0 : time_left(now);
}

void Application::step(double now) {
    // After a long halt (a sleeping laptop) the game goes on where it was.
    const double dt = _fixed_dt > 0 ? _fixed_dt : std::min(now - _last, 0.25);
    _last = now;
    if (_window) {
        _window->take_events(*this);
        set_size(_window->pixels());
    } else {
        set_size(IVec2(_tree->window_size));
    }
    _owed += dt;
    const double tick = 1.0 / _physics_rate;
    // At 60 ticks a second a frame of 1/30 s runs two. After a halt counted as 0.25 s, 15 would be
    // due, but 8 run and the clamp below drops the rest, so slow physics cannot pile up work. The
    // tiny allowance keeps rounding from putting off a tick that is due.
    for (int ticks = 0; _owed >= tick - 1e-9 && ticks < 8; ++ticks) {
        _owed -= tick;
        _tree->physics_tick(tick);
    }
    _owed = clamp(_owed, 0.0, tick);
    _tree->frame(dt);
    draw_now();
    _tree->drawn();
    if (_audio) {
        if (const Camera* camera = _view->camera()) _audio->set_listener(camera->eye());
        _audio->update(dt);
    }
}

void Application::draw_now() {
    if (!_renderer) return;
    _renderer->draw_frame(*_view, _window->framebuffer());
    _window->show();
}

double Application::time_left(double frame_start) {
    double rate = _window ? _frame_cap : std::max(_frame_cap, 60);
    // A screen that shows no more frames than wanted does the waiting itself. Where the driver does not wait for it,
    // this limit a little above the screen's own holds.
    const double screen = device().refresh_rate;
    // On a 60 Hz screen a cap of 60, or none (0), becomes 63, while a cap of 30 stays. This also
    // keeps a rate of 0 out of the division below.
    if (_window && (rate <= 0 || rate >= screen - 1)) rate = screen * 1.05;
    _due = std::max(_due + 1.0 / rate, frame_start);  // a late frame does not make the next one early
    return _due - clocks::seconds();
}

Image Application::screenshot() {
    return _renderer ? _renderer->read_framebuffer(_window->framebuffer(), _window->pixels()) : Image();
}

// Only leaves a mark: a step that is under way still runs to its end, and turn() then returns
// nothing.
void Application::quit(int exit_code) {
    _exit_code = exit_code;
    _over = true;
}

void Application::restart() { _restarts = true; }

}  // namespace engine
