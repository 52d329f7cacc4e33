// One line a thing that went wrong, on the error stream. Tests listen with a LogCapture.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace engine {

void log_info(std::string_view text);     // standard output, flushed
void log_warning(std::string_view text);
void log_error(std::string_view text);
// For a program that runs for months: from now on warnings and errors begin with the time, and none is told again
// within a minute.
void log_for_months();
std::string time_for_log();               // the local time as these lines tell it
// Errors that were printed. A program that nobody watches ends with 1 where there are any.
size_t errors_logged();

// While one lives, warnings and errors of every thread are kept here and not printed. They may be nested.
class LogCapture {
public:
    LogCapture();
    ~LogCapture();
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;
    std::vector<std::string> lines;

private:
    LogCapture* _outer;
};

}  // namespace engine
