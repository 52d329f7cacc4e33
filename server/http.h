// What the HTTP side of the game server asks of a service. A service answers one request after the other, on a thread
// of its own: it needs no lock and may wait for its database. It is registered by path in main.cpp.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/io/json.h"

namespace server {

using engine::Json;
namespace json = engine::json;

struct Request {
    std::string method, path;       // the path without its query
    std::string bearer;             // token of "Authorization: Bearer ...", or ""
    Json body = Json::object();     // always an object; an empty one for requests without a body
    std::string text;               // instead of it for a light service: the body as it came
    bool takes_gzip = false;        // the answer may be compressed
    std::string household;          // whom limits count as one; "" for who asks from this machine itself
};

struct Reply {
    int status = 200;
    Json body = Json::object();
    std::string text;               // the body as it is sent, for who has it ready; `body` does not count then
    // Both stay the service's own. Lines of the head that tell what the body is; a long body that many are sent, before
    // `text`.
    std::string_view head = "Content-Type: application/json\r\nCache-Control: no-store\r\n";
    std::string_view file;
};

class Service {
public:
    virtual ~Service() = default;
    // An exception is logged and answered with 500 and the error "unavailable".
    virtual Reply answer(const Request& request) = 0;
    // `answers` answers all who were waiting; they are told once this has returned. A service with a database keeps in
    // one go what they changed, so that nobody waits for the disk once for each of the others.
    virtual void together(const std::function<void()>& answers) { answers(); }
    // A light one never waits, may be called from many threads at once and reads the text by itself.
    virtual bool is_light() const { return false; }
};

}  // namespace server
