// Takes HTTP requests and hands each to the service of its path: JSON in, JSON out, connections kept open. What is no
// request, or too long, deep or slow for one, is answered here.
#pragma once

#include <memory>
#include <string>

#include "server/http.h"

namespace server {

class Network;

class HttpServer {
public:
    explicit HttpServer(Network& network);
    ~HttpServer();  // after the network has stopped
    HttpServer(const HttpServer&) = delete;
    HttpServer& operator=(const HttpServer&) = delete;

    // Before listen(). A path that ends in "/" stands for all that begin with it.
    void add(const std::string& path, std::unique_ptr<Service> service);
    int listen(int port);  // returns the port

private:
    struct State;
    std::unique_ptr<State> _state;
};

}  // namespace server
