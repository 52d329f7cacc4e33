/*
 * Shows the registered screens in window shapes from desk to phone and reports faults in their
 * layout. The parent process forks a child for each pair of screen and shape. The child builds a
 * Stage and calls the screen's show function, which passes through states. Stage::state looks at
 * each one in the wanted languages and at two button sizes, and gathers the faults in _found. The
 * child prints them and tells the parent by its exit status whether there were any.
 */
#include "screens/screens.h"

#include <algorithm>
#include <cstdio>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/ui/controls.h"
#include "engine/ui/ui.h"
#include "scripts/platform/i18n.h"
#include "support/checkout.h"
#include "support/screen_faults.h"
#include "support/steady_machine.h"

namespace screens {

static constexpr double DT = 1.0 / 60;
static constexpr double SMALLEST = 0.85, LARGEST = 1.15;  // size of buttons that a player may choose
static constexpr float TRANSLATED = 0.7f;                 // of the letters' least size: longer words are fitted
// Safe area and finger are in pixels, and _look turns them into view units. The first shape is
// special: with --pictures it is drawn in each language looked at.
static const std::vector<Shape> SHAPES = {
    {.name = "desk", .pixels = {1600, 900}, .safe = {}, .touch = false, .finger = 30},
    {.name = "phone", .pixels = {2400, 1080}, .safe = {100, 0, 2300, 1080}, .touch = true, .finger = 48},
    {.name = "page", .pixels = {720, 332}, .safe = {}, .touch = true, .finger = 15},  // a phone's, in points
    {.name = "tablet", .pixels = {1600, 1200}, .safe = {}, .touch = true, .finger = 48},
    {.name = "window", .pixels = {960, 540}, .safe = {}, .touch = false, .finger = 20},
};

static std::vector<const Screen*>& all_screens() {
    // Made on first use, so it exists whenever a Screen is constructed, even before main starts.
    static std::vector<const Screen*> all;
    return all;
}
Screen::Screen(const char* screen_name, void (*function)(Stage&)) : name(screen_name), show(function) {
    // Only the address is kept, so a Screen must live until run is done.
    all_screens().push_back(this);
}

Stage::Stage(const Shape& wanted, const Options& options, std::string screen)
    : shape(wanted), view(tree.root().make<View>("Window")), _options(options), _screen(std::move(screen)) {
    // Without --pictures, or where no context can be had, there is no renderer. The device is then
    // headless, and faults are still looked for.
    if (options.pictures && (_context = OffscreenContext::create())) _renderer = Renderer::create();
    device().headless = !_renderer;
    device().build = shape.touch ? Device::Build::android : Device::Build::desktop;
    device().safe_area = shape.safe;
    device().version = "0.29.0";
    command_line() = {};
    tree.root().make<SteadyMachine>("Machine");
    // A page names the player's folder; from here it has the same name in every process.
    std::filesystem::current_path(_files.path);
    std::filesystem::create_directory("player");
    files::set_user_root("player");
    i18n::setup();
    const Vec2 pixels(shape.pixels), per_base = pixels / Vec2(1600, 900);
    tree.window_size = pixels;
    // Dividing by the smaller ratio gives a view of at least 1600 by 900 units. The phone has
    // ratios 1.5 and 1.2, so its 2400 by 1080 pixels become 2000 by 900 units.
    tree.view_size = view.units = pixels / std::min(per_base.x, per_base.y);
    view.size = shape.pixels;
    view.draws_3d = false;
    ColorRect& grass = view.make<CanvasLayer>("Below", -1).make<ColorRect>("Grass", Color::hex("#5d7a3c"));
    grass.pointer_use = PointerUse::ignore;
    grass.fill_parent();
    Ui::of(tree);
}

Stage::~Stage() { i18n::shutdown(); }

void Stage::step(int count) {
    for (int i = 0; i < count; ++i) {
        tree.physics_tick(DT);
        tree.frame(DT);
        tree.drawn();
    }
}

void Stage::state(const std::string& name, const std::function<void()>& set_up) {
    i18n::set_language(0);
    // Runs even for a state that the filter then skips, because later states may build on what it
    // sets up.
    if (set_up) set_up();
    if (name.find(_options.state) == std::string::npos) return;
    for (int language = 0; language < int(i18n::LOCALES.size()); ++language) {
        if (!_options.language.empty() && _options.language != i18n::LOCALES[size_t(language)]) continue;
        i18n::set_language(language);
        _look(name, language);
    }
}

void Stage::_look(const std::string& state, int language) {
    for (const double size : {SMALLEST, LARGEST}) {
        used->values.button_scale = size;
        // Tells the controls to lay themselves out again, now with the new button size.
        tree.view_resized.emit();
        for (int i = 0; i < 2; ++i) tree.frame(0.001);  // hardly any time: all languages show one moment
        // View units per pixel: on the phone 2000 / 2400 = 0.83, so a finger of 48 pixels becomes
        // 40 units.
        const Vec2 unit = view.view_units() / Vec2(shape.pixels);
        const Rect safe = shape.safe.has_area() ? Rect(shape.safe.position * unit, shape.safe.size * unit)
                                                : Rect({0, 0}, view.view_units());
        std::vector<Rect> marks;
        const ScreenLimits limits{safe, shape.finger * unit.x, letters * (language == 0 ? 1 : TRANSLATED) * unit.y,
                                  language == 0};
        for (const ScreenFault& fault : find_faults(view, limits)) {
            // Keyed by state and fault, so the same fault in several languages makes one entry.
            // Its places are locale names with - for the small buttons and + for the large.
            _found[state + ": " + fault.told()].push_back(std::string(i18n::LOCALES[size_t(language)]) +
                                                          (size == SMALLEST ? "-" : "+"));
            marks.push_back(fault.place);
        }
        // A picture costs much: other languages are drawn in one shape, and where something is wrong.
        const bool asked = !_options.language.empty() || shape.name == SHAPES.front().name;
        if (_renderer && size == LARGEST && (language == 0 || asked || !marks.empty())) _draw(state, language, marks);
    }
}

void Stage::_draw(const std::string& state, int language, const std::vector<Rect>& marks) {
    // Inner views are drawn before the window that shows them.
    for (View* const inner : view.all<View>()) {
        if (inner->update != View::Update::never) _renderer->draw(*inner);
    }
    _renderer->draw(view);
    Image picture = _renderer->read_back(view);
    const float pixels = float(picture.width) / view.view_units().x;
    for (const Rect& mark : marks) {
        // Clamped to the picture, so a fault that lies partly or wholly outside still leaves a
        // mark at the edge.
        const IVec2 from = glm::clamp(IVec2(mark.position * pixels), IVec2(0), shape.pixels - 1);
        const IVec2 to = glm::clamp(IVec2(mark.end() * pixels), IVec2(0), shape.pixels - 1);
        const Color red(1, 0, 0);
        for (int x = from.x; x <= to.x; ++x) picture.set(x, from.y, red), picture.set(x, to.y, red);
        for (int y = from.y; y <= to.y; ++y) picture.set(from.x, y, red), picture.set(to.x, y, red);
    }
    // An absolute start is needed here, since the constructor moved the process into the player's
    // temporary folder.
    const std::filesystem::path folder = std::filesystem::path(checkout::folder()) / "tests/out/screens";
    std::filesystem::create_directories(folder);
    picture.save_png(folder / (_screen + "_" + state + "_" + shape.name + "_" +
                               std::string(i18n::LOCALES[size_t(language)]) + ".png"));
}

int Stage::report() const {
    std::string text;
    for (const auto& [fault, places] : _found) {
        std::string where;
        for (const std::string& place : places) where += " " + place;
        // Each place was added with a space before it, and substr drops the first. An entry is
        // only made together with a place, so the string is never empty.
        text += _screen + " on " + shape.name + ", " + fault + "  (" + where.substr(1) + ")\n";
    }
    std::fputs(text.c_str(), stdout);
    std::fflush(stdout);
    return int(_found.size());
}

// Each screen and shape in a process of its own: device and language are the process's.
static int run(const Options& options) {
    // hardware_concurrency may return 0 when the number is unknown, and at least one child must be
    // allowed to run.
    const unsigned most = std::max(1u, std::thread::hardware_concurrency());
    unsigned running = 0;
    int failed = 0, shown = 0;
    const auto wait_for_one = [&] {
        int status = 0;
        // The status is also nonzero when a child was ended by a signal, so a crash counts as a
        // failure.
        if (wait(&status) > 0 && status != 0) ++failed;
        --running;
    };
    for (const Screen* screen : all_screens()) {
        if (!options.names.empty() && std::ranges::find(options.names, screen->name) == options.names.end()) continue;
        for (const Shape& shape : SHAPES) {
            if (!options.shape.empty() && options.shape != shape.name) continue;
            if (running == most) wait_for_one();
            ++running;
            ++shown;
            if (fork() != 0) continue;
            int faults = 0;
            {
                // The inner block ends the Stage's life before _exit, which would not run its
                // destructor.
                Stage stage(shape, options, screen->name);
                screen->show(stage);
                faults = stage.report();
            }
            // _exit does not flush the C streams, so buffered output would be lost without this.
            // Logged errors fail a screen just as layout faults do.
            std::fflush(stdout);
            _exit(faults > 0 || errors_logged() > 0);
        }
    }
    while (running > 0) wait_for_one();
    std::printf("%d of %d screens are without fault, each shape counted\n", shown - failed, shown);
    // Showing nothing is a failure too, so a mistyped screen or shape does not pass as success.
    return failed > 0 || shown == 0;
}

}  // namespace screens

// screens [name ...] [--pictures] [--shape=phone] [--language=en] [--state=home]
int main(int count, char** arguments) {
    // Set before any Stage changes the current folder.
    engine::files::set_resource_root(checkout::folder());
    screens::Options options;
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        if (argument == "--pictures") options.pictures = true;
        else if (argument.starts_with("--shape=")) options.shape = argument.substr(8);
        else if (argument.starts_with("--language=")) options.language = argument.substr(11);
        else if (argument.starts_with("--state=")) options.state = argument.substr(8);
        else options.names.push_back(argument);
    }
    return screens::run(options);
}
