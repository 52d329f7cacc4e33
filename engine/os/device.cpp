/*
 * Keeps the device record and the command line of the process, each made at its first use, and
 * splits the program's arguments at "--" into engine and game switches. Lookups for both halves
 * share the same two helpers. The clocks read the system's time unless a test time is set, which
 * then answers for all of them.
 */
#include "engine/os/device.h"

#include <algorithm>
#include <chrono>
#include <optional>

namespace engine {

Device& device() {
    static Device record;
    return record;
}

CommandLine& command_line() {
    static CommandLine line;
    return line;
}

// Starts at 1 to skip the program's name. Only the first "--" divides: from "app --a -- --b -- c"
// the engine gets "--a", the game "--b", "--" and "c".
CommandLine CommandLine::parse(int count, const char* const* texts) {
    CommandLine line;
    bool behind = false;
    for (int i = 1; i < count; ++i) {
        const std::string text = texts[i];
        if (!behind && text == "--") {
            behind = true;
        } else {
            (behind ? line.game : line.engine).push_back(text);
        }
    }
    return line;
}

// Compares whole texts, so "--stadium=dome" does not count as having "--stadium".
static bool holds(const std::vector<std::string>& switches, std::string_view wanted) {
    return std::find(switches.begin(), switches.end(), wanted) != switches.end();
}

// The first match wins. "--stadium=" gives an empty text, while a bare "--stadium" gives the
// fallback.
static std::string value_in(const std::vector<std::string>& switches, std::string_view wanted,
                            std::string_view fallback) {
    const std::string start = std::string(wanted) + "=";
    for (const std::string& text : switches) {
        if (text.starts_with(start)) return text.substr(start.size());
    }
    return std::string(fallback);
}

bool CommandLine::has(std::string_view wanted) const { return holds(game, wanted); }
std::string CommandLine::value(std::string_view wanted, std::string_view fallback) const {
    return value_in(game, wanted, fallback);
}
bool CommandLine::engine_has(std::string_view wanted) const { return holds(engine, wanted); }
std::string CommandLine::engine_value(std::string_view wanted, std::string_view fallback) const {
    return value_in(engine, wanted, fallback);
}

namespace clocks {

struct TestTime {
    double seconds, unix_seconds;
};
static std::optional<TestTime> test_time;

double seconds() {
    // Time counts from the first call, which fixes the start even while a test time is set.
    static const auto start = std::chrono::steady_clock::now();
    if (test_time) return test_time->seconds;
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
int64_t milliseconds() { return int64_t(seconds() * 1000.0); }
double unix_seconds() {
    if (test_time) return test_time->unix_seconds;
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}
void set_test_time(double seconds_now, double unix_now) { test_time = {seconds_now, unix_now}; }
void use_system_time() { test_time.reset(); }

}  // namespace clocks
}  // namespace engine
