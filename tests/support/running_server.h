// The real game server for a test: started on free ports, ended with the test. Its data folder outlives it where the
// test gives one, so that it can be started again.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/http.h"
#include "support/child_process.h"

namespace test_support {

class RunningServer {
public:
    // "--plain" leaves TLS out. Throws std::runtime_error when it does not get ready.
    explicit RunningServer(std::vector<std::string> switches = {}, std::filesystem::path data = {});
    ~RunningServer();
    RunningServer(const RunningServer&) = delete;
    RunningServer& operator=(const RunningServer&) = delete;

    int port() const { return _port; }
    int lobby_port() const { return _lobby_port; }
    std::string url(const std::string& path) const;
    const std::filesystem::path& data() const { return _data; }
    std::filesystem::path authority() const { return _data / "authority.pem"; }  // for set_trust_store()
    // The reply, whatever its status; `bearer` goes into the header "Authorization".
    engine::HttpReply post(const std::string& path, const std::string& body, const std::string& bearer = "") const;
    std::optional<int> end() { return _process->end(); }  // asks it to; its exit code, none when a signal ended it
    void kill() { _process->kill(); }                     // at once, as a power cut does
    long memory() const { return _process->memory(); }    // bytes that it holds now
    double processor_time() const { return _process->processor_time(); }  // s so far

private:
    std::filesystem::path _data;
    bool _own_data = false, _plain = false;
    int _port = 0, _lobby_port = 0;
    std::unique_ptr<ChildProcess> _process;
};

}  // namespace test_support
