// A program that a test starts and ends: asked to with SIGTERM, made to when it does not.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include <sys/types.h>

namespace test_support {

class ChildProcess {
public:
    // The first word is the program's path. `environment`: "NAME=value", beside what there is.
    explicit ChildProcess(const std::vector<std::string>& words, const std::vector<std::string>& environment = {});
    ~ChildProcess();
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    std::string read_line();        // of its output; what has come after 30 s or at its end
    std::optional<int> end();       // its exit code; none when a signal ended it, or had it ended before
    void kill();                    // as a power cut would
    long memory() const;            // bytes that it holds now
    double processor_time() const;  // s so far

private:
    std::string file(const char* name) const;
    pid_t _process = -1;
    int _output = -1;
};

}  // namespace test_support
