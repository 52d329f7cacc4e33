/*
 * Serves HTTP connections as coroutines and passes their requests to services. For each connection
 * serve() repeats the same round: receive() feeds bytes to a parser, answer() checks the request
 * and picks the service, send() writes the reply. A light service is called right on the
 * connection's thread; another has a ServiceThread with a queue, and its reply is posted back to
 * the connection's executor. The list of places is read without a lock, so all services must be
 * added before listening starts.
 */
#include "server/http_server.h"

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include <boost/asio/associated_executor.hpp>
#include <boost/asio/async_result.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/beast/http/error.hpp>
#include <boost/beast/http/status.hpp>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "server/connection.h"
#include "server/network.h"
#include "server/request_parser.h"

namespace server {

using namespace std::chrono_literals;

static constexpr size_t BODY_LIMIT = 256 * 1024, HEAD_LIMIT = 16 * 1024;
static constexpr size_t LAST_CHUNK = 5;  // bytes that it has at least: the parser must not be asked again with fewer
static constexpr size_t COMMAND_LIMIT = 32 * 1024;  // of a body that is read as JSON here
static constexpr auto REQUEST_TIME = 20s, IDLE_TIME = 600s;
static constexpr auto STILL_TIME = 60s;  // a line on which nothing moved for so long is broken, a slow one is not
static constexpr int DEPTH_LIMIT = 32, REQUESTS_A_SECOND = 100;
static constexpr size_t PIECE = 16 * 1024;  // of what is sent; then others on the thread have their turn

namespace {

// A page that another site has sent into a player's browser asks in his name, and from his machine.
bool is_foreign(const RequestParser& asked) {
    // Origin without its scheme must equal Host, port included. An Origin such as "null" has no
    // "://" and counts as foreign; a request without Origin passes, since programs other than
    // browsers need not send one.
    const size_t scheme = asked.origin.find("://");
    return !asked.origin.empty() &&
           (scheme == asked.origin.npos || asked.origin.substr(scheme + 3) != asked.host);
}

Reply refusal(int status, const char* error) { return {status, {{"ok", false}, {"error", error}}}; }

const Reply UNAVAILABLE = refusal(500, "unavailable");

// A service and its thread, if it needs one. Each connection waits for its answer, so there are never more jobs than
// connections.
class ServiceThread {
public:
    explicit ServiceThread(std::unique_ptr<Service> service) : _service(std::move(service)) {
        if (!is_light()) _thread = std::thread([this] { work(); });
    }
    // `_ending` is set under the lock so that the worker cannot miss it between its test and its
    // wait. The batch in hand is finished first; jobs still queued get no answer.
    ~ServiceThread() {
        if (!_thread.joinable()) return;
        {
            const std::lock_guard lock(_mutex);
            _ending = true;
        }
        _came.notify_one();
        _thread.join();
    }

    bool is_light() const { return _service->is_light(); }

    // The coroutine sleeps until `handler` is called. `request` is only referred to, so the caller
    // must keep it alive until then, as State::answer() does by waiting with it in its own frame.
    awaitable<Reply> ask(const Request& request) {
        if (is_light()) co_return answer(request);
        co_return co_await asio::async_initiate<const asio::use_awaitable_t<>, void(Reply)>(
            [this, &request](auto handler) {
                // Shared, since a std::function must be copyable.
                const auto back = std::make_shared<decltype(handler)>(std::move(handler));
                add({request, [back](Reply reply) {
                         // This runs on the service's thread. Posting lets the coroutine go on
                         // under its own executor, so that the connection is not touched from
                         // here. The handler is moved out, so `tell` works only once.
                         const auto executor = asio::get_associated_executor(*back);
                         asio::post(executor, [back = std::move(*back), reply = std::move(reply)]() mutable {
                             back(std::move(reply));
                         });
                     }});
            },
            asio::use_awaitable);
    }

private:
    struct Job {
        const Request& request;  // its connection waits
        std::function<void(Reply)> tell;
    };
    void add(Job job) {
        {
            const std::lock_guard lock(_mutex);
            _jobs.push_back(std::move(job));
        }
        _came.notify_one();
    }
    void work() {
        std::unique_lock lock(_mutex);
        for (;;) {
            _came.wait(lock, [this] { return _ending || !_jobs.empty(); });
            if (_ending) return;
            // Takes the whole queue at once. If three connections ask while a batch is being
            // answered, the next batch holds all three, and together() is called once for them.
            const std::vector<Job> jobs = std::exchange(_jobs, {});
            // Without the lock, add() never has to wait for a service at work.
            lock.unlock();
            std::vector<Reply> replies = answer_all(jobs);
            // Told only after together() has returned, so a reply does not promise what a failed
            // commit has lost. replies[i] belongs to jobs[i].
            for (size_t i = 0; i < jobs.size(); ++i) jobs[i].tell(std::move(replies[i]));
            lock.lock();
        }
    }
    // An error in one request is caught in answer() and costs only that one its reply. An error of
    // together() itself, such as a failed commit, replaces all replies, even those already made.
    // An override of together() must call its argument exactly once, since work() expects one
    // reply per job.
    std::vector<Reply> answer_all(const std::vector<Job>& jobs) {
        std::vector<Reply> replies;
        try {
            _service->together([&] {
                for (const Job& job : jobs) replies.push_back(answer(job.request));
            });
        } catch (const std::exception& error) {
            engine::log_error(error.what());
            replies.assign(jobs.size(), UNAVAILABLE);
        }
        return replies;
    }
    Reply answer(const Request& request) {
        try {
            return _service->answer(request);
        } catch (const std::exception& error) {
            engine::log_error(request.path + ": " + error.what());
            return UNAVAILABLE;
        }
    }

    std::unique_ptr<Service> _service;
    std::mutex _mutex;
    std::condition_variable _came;
    std::vector<Job> _jobs;
    bool _ending = false;
    std::thread _thread;
};

// Makes the head and, if it is short, the body. `file` comes before `text`, and JSON is written
// only if both are empty. Content-Length counts the body even when it is not added: for HEAD, and
// for a `file`, which serve() sends by itself right after, without copying it.
std::string written(const Reply& reply, bool keep, bool with_body) {
    const std::string made = reply.text.empty() && reply.file.empty() ? json::write(reply.body) : "";
    const std::string_view text = !reply.file.empty() ? reply.file : !made.empty() ? made : reply.text;
    const auto reason = http::obsolete_reason(http::int_to_status(unsigned(reply.status)));
    std::string all = engine::format(
        "HTTP/1.1 %d %.*s\r\n%.*sContent-Length: %zu\r\nConnection: %s\r\n\r\n", reply.status, int(reason.size()),
        reason.data(), int(reply.head.size()), reply.head.data(), text.size(), keep ? "keep-alive" : "close");
    if (with_body && reply.file.empty()) all += text;
    return all;
}

}  // namespace

struct HttpServer::State {
    struct Place {
        std::string path;
        std::unique_ptr<ServiceThread> service;
    };
    Network& network;
    std::vector<Place> places;

    // The first match in the order of adding wins, so "/a/b" must be added before "/a/" to be
    // found. "/a/" does not stand for "/a".
    ServiceThread* find(std::string_view path) const {
        for (const Place& place : places) {
            if (path == place.path || (place.path.ends_with('/') && path.starts_with(place.path)))
                return place.service.get();
        }
        return nullptr;
    }

    awaitable<Reply> answer(RequestParser& asked, const Connection& connection) {
        Request request;
        // Without a "?" find() gives npos, and substr() then takes the whole target.
        request.path = asked.target.substr(0, asked.target.find('?'));
        ServiceThread* service = find(request.path);
        if (!service) co_return refusal(404, "not_found");
        if (asked.method != http::verb::get && asked.method != http::verb::head && asked.method != http::verb::post)
            co_return refusal(405, "method");
        if (is_foreign(asked)) co_return refusal(403, "origin");
        request.method = asked.method == http::verb::post ? "POST" : "GET";  // of HEAD's answer only the head is sent
        if (asked.authorization.starts_with("Bearer ")) request.bearer = engine::trimmed(asked.authorization.substr(7));
        if (service->is_light()) {
            request.text = std::move(asked.body);
        } else if (asked.body.size() > COMMAND_LIMIT) {
            co_return refusal(413, "too_large");
        } else if (!asked.body.empty()) {
            auto read = json::parse(asked.body, DEPTH_LIMIT);
            if (!read || !read->is_object()) co_return refusal(400, "json");
            request.body = std::move(*read);
        }
        // Only who stands for others says for whom: this machine's proxy, or the one that the server was told of.
        request.household = connection.household.empty() ? household_of(asked.forwarded_for) : connection.household;
        request.takes_gzip = asked.encodings.find("gzip") != asked.encodings.npos;
        co_return co_await service->ask(request);
    }

    static awaitable<bool> send(Connection& connection, std::string_view data) {
        for (;;) {
            // The time starts anew for each piece: 40 KiB go out as 16, 16 and 8, with 60 seconds
            // for each.
            connection.expire_in(STILL_TIME);
            const bool sent = co_await connection.write(data.substr(0, PIECE));
            data.remove_prefix(std::min(PIECE, data.size()));
            if (!sent || data.empty()) co_return sent;
            co_await asio::post(connection.lane().context, asio::use_awaitable);
        }
    }

    // Reads one request, until `parser` has it or there is an error. `rest` has come, but is not used up yet: it may
    // belong to the next one. False: the connection has ended.
    static awaitable<bool> receive(Connection& connection, std::string& rest, RequestParser& parser,
                                   boost::beast::error_code& error) {
        // Bytes left over from the last round already belong to this request, so its time starts
        // at once. Otherwise the longer idle time goes on until the first bytes come.
        bool begun = !rest.empty(), told_to_go_on = false;
        if (begun) connection.expire_in(REQUEST_TIME);
        for (;;) {
            // In a chunked body, 3 bytes at hand are not shown to the parser yet; the loop reads
            // more first.
            const bool enough = rest.size() >= (parser.is_header_done() && parser.chunked() ? LAST_CHUNK : 1);
            const auto next = asio::buffer(rest, HEAD_LIMIT);
            // False if more than HEAD_LIMIT is waiting; then the loop goes round again without
            // reading. It cannot spin: a full buffer of which nothing was used is an error below.
            const bool all = next.size() == rest.size();
            const size_t used = enough ? parser.put(next, error) : 0;
            rest.erase(0, used);
            // Only says that the request is not complete yet.
            if (error == http::error::need_more) error = {};
            // Whatever it waits for, a line of a chunk or the fields behind the last one, is as long as a head at most.
            if (!error && used == 0 && next.size() == HEAD_LIMIT) error = http::error::header_limit;
            if (error || parser.is_done()) co_return true;
            if (!all) continue;
            // Such a client holds its body back until it is told to send it. It is told once, and
            // not if some of the body is here already.
            if (parser.is_header_done() && !told_to_go_on && rest.empty() &&
                engine::lower_ascii(parser.expect) == "100-continue") {
                told_to_go_on = true;
                if (!co_await connection.write("HTTP/1.1 100 Continue\r\n\r\n")) co_return false;
            }
            rest.shrink_to_fit();  // many may wait here
            const std::string_view came = co_await connection.read();
            if (came.empty()) co_return false;
            // Set once for the whole request, not for each read, so sending byte by byte does not
            // gain time.
            if (!begun) connection.expire_in(REQUEST_TIME);
            begun = true;
            rest += came;
        }
    }

    awaitable<void> serve(std::shared_ptr<Connection> connection) {
        // Outlives the parsers, because a client may send its next request before it has the
        // answer to this one.
        std::string rest;
        for (bool keep = true; keep;) {
            RequestParser parser(HEAD_LIMIT, BODY_LIMIT);
            boost::beast::error_code error;
            if (!co_await receive(*connection, rest, parser, error)) co_return;
            Reply reply;
            bool with_body = true;
            if (error) {
                // After a broken request nobody can tell where the next one begins, so the
                // connection ends with this reply.
                keep = false;
                reply = error == http::error::header_limit ? refusal(431, "too_large")
                        : error == http::error::body_limit ? refusal(413, "too_large") : refusal(400, "http");
            } else {
                keep = parser.keep_alive();
                with_body = parser.method != http::verb::head;
                reply = co_await answer(parser, *connection);
            }
            if (!co_await send(*connection, written(reply, keep, with_body))) co_return;
            if (with_body && !co_await send(*connection, reply.file)) co_return;
            co_await connection->pace(REQUESTS_A_SECOND);
            connection->expire_in(IDLE_TIME);
        }
        connection->say_goodbye();
        // What still comes is read and dropped until the other side ends. Closing with unread
        // bytes could reset the connection and destroy the last reply on its way.
        while (!(co_await connection->read()).empty()) {}
    }
};

HttpServer::HttpServer(Network& network) : _state(new State{network, {}}) {}
// The network stops first: the connections' coroutines use the State through a plain pointer, and
// it is freed right after this.
HttpServer::~HttpServer() { _state->network.stop(); }

void HttpServer::add(const std::string& path, std::unique_ptr<Service> service) {
    _state->places.push_back({path, std::make_unique<ServiceThread>(std::move(service))});
}

int HttpServer::listen(int port) {
    return server::listen(_state->network, port, [state = _state.get()](std::shared_ptr<Connection> connection) {
        return state->serve(std::move(connection));
    });
}

}  // namespace server
