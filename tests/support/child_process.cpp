/*
 * Forks and executes a program whose standard output comes back through a pipe. While _process is
 * above zero there is a child not yet waited for; end() and kill() set it to -1 as they reap him,
 * so a later call signals no number that the system may have given away again. The figures come
 * from /proc and need the child unreaped.
 */
#include "support/child_process.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test_support {

using namespace std::chrono_literals;

static std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> all;
    for (std::string& text : texts) all.push_back(text.data());
    all.push_back(nullptr);
    return all;
}

ChildProcess::ChildProcess(const std::vector<std::string>& words, const std::vector<std::string>& environment) {
    std::vector<std::string> arguments = words, variables = environment;
    for (char** variable = environ; *variable; ++variable) variables.push_back(*variable);
    // Made before the fork, so the child allocates nothing: another thread may have held the
    // allocator's lock at that moment.
    const std::vector<char*> asked = pointers(arguments), given = pointers(variables);
    int output[2];
    if (::access(words.at(0).c_str(), X_OK) != 0) throw std::runtime_error("cannot start " + words.at(0));
    // The flag closes both ends at exec; the copy that dup2 makes on standard output does not
    // carry it.
    if (::pipe2(output, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    _process = ::fork();
    if (_process == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGTERM);  // a test that crashes leaves nothing running
        ::dup2(output[1], STDOUT_FILENO);
        ::execve(asked[0], asked.data(), given.data());
        ::_exit(127);
    }
    ::close(output[1]);
    _output = output[0];
}

ChildProcess::~ChildProcess() {
    end();
    ::close(_output);
}

std::string ChildProcess::read_line() {
    std::string line;
    const auto until = std::chrono::steady_clock::now() + 30s;
    while (std::chrono::steady_clock::now() < until) {
        pollfd waiting{_output, POLLIN, 0};
        if (::poll(&waiting, 1, 100) <= 0) continue;
        char letter;
        // One letter at a time, so nothing of the next line is taken and lost between calls.
        if (::read(_output, &letter, 1) != 1 || letter == '\n') break;
        line += letter;
    }
    return line;
}

std::optional<int> ChildProcess::end() {
    if (_process <= 0) return {};
    const pid_t process = std::exchange(_process, -1);
    ::kill(process, SIGTERM);
    int state = 0;
    for (int i = 0; i < 1000; ++i) {
        if (::waitpid(process, &state, WNOHANG) == process)
            return WIFEXITED(state) ? std::optional(WEXITSTATUS(state)) : std::nullopt;
        std::this_thread::sleep_for(10ms);
    }
    // 1000 waits of 10 ms have passed, and kill() works on _process.
    _process = process;
    kill();
    return {};
}

void ChildProcess::kill() {
    if (_process <= 0) return;
    ::kill(_process, SIGKILL);
    ::waitpid(std::exchange(_process, -1), nullptr, 0);
}

std::string ChildProcess::file(const char* name) const {
    std::stringstream all;
    all << std::ifstream("/proc/" + std::to_string(_process) + "/" + name).rdbuf();
    return all.str();
}

long ChildProcess::memory() const {
    long all = 0, resident = 0;
    std::sscanf(file("statm").c_str(), "%ld %ld", &all, &resident);
    return resident * ::sysconf(_SC_PAGESIZE);
}

double ChildProcess::processor_time() const {
    const std::string stat = file("stat");
    unsigned long user = 0, system = 0;
    // The name in brackets may itself hold spaces and brackets, so reading starts at the last one.
    // The state and ten more fields are skipped before the two times.
    std::sscanf(stat.c_str() + std::min(stat.rfind(')'), stat.size()),
                ") %*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %lu %lu", &user, &system);
    return double(user + system) / double(::sysconf(_SC_CLK_TCK));
}

}  // namespace test_support
