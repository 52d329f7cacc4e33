#include "engine/core/log.h"

#include <cstdio>
#include <mutex>
#include <utility>

namespace engine {

static std::mutex mutex;
static LogCapture* capture = nullptr;
static size_t errors = 0;

LogCapture::LogCapture() {
    const std::lock_guard lock(mutex);
    _outer = std::exchange(capture, this);
}
LogCapture::~LogCapture() {
    const std::lock_guard lock(mutex);
    capture = _outer;
}

static void write(const char* mark, std::string_view text, bool error) {
    const std::lock_guard lock(mutex);
    if (capture) {
        capture->lines.emplace_back(text);
        return;
    }
    errors += error;
    std::fprintf(stderr, "%s%.*s\n", mark, int(text.size()), text.data());
}

void log_info(std::string_view text) {
    const std::lock_guard lock(mutex);
    std::fprintf(stdout, "%.*s\n", int(text.size()), text.data());
    std::fflush(stdout);
}
void log_warning(std::string_view text) { write("warning: ", text, false); }
void log_error(std::string_view text) { write("error: ", text, true); }
size_t errors_logged() {
    const std::lock_guard lock(mutex);
    return errors;
}

}  // namespace engine
