// A small server on 127.0.0.1 for tests, plain or under TLS with an authority of its own. Each connection is answered
// by the given function in a thread; what a peer does wrong is a few lines there.
#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <thread>
#include <vector>

namespace test_support {

class Connection {
public:
    virtual ~Connection() = default;
    virtual std::string read() = 0;  // what has come; "" at the end
    virtual bool write(const std::string& data) = 0;
    // One HTTP request with its body; "" at the end.
    std::string read_http();
    void reply_http(int status, const std::string& body, const std::string& more_headers = "");

private:
    std::string _rest;
};

class TestServer {
public:
    using Serve = std::function<void(Connection&)>;
    // trust_file: where the authority's certificate is written, for the client to trust. "": no TLS. names: for which it
    // vouches.
    explicit TestServer(Serve serve, const std::string& trust_file = "", const char* names = "IP:127.0.0.1");
    ~TestServer();
    int port() const { return _port; }
    int connections() const { return _connections; }
    std::string url(const std::string& path = "/") const;

private:
    void accept_all();
    Serve _serve;
    void* _tls = nullptr;
    int _listener = -1, _port = 0;
    std::atomic<int> _connections = 0;
    std::atomic<bool> _ending = false;
    std::vector<std::thread> _threads;
    std::vector<int> _sockets;
    std::thread _acceptor;
};

}  // namespace test_support
