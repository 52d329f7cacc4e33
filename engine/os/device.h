// What the machine under the game is and can do, as one record: set by the platform at start, or by a test.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "engine/core/math.h"

namespace engine {

struct Device {
    enum class Build { desktop, windows, android, mobile, web } build = Build::desktop;
    std::string web_host;            // under a browser: "android", "ios", "windows", ...; else ""
    bool editor = false;             // a developer's build
    std::string locale = "ko_KR";    // of the system
    std::filesystem::path home = "/";  // the player's own folder, where he looks for a file first
    std::string version;             // of the application, "" when unset
    std::string renderer;            // name of the active one
    bool simple_renderer = false;    // the one without the costly passes
    bool headless = false;           // nothing is drawn
    double refresh_rate = 60;        // Hz, of the screen
    Rect safe_area;                  // window pixels; no area: the whole window
    double fineness = 1;             // window pixels a point: letters and fingers are as many points on every screen
    bool focused = true;             // the window has the input focus
    bool has_screen_keyboard = false;
    double keyboard_height = 0;      // points, of the one on the screen

    bool is_web() const { return build == Build::web; }
    bool is_android() const { return build == Build::android; }
    bool is_mobile() const { return is_android() || build == Build::mobile; }
    bool is_desktop() const { return build == Build::desktop || build == Build::windows; }
    bool is_mobile_web() const { return is_web() && (web_host == "android" || web_host == "ios"); }

    // --- services; where the platform has none they do nothing and answer so
    struct Pulse {
        int milliseconds;
        double strength;                                    // 0..1, or -1 for the device's own
    };
    std::function<bool(const Pulse&)> vibrate;
    std::function<bool(int64_t finger)> took_finger;        // for a gesture of the system's own; asked once as it ends
    std::function<void(const std::string&)> set_clipboard;
    std::function<std::string()> clipboard;
    struct KeyboardRequest {
        std::string text;
        Rect field;                                         // view units
        int max_length = 0, caret = 0;
    };
    std::function<void(const KeyboardRequest&)> show_keyboard;
    std::function<void()> hide_keyboard;
    // Asks the player where the system wants his leave ("android.permission.RECORD_AUDIO"); none: everything is
    // allowed.
    std::function<void(const std::string& permission, std::function<void(bool granted)> answer)> ask_permission;
    std::function<void(bool)> capture_mouse;                // hidden and kept: relative motion only
    enum class WindowMode { window, maximised, full_screen, exclusive };
    std::function<void(WindowMode)> set_window_mode;
    std::function<void(int)> set_frame_cap;                 // frames a second, 0: none
    std::function<void(int)> set_physics_rate;              // ticks a second
    std::function<void(int)> quit;                          // exit code
};

Device& device();  // the one record of this process

// Command line: the engine's switches stand before "--", the game's behind it.
struct CommandLine {
    std::vector<std::string> engine, game;
    static CommandLine parse(int count, const char* const* texts);
    bool has(std::string_view game_switch) const;                              // "--smoke"
    std::string value(std::string_view game_switch,
                      std::string_view fallback = "") const;  // "--stadium=dome" asks for "--stadium"
    bool engine_has(std::string_view engine_switch) const;
    std::string engine_value(std::string_view engine_switch, std::string_view fallback = "") const;
};
CommandLine& command_line();

// Clocks that tests can set.
namespace clocks {
double seconds();                      // since start, never goes back
int64_t milliseconds();
double unix_seconds();
void set_test_time(double seconds, double unix_seconds);  // both stand still until set again
void use_system_time();
}  // namespace clocks

}  // namespace engine
