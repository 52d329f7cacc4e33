/*
 * Prints messages line by line; warnings and errors share write(), which hands them to the
 * innermost LogCapture if there is one. A single mutex guards the shared state. The public
 * functions take it themselves, so none may be called while it is held.
 */
#include "engine/core/log.h"

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <map>
#include <mutex>
#include <string>
#include <utility>

namespace engine {

static std::mutex mutex;
static LogCapture* capture = nullptr;
static size_t errors = 0;
static bool for_months = false;

static constexpr time_t TOLD_AGAIN_AFTER = 60;  // seconds
static constexpr size_t TOLD_KEPT = 100;        // texts

LogCapture::LogCapture() {
    const std::lock_guard lock(mutex);
    // Captures form a stack through _outer, so they must end in the reverse order of their
    // beginning.
    _outer = std::exchange(capture, this);
}
LogCapture::~LogCapture() {
    const std::lock_guard lock(mutex);
    capture = _outer;
}

// Call with the mutex held, since the map is shared by all threads.
static bool was_just_told(std::string_view text, time_t now) {
    static std::map<std::string, time_t, std::less<>> told;
    const auto before = told.find(text);
    // A repeat doesn't renew the time, so a text that comes every 10 seconds is printed once a
    // minute. A clock set back by an hour doesn't silence it either, thanks to abs().
    if (before != told.end() && std::abs(now - before->second) < TOLD_AGAIN_AFTER) return true;
    if (told.size() >= TOLD_KEPT) told.clear();
    told.insert_or_assign(std::string(text), now);
    return false;
}

static std::string time_text(time_t now) {
    // std::localtime may answer in a buffer shared by all callers, another reason to hold the
    // mutex here.
    char text[32] = "";
    return {text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", std::localtime(&now))};
}

static void write(const char* mark, std::string_view text, bool error) {
    const std::lock_guard lock(mutex);
    // Captured lines carry no mark and don't count as errors.
    if (capture) {
        capture->lines.emplace_back(text);
        return;
    }
    errors += error;
    const time_t now = std::time(nullptr);
    if (for_months && was_just_told(text, now)) return;
    const std::string time = for_months ? time_text(now) + " " : "";
    std::fprintf(stderr, "%s%s%.*s\n", time.c_str(), mark, int(text.size()), text.data());
}

void log_info(std::string_view text) {
    const std::lock_guard lock(mutex);
    std::fprintf(stdout, "%.*s\n", int(text.size()), text.data());
    std::fflush(stdout);
}
void log_warning(std::string_view text) { write("warning: ", text, false); }
void log_error(std::string_view text) { write("error: ", text, true); }
void log_for_months() {
    const std::lock_guard lock(mutex);
    for_months = true;
}
std::string time_for_log() {
    const std::lock_guard lock(mutex);
    return time_text(std::time(nullptr));
}
size_t errors_logged() {
    const std::lock_guard lock(mutex);
    return errors;
}

}  // namespace engine
