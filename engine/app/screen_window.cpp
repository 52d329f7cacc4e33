/*
 * Puts an OpenGL window of SDL behind the interface of Application::Window and turns SDL's events
 * into the input of the tree. The factory at the end starts SDL, makes window and context and
 * hands both to a ScreenWindow, whose constructor fills the device record with functions for
 * clipboard, mouse, window mode and keyboard. Once events are taken, each one passes through one
 * switch, which scales its place to the units of the view and sends it on. Window and device
 * record share the focus, which also decides how long events are taken.
 */
#include <SDL.h>

#include <algorithm>
#include <array>
#include <utility>

#include "engine/app/window.h"
#include "engine/core/log.h"
#include "engine/os/device.h"
#include "engine/ui/ui.h"

namespace engine {

namespace {

// Letters, digits 1 to 9 and function keys are reckoned by distance, so Key must keep each of
// these runs unbroken and in SDL's order: the scancode of C lies 2 after A and becomes Key::a + 2.
// SDL places 0 after 9, hence its own case below. Scancodes name the place on the keyboard, not
// the letter printed there.
Key key_of(SDL_Scancode code) {
    if (code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z) return Key(int(Key::a) + code - SDL_SCANCODE_A);
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_9) return Key(int(Key::digit_1) + code - SDL_SCANCODE_1);
    if (code >= SDL_SCANCODE_F1 && code <= SDL_SCANCODE_F12) return Key(int(Key::f1) + code - SDL_SCANCODE_F1);
    switch (code) {
        case SDL_SCANCODE_0: return Key::digit_0;
        case SDL_SCANCODE_ESCAPE: return Key::escape;
        case SDL_SCANCODE_RETURN:
        case SDL_SCANCODE_KP_ENTER: return Key::enter;
        case SDL_SCANCODE_SPACE: return Key::space;
        case SDL_SCANCODE_TAB: return Key::tab;
        case SDL_SCANCODE_BACKSPACE: return Key::backspace;
        case SDL_SCANCODE_DELETE: return Key::del;
        case SDL_SCANCODE_HOME: return Key::home;
        case SDL_SCANCODE_END: return Key::end;
        case SDL_SCANCODE_PAGEUP: return Key::page_up;
        case SDL_SCANCODE_PAGEDOWN: return Key::page_down;
        case SDL_SCANCODE_LEFT: return Key::left;
        case SDL_SCANCODE_RIGHT: return Key::right;
        case SDL_SCANCODE_UP: return Key::up;
        case SDL_SCANCODE_DOWN: return Key::down;
        case SDL_SCANCODE_LSHIFT:
        case SDL_SCANCODE_RSHIFT: return Key::shift;
        case SDL_SCANCODE_LCTRL:
        case SDL_SCANCODE_RCTRL: return Key::control;
        case SDL_SCANCODE_LALT:
        case SDL_SCANCODE_RALT: return Key::alt;
        default: return Key::other;
    }
}

MouseButton button_of(int button) {
    switch (button) {
        case SDL_BUTTON_LEFT: return MouseButton::left;
        case SDL_BUTTON_RIGHT: return MouseButton::right;
        case SDL_BUTTON_MIDDLE: return MouseButton::middle;
        default: return MouseButton::other;
    }
}

class ScreenWindow : public Application::Window {
public:
    ScreenWindow(SDL_Window* window, SDL_GLContext context) : _window(window), _context(context) { offer_services(); }
    ~ScreenWindow() override {
        // The context goes before the window it was made for, and SDL ends last, since both calls
        // before it still need it.
        SDL_GL_DeleteContext(_context);
        SDL_DestroyWindow(_window);
        SDL_Quit();
    }

    IVec2 pixels() const override {
        IVec2 size;
        SDL_GL_GetDrawableSize(_window, &size.x, &size.y);
        // A window shrunk to nothing still answers 1 by 1, so a size taken from here has no side
        // of zero.
        return glm::max(size, IVec2(1));
    }
    unsigned framebuffer() const override { return 0; }
    void show() override { SDL_GL_SwapWindow(_window); }

    void take_events(Application& application) override {
        Tree& tree = application.tree();
        SDL_Event happened;
        // A hidden page gets no frames, and by the next one the player is back. That one learns that he was away.
        const bool looked = device().focused;
        while (device().focused >= looked && SDL_PollEvent(&happened)) take(happened, application, tree);
    }

private:
    void offer_services() {
        Device& record = device();
        record.set_clipboard = [](const std::string& text) { SDL_SetClipboardText(text.c_str()); };
        record.clipboard = [] {
            // SDL hands over a copy that the caller must free with SDL_free, so the text is copied
            // first. A null pointer becomes an empty string.
            char* held = SDL_GetClipboardText();
            std::string text = held ? held : "";
            SDL_free(held);
            return text;
        };
        record.capture_mouse = [](bool on) { SDL_SetRelativeMouseMode(on ? SDL_TRUE : SDL_FALSE); };
        record.set_window_mode = [this](Device::WindowMode mode) {
            using Mode = Device::WindowMode;
            // The flag 0 leaves full screen. That comes first, because maximising and restoring
            // below are meant for an ordinary window.
            SDL_SetWindowFullscreen(_window, mode == Mode::full_screen ? SDL_WINDOW_FULLSCREEN_DESKTOP
                                             : mode == Mode::exclusive ? SDL_WINDOW_FULLSCREEN
                                                                       : 0);
            if (mode == Mode::maximised) SDL_MaximizeWindow(_window);
            if (mode == Mode::window) SDL_RestoreWindow(_window);
        };
        // The input method runs only while a text field has the focus.
        record.show_keyboard = [this](const Device::KeyboardRequest& request) {
            const Application* application = Application::current();
            if (!application) return;
            // The way back from the units of the view to SDL's window coordinates, the reverse of
            // the factor in take(). With 3840 pixels, a view 1280 wide and a density of 2 it is
            // 3840 / 1280 / 2 = 1.5, so a field at 200 is told to SDL as 300.
            const Vec2 scale = application->tree().window_size / application->tree().view_size / pixel_density();
            const Rect at(request.field.position * scale, request.field.size * scale);
            const SDL_Rect field{int(at.position.x), int(at.position.y), int(at.size.x), int(at.size.y)};
            SDL_StartTextInput();
            SDL_SetTextInputRect(&field);  // only a method that runs keeps it, under Windows
        };
        record.hide_keyboard = [] { SDL_StopTextInput(); };
        SDL_StopTextInput();
        read_refresh_rate();
    }
    void read_refresh_rate() {
        SDL_DisplayMode mode;
        // SDL gives 0 for a rate it does not know; the record then keeps its former value.
        if (SDL_GetWindowDisplayMode(_window, &mode) == 0 && mode.refresh_rate > 0)
            device().refresh_rate = mode.refresh_rate;
    }

    // Pixels for each of SDL's window coordinates: 1 on a plain screen, 2 where a window 1440 wide
    // is drawn with 2880 pixels. The lower bound of 1 keeps the division from meeting a zero.
    float pixel_density() const {
        int width = 1;
        SDL_GetWindowSize(_window, &width, nullptr);
        return float(pixels().x) / float(std::max(width, 1));
    }

    void take(const SDL_Event& happened, Application& application, Tree& tree) {
        // Mouse places come in window coordinates; the density makes pixels of them and the first
        // quotient makes units of the view. A view 1280 wide on 3840 pixels at density 2 gives
        // 0.667, so a click at 300 arrives at 200.
        const Vec2 units = tree.view_size / tree.window_size * pixel_density();
        // In a slow frame what was held with a key may have been let go since.
        const bool key = happened.type == SDL_KEYDOWN || happened.type == SDL_KEYUP;
        // A key event carries the modifiers of its own moment; the others have none, so the
        // present state must do for them.
        const int modifiers = key ? int(happened.key.keysym.mod) : int(SDL_GetModState());
        const auto send = [&](InputEvent event) {
            event.shift = modifiers & KMOD_SHIFT;
            event.control = modifiers & KMOD_CTRL;
            event.alt = modifiers & KMOD_ALT;
            tree.send(event);
        };
        switch (happened.type) {
            case SDL_QUIT: application.quit(); break;
            case SDL_WINDOWEVENT:
                switch (happened.window.event) {
                    case SDL_WINDOWEVENT_FOCUS_LOST:
                    case SDL_WINDOWEVENT_HIDDEN: set_focused(false, tree); break;  // a phone may tell only this
                    case SDL_WINDOWEVENT_FOCUS_GAINED:
                        if (!SDL_IsTextInputActive()) SDL_StopTextInput();  // Windows begins each window with it
                        [[fallthrough]];
                    case SDL_WINDOWEVENT_SHOWN: set_focused(true, tree); break;
                    case SDL_WINDOWEVENT_DISPLAY_CHANGED: read_refresh_rate(); break;
                    default: break;
                }
                break;
            case SDL_KEYDOWN:
            case SDL_KEYUP: {
                const bool pressed = happened.type == SDL_KEYDOWN;
                // The back key of a phone has its own signal, given on the press. Its release is
                // swallowed here, so the tree sees neither as a key.
                if (happened.key.keysym.sym == SDLK_AC_BACK) {
                    if (pressed) tree.back_requested.emit();
                } else {
                    send(
                        InputEvent::key_press(key_of(happened.key.keysym.scancode), pressed, happened.key.repeat != 0));
                }
                break;
            }
            // Written text takes its own way, apart from key presses, because layout and input
            // method decide which characters come of them.
            case SDL_TEXTINPUT: Ui::of(tree).type(happened.text.text); break;
            case SDL_TEXTEDITING: Ui::of(tree).compose(happened.edit.text, happened.edit.start); break;
            case SDL_MOUSEMOTION: {
                const uint32_t held = happened.motion.state;
                // SDL's mask has the middle button second and the right one third; the game's bits
                // are 1 left, 2 right, 4 middle. Left and right held together are 5 in SDL and 3
                // here.
                const uint8_t buttons = uint8_t((held & SDL_BUTTON_LMASK ? 1 : 0) | (held & SDL_BUTTON_RMASK ? 2 : 0) |
                                                (held & SDL_BUTTON_MMASK ? 4 : 0));
                send(InputEvent::motion(Vec2(happened.motion.x, happened.motion.y) * units,
                                        Vec2(happened.motion.xrel, happened.motion.yrel) * units, buttons));
                break;
            }
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP: {
                InputEvent event = InputEvent::mouse(button_of(happened.button.button),
                                                     Vec2(happened.button.x, happened.button.y) * units,
                                                     happened.type == SDL_MOUSEBUTTONDOWN);
                // SDL goes on counting quick clicks, so a third one in a row has the count 3 and
                // is no second double click.
                event.double_click = happened.button.clicks == 2;
                send(event);
                break;
            }
            case SDL_MOUSEWHEEL: {
                int x = 0, y = 0;
                // The place of the pointer is asked for separately, in the same window coordinates
                // as for the buttons.
                SDL_GetMouseState(&x, &y);
                const MouseButton way = happened.wheel.y > 0 ? MouseButton::wheel_up : MouseButton::wheel_down;
                // Each notch becomes a press of its own: y = -3 sends wheel_down three times. A
                // wheel turned only sideways has y = 0 and sends nothing, whatever way says.
                for (int i = 0; i < std::abs(happened.wheel.y); ++i)
                    send(InputEvent::mouse(way, Vec2(x, y) * units, true));
                break;
            }
            case SDL_FINGERDOWN:
            case SDL_FINGERUP: take_finger(happened.tfinger, happened.type == SDL_FINGERDOWN, tree, send); break;
            case SDL_FINGERMOTION: {
                // SDL tells fingers as shares of the window from 0 to 1, so the size of the view
                // alone scales them, without the density.
                const Vec2 at(happened.tfinger.x, happened.tfinger.y), by(happened.tfinger.dx, happened.tfinger.dy);
                send(InputEvent::drag(finger(happened.tfinger.fingerId), at * tree.view_size, by * tree.view_size));
                break;
            }
            default: break;
        }
    }

    static void set_focused(bool on, Tree& tree) {
        // Losing the focus and being hidden may both be told for one departure. Only a real change
        // goes further, so the signals are not given twice.
        if (std::exchange(device().focused, on) == on) return;
        // The release of a key held now may go to another window, so the tree lets go of the keys
        // before anyone hears of the lost focus.
        if (!on) tree.release_keys();
        (on ? tree.focus_gained : tree.focus_lost).emit();
    }

    template <class Send>
    void take_finger(const SDL_TouchFingerEvent& touch, bool pressed, Tree& tree, const Send& send) {
        // The index is found before the slot is freed below, so that the release bears the same
        // number as the press and the drags before it.
        const int index = finger(touch.fingerId);
        // took_finger is asked only on release, and with the system's id, not with the index.
        const bool taken = !pressed && device().took_finger && device().took_finger(touch.fingerId);
        send(InputEvent::touch(index, Vec2(touch.x, touch.y) * tree.view_size, pressed, taken));
        if (!pressed) _fingers[size_t(index)] = FREE;
    }

    // The system's ids are any numbers; the game counts fingers from 0.
    int finger(SDL_FingerID id) {
        for (size_t i = 0; i < _fingers.size(); ++i) {
            if (_fingers[i] == id) return int(i);
        }
        for (size_t i = 0; i < _fingers.size(); ++i) {
            if (_fingers[i] != FREE) continue;
            _fingers[i] = id;
            return int(i);
        }
        return int(_fingers.size()) - 1;
    }

    // Marks an empty slot; 0 would not do, as it can be the id of a finger.
    static constexpr SDL_FingerID FREE = INT64_MIN;
    SDL_Window* _window;
    SDL_GLContext _context;
    std::array<SDL_FingerID, 10> _fingers = [] {
        std::array<SDL_FingerID, 10> none;
        none.fill(FREE);
        return none;
    }();
};

// Shrunk in its shape to what the screen has free beside the system's bars.
IVec2 fitted_to_screen(IVec2 size) {
    // Height kept for the title bar, which is not part of the size asked for.
    constexpr int TITLE = 40;
    SDL_Rect room;
    if (SDL_GetDisplayUsableBounds(0, &room) != 0 || (size.x <= room.w && size.y <= room.h)) return size;
    // The tighter side decides for both. On a free area of 1920 by 1040, a size of 2560 by 1440
    // gives 0.75 and 1000 / 1440 = 0.694, so it becomes about 1777 by 1000.
    const float share = std::min(float(room.w) / float(size.x), float(room.h - TITLE) / float(size.y));
    return glm::max(IVec2(Vec2(size) * share), IVec2(64));
}

}  // namespace

std::unique_ptr<Application::Window> Application::Window::on_screen(const Options& options, IVec2 size, bool embedded) {
    // The hints are set before SDL_Init, so that they already hold when the video part starts.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // one press, one event
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the click that comes back to the window counts
    if (SDL_Init(SDL_INIT_VIDEO) != 0) {
        log_error(std::string("no window: ") + SDL_GetError());
        return nullptr;
    }
    // Only after SDL_Init, since the bounds of the screen are asked from its video part.
    size = fitted_to_screen(size);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);  // the renderer has its own
    // Without embedded, OpenGL 3.3 core is tried first and OpenGL ES 3.0 second; with it, both
    // rounds ask for ES 3.0. The attributes must be set before the window is made, because its
    // pixel format depends on them; so each round makes a new window and a failed context takes
    // its window along.
    for (const bool es : {embedded, true}) {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, es ? SDL_GL_CONTEXT_PROFILE_ES : SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, es ? 0 : 3);
        SDL_Window* window =
            SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.x, size.y,
                             SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
        if (!window) continue;
        if (SDL_GLContext context = SDL_GL_CreateContext(window)) {
            // Showing a picture then waits for the screen's refresh.
            SDL_GL_SetSwapInterval(1);
            return std::make_unique<ScreenWindow>(window, context);
        }
        SDL_DestroyWindow(window);
    }
    log_error(std::string("no picture in the window: ") + SDL_GetError());
    // No ScreenWindow exists whose destructor would end SDL, so it is ended here; the error text
    // is read before that.
    SDL_Quit();
    return nullptr;
}

void Application::Window::tell(const std::string& title, const std::string& text) {
    // No parent window is given, so this also works where none could be opened.
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr);
}

}  // namespace engine
