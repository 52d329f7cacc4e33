/*
 * Runs the server program as a child process and waits for the one line in which it names its
 * ports; from then on the object can build addresses and post requests to it. The destructor ends
 * the process and then removes the data folder, if it was made here.
 */
#include "support/checkout.h"
#include "support/running_server.h"

#include <chrono>
#include <cstdio>
#include <stdexcept>
#include <thread>

#include <unistd.h>

namespace test_support {

RunningServer::RunningServer(std::vector<std::string> switches, std::filesystem::path data) : _data(std::move(data)) {
    if (_data.empty()) {
        std::string name = (std::filesystem::temp_directory_path() / "game_server_XXXXXX").string();
        // mkdtemp() writes the folder's real name over the X's, which is why the string must be
        // changeable.
        _data = ::mkdtemp(name.data());
        _own_data = true;
    }
    // Port 0 lets the system choose a free one, so servers can run side by side; the real numbers
    // come with the ready line.
    std::vector<std::string> words = {checkout::server_program(), "--port=0", "--lobby-port=0",
                                      "--data=" + _data.string()};
    for (std::string& word : switches) {
        // Remembered for url(), which must use the scheme that the server speaks.
        _plain = _plain || word == "--plain";
        words.push_back(std::move(word));
    }
    _process = std::make_unique<ChildProcess>(words);
    const std::string line = _process->read_line();
    if (std::sscanf(line.c_str(), "ready port=%d lobby-port=%d", &_port, &_lobby_port) != 2)
        throw std::runtime_error("the server does not get ready: " + line);
}

RunningServer::~RunningServer() {
    // The process ends first, so that it no longer writes into the folder while that is removed.
    end();
    std::error_code ignored;
    if (_own_data) std::filesystem::remove_all(_data, ignored);
}

std::string RunningServer::url(const std::string& path) const {
    return (_plain ? "http://127.0.0.1:" : "https://127.0.0.1:") + std::to_string(_port) + path;
}

engine::HttpReply RunningServer::post(const std::string& path, const std::string& body,
                                      const std::string& bearer) const {
    engine::HttpRequest request{.url = url(path), .method = "POST", .headers = {"Content-Type: application/json"},
                                .body = body};
    if (!bearer.empty()) request.headers.push_back("Authorization: Bearer " + bearer);
    engine::HttpConnection connection;
    // A request that cannot start gives a reply with just the error.
    if (const engine::Error error = connection.start(request); error != engine::Error::ok) return {.error = error};
    for (;;) {  // until the request's own time is over
        if (auto reply = connection.poll()) return *reply;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}  // namespace test_support
