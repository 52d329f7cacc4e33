// The game in a browser's page. The page calls the loop, keeps the player's folder, and lends a text field of its own:
// only there do the browser's input method and a phone's keyboard work. Its half is host_web.js.
#include "engine/app/host.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

#include <SDL.h>
#include <emscripten.h>
#include <emscripten/heap.h>
#include <emscripten/html5.h>

#include "engine/app/application.h"
#include "engine/core/text.h"
#include "engine/io/files.h"
#include "engine/io/host_keeps.h"
#include "engine/io/json.h"
#include "engine/io/kept_resource.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/render/renderer.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/ui.h"

extern "C" {  // host_web.js. Texts that it returns are ours to free
void host_web_begin();
char* host_web_system();
char* host_web_language();
int host_web_player();
void host_web_keep_player();
int host_web_rests();
void host_web_shown();
double host_web_arrived();
int host_web_interrupted();
void host_web_over();
void host_web_copy(const char* text);
int host_web_vibrate(int milliseconds);
int host_web_took_finger(int finger);
int host_web_has_focus();
double host_web_keyboard_height();
void host_web_keep_above_keyboard(float bottom);
void host_web_insets(float* sides);
char* host_web_typed(int* from, int* to);
int host_web_field(const char* text, int from, int to, float x, float y, float width, float height);
void host_web_no_field();
}

namespace engine::host {

namespace {

constexpr double EARLY = 0.004;  // s. The browser's frames are not exactly even

bool unsaved = false;            // the player's folder has changed since the page was told
bool typing = false;             // a text field has the focus

std::string taken(char* text) {
    const std::unique_ptr<char, decltype(&std::free)> held(text, &std::free);
    return held ? held.get() : "";
}

// --- the page's text field

struct Text {
    std::string text;
    int from = 0, to = 0;
    bool operator==(const Text&) const = default;
};
Text told;                       // as the page's field has it

Vec2 page_units(const Tree& tree) {  // page's pixels a view unit
    return tree.window_size / tree.view_size / float(emscripten_get_device_pixel_ratio());
}

TextArea* field_of(Tree& tree) { return dynamic_cast<TextArea*>(Ui::of(tree).focused()); }

void take_typed(Tree& tree) {
    Text typed;
    char* text = host_web_typed(&typed.from, &typed.to);
    if (!text) return;
    typed.text = taken(text);
    told = typed;
    if (TextArea* field = field_of(tree); field && typing) field->edit(typed.text, typed.from, typed.to);
}

void show_field(Tree& tree, bool anew) {
    const TextArea* field = field_of(tree);
    if (!field || !typing) return host_web_no_field();
    const Text now{field->text(), std::min(field->anchor(), field->caret()), std::max(field->anchor(), field->caret())};
    if (now == told && !anew) return;
    const Vec2 units = page_units(tree);
    const Rect place = field->global_rect();
    if (host_web_field(now.text.c_str(), now.from, now.to, place.position.x * units.x, place.position.y * units.y,
                       place.size.x * units.x, place.size.y * units.y))
        told = now;
}

void keep_field_in_sight(Tree& tree) {
    constexpr float ROOM = 8;  // page's pixels below it
    const TextArea* field = typing ? field_of(tree) : nullptr;
    host_web_keep_above_keyboard(field ? field->global_rect().end().y * page_units(tree).y + ROOM : 0);
}

// --- services of the device

Rect safe_area(const Tree& tree) {
    float sides[4];  // left, top, right, bottom
    host_web_insets(sides);
    const float density = float(emscripten_get_device_pixel_ratio());
    if (std::all_of(sides, sides + 4, [](float side) { return side == 0; })) return {};
    const Vec2 begin = Vec2(sides[0], sides[1]) * density, end = Vec2(sides[2], sides[3]) * density;
    return {begin, tree.window_size - begin - end};
}

void offer_services() {
    Device& record = device();
    record.show_keyboard = [](const Device::KeyboardRequest&) { typing = true; };
    record.hide_keyboard = [] { typing = false; };
    record.set_clipboard = [](const std::string& text) { host_web_copy(text.c_str()); };
    record.clipboard = {};
    record.vibrate = [](const Device::Pulse& pulse) { return host_web_vibrate(pulse.milliseconds) != 0; };
    record.took_finger = [](int64_t finger) { return host_web_took_finger(int(finger)) != 0; };
}

void press(SDL_Scancode code, SDL_Keycode key) {
    for (const bool pressed : {true, false}) {
        SDL_Event event{};
        event.type = pressed ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.state = pressed ? SDL_PRESSED : SDL_RELEASED;
        event.key.keysym = {code, key, KMOD_NONE, 0};
        SDL_PushEvent(&event);
    }
}

// The browser keeps the escape key to itself when it gives the mouse back. For the game it was pressed all the same; but
// not by who has gone to another page, which the game hears of only with its next frame.
EM_BOOL lock_changed(int, const EmscriptenPointerlockChangeEvent* change, void*) {
    const bool by_key = !change->isActive && SDL_GetRelativeMouseMode() && device().focused && host_web_has_focus();
    if (by_key) press(SDL_SCANCODE_ESCAPE, SDLK_ESCAPE);
    return EM_FALSE;
}

// --- the loop

struct Loop {
    std::function<std::optional<double>()> turn;
    double due = 0;
    bool shown = false;
};
std::unique_ptr<Loop> loop;

void one_frame() {
    if (host_web_rests() || clocks::seconds() + EARLY < loop->due) return;
    Tree& tree = Application::current()->tree();
    device().fineness = emscripten_get_device_pixel_ratio();
    device().keyboard_height = host_web_keyboard_height();
    device().safe_area = safe_area(tree);
    take_typed(tree);
    const bool typed_before = typing;
    const std::optional<double> wait = loop->turn();
    if (std::exchange(unsaved, false)) host_web_keep_player();
    if (!wait) {
        emscripten_cancel_main_loop();
        loop.reset();
        return host_web_over();
    }
    show_field(tree, typing && !typed_before);
    keep_field_in_sight(tree);
    if (!std::exchange(loop->shown, true)) host_web_shown();
    loop->due = clocks::seconds() + *wait;
}

}  // namespace

void prepare() {
    Device& record = device();
    record.build = Device::Build::web;
    record.fineness = emscripten_get_device_pixel_ratio();
    record.web_host = taken(host_web_system());
    record.has_screen_keyboard = record.is_mobile_web();
    arrival::ask = [] { return arrival::State{host_web_arrived(), host_web_interrupted() != 0}; };
    files::resources_in_memory = true;
    host_web_begin();
}

std::filesystem::path program_folder() { return "/game"; }
std::filesystem::path user_folder(const std::string&) { return "/player"; }

Error claim_user_folder() {
    constexpr std::array PLAYER{Error::ok, Error::busy, Error::unavailable};
    if (const Error claimed = PLAYER[size_t(host_web_player())]; claimed != Error::ok) {
        files::forgo_user_root(claimed);
        return claimed;
    }
    files::before_change = [] { unsaved = true; };
    return files::claim_user_root();
}

std::string locale() { return taken(host_web_language()); }

bool takes_over(const std::function<std::optional<double>()>& turn) {
    offer_services();
    emscripten_set_pointerlockchange_callback(EMSCRIPTEN_EVENT_TARGET_DOCUMENT, nullptr, false, lock_changed);
    loop = std::make_unique<Loop>(turn);
    emscripten_set_main_loop(one_frame, 0, false);
    return true;
}

}  // namespace engine::host

// --- what the page asks

// Whether a finger there touches a text to be typed in. A phone opens its keyboard only within the touch itself.
extern "C" EMSCRIPTEN_KEEPALIVE int host_web_text_at(float x, float y) {
    using namespace engine;
    const Application* application = Application::current();
    if (!application) return 0;
    Tree& tree = application->tree();
    const Control* touched = Ui::of(tree).control_at(Vec2(x, y) / host::page_units(tree));
    return dynamic_cast<const TextArea*>(touched) != nullptr;
}

// Whether what was written has been kept.
extern "C" EMSCRIPTEN_KEEPALIVE void host_web_kept(int kept) {
    using namespace engine;
    if (host_web_player() == int(Error::ok)) files::host_keeps = kept ? Error::ok : Error::too_large;
    else files::forgo_user_root(Error::busy);
}

extern "C" EMSCRIPTEN_KEEPALIVE int host_web_wants_mouse() { return SDL_GetRelativeMouseMode(); }

extern "C" EMSCRIPTEN_KEEPALIVE void host_web_back() { engine::host::press(SDL_SCANCODE_AC_BACK, SDLK_AC_BACK); }

// Whether somebody sees the page: one that is held upright is not hidden, and yet the player looks away.
extern "C" EMSCRIPTEN_KEEPALIVE void host_web_watched(int seen) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = seen ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
    SDL_PushEvent(&event);
}

// The texts on the screen, the names of what has one, and where they stand in the page's pixels, as JSON. For checks,
// which press what they read.
extern "C" EMSCRIPTEN_KEEPALIVE const char* host_web_seen() {
    using namespace engine;
    static std::string text;
    Json all = Json::array();
    if (const Application* application = Application::current()) {
        Tree& tree = application->tree();
        const Vec2 units = host::page_units(tree);
        for (const Ui::Seen& seen : Ui::of(tree).seen(application->view())) {
            Json texts = Json::array();
            for (const Drawing::Piece& piece : seen.drawing->pieces) {
                if (piece.text && piece.stroke == 0) texts.push_back(trimmed(piece.text->text));
            }
            if (texts.empty() && seen.control->accessible_name.empty()) continue;
            const Vec2 middle = (seen.origin + seen.control->size() * seen.scale * 0.5f) * units;
            const std::string& name = seen.control->accessible_name;
            all.push_back({{"texts", texts}, {"name", name}, {"x", middle.x}, {"y", middle.y}});
        }
    }
    text = json::write(all);
    return text.c_str();
}

// What the game holds, in bytes, as JSON. For checks.
extern "C" EMSCRIPTEN_KEEPALIVE const char* host_web_held() {
    using namespace engine;
    static std::string text;
    Json held{{"heap", emscripten_get_heap_size()}};
    const Application* application = Application::current();
    if (const Renderer* renderer = application ? application->renderer() : nullptr) {
        held["pictures"] = renderer->picture_bytes();
        held["forms"] = renderer->form_bytes();
        held["targets"] = renderer->target_bytes();
    }
    text = json::write(held);
    return text.c_str();
}
