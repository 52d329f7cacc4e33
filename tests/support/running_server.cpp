#include "support/running_server.h"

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
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test_support {

using namespace std::chrono_literals;

// The line "ready port=... lobby-port=...", or what came instead.
static std::string first_line(int output) {
    std::string line;
    const auto until = std::chrono::steady_clock::now() + 30s;
    while (std::chrono::steady_clock::now() < until && !line.ends_with('\n')) {
        pollfd waiting{output, POLLIN, 0};
        if (::poll(&waiting, 1, 100) <= 0) continue;
        char letter;
        if (::read(output, &letter, 1) != 1) break;
        line += letter;
    }
    return line;
}

RunningServer::RunningServer(std::vector<std::string> switches, std::filesystem::path data) : _data(std::move(data)) {
    if (_data.empty()) {
        std::string name = (std::filesystem::temp_directory_path() / "game_server_XXXXXX").string();
        _data = ::mkdtemp(name.data());
        _own_data = true;
    }
    std::vector<std::string> words = {SERVER_PROGRAM, "--port=0", "--lobby-port=0", "--data=" + _data.string()};
    for (std::string& word : switches) {
        _plain = _plain || word == "--plain";
        words.push_back(std::move(word));
    }
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);

    int output[2];
    if (::pipe2(output, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
    const int failed = posix_spawn(&_process, SERVER_PROGRAM, &actions, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    ::close(output[1]);
    const std::string line = failed ? "" : first_line(output[0]);
    ::close(output[0]);
    if (std::sscanf(line.c_str(), "ready port=%d lobby-port=%d", &_port, &_lobby_port) != 2) {
        end();
        throw std::runtime_error("the server does not get ready: " + line);
    }
}

RunningServer::~RunningServer() {
    end();
    std::error_code ignored;
    if (_own_data) std::filesystem::remove_all(_data, ignored);
}

std::optional<int> RunningServer::end() {
    if (_process <= 0) return {};
    const pid_t process = std::exchange(_process, -1);
    ::kill(process, SIGTERM);
    int state = 0;
    for (int i = 0; i < 1000; ++i) {
        if (::waitpid(process, &state, WNOHANG) == process)
            return WIFEXITED(state) ? std::optional(WEXITSTATUS(state)) : std::nullopt;
        std::this_thread::sleep_for(10ms);
    }
    ::kill(process, SIGKILL);
    ::waitpid(process, &state, 0);
    return {};
}

void RunningServer::kill() {
    const pid_t process = std::exchange(_process, -1);
    ::kill(process, SIGKILL);
    ::waitpid(process, nullptr, 0);
}

std::string RunningServer::url(const std::string& path) const {
    return (_plain ? "http://127.0.0.1:" : "https://127.0.0.1:") + std::to_string(_port) + path;
}

engine::HttpReply RunningServer::post(const std::string& path, const std::string& body, const std::string& bearer) const {
    engine::HttpRequest request{.url = url(path), .method = "POST", .headers = {"Content-Type: application/json"},
                                .body = body};
    if (!bearer.empty()) request.headers.push_back("Authorization: Bearer " + bearer);
    engine::HttpConnection connection;
    if (const engine::Error error = connection.start(request); error != engine::Error::ok) return {.error = error};
    for (;;) {  // until the request's own time is over
        if (auto reply = connection.poll()) return *reply;
        std::this_thread::sleep_for(1ms);
    }
}

static std::string process_file(pid_t process, const char* name) {
    std::stringstream all;
    all << std::ifstream("/proc/" + std::to_string(process) + "/" + name).rdbuf();
    return all.str();
}

long RunningServer::memory() const {
    long all = 0, resident = 0;
    std::sscanf(process_file(_process, "statm").c_str(), "%ld %ld", &all, &resident);
    return resident * ::sysconf(_SC_PAGESIZE);
}

double RunningServer::processor_time() const {
    const std::string stat = process_file(_process, "stat");
    unsigned long user = 0, system = 0;
    std::sscanf(stat.c_str() + std::min(stat.rfind(')'), stat.size()),
                ") %*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %lu %lu", &user, &system);
    return double(user + system) / double(::sysconf(_SC_CLK_TCK));
}

}  // namespace test_support
