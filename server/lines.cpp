/*
 * Serves a protocol of text lines on one lane, which its clients and the ticking timer share. For
 * each connection serve() makes a Client and tells the service, then read_lines() cuts the bytes
 * that come into lines until the other side ends, a limit is passed or the service throws. Answers
 * go the other way: send() fills a queue that one coroutine at a time writes out. The service
 * hears closed() first, and only then does take_leave() wait for the last lines.
 */
#include "server/lines.h"

#include <utility>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/redirect_error.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>

#include "engine/core/log.h"
#include "server/connection.h"

namespace server {

using namespace std::chrono_literals;

static constexpr size_t WAITING_LIMIT = 256 * 1024;
static constexpr auto FIRST_LINE_TIME = 20s, IDLE_TIME = 600s, LAST_LINES_TIME = 5s;
static constexpr auto TICK = 100ms;
static constexpr int LINES_A_SECOND = 100;

namespace {

class Client : public LineClient, public std::enable_shared_from_this<Client> {
public:
    explicit Client(std::shared_ptr<Connection> connection)
        : LineClient(connection->id, connection->household), _connection(std::move(connection)) {}

    void send(std::string_view line) override {
        if (_closing) return;
        // Counts the queue and the piece now being written. With 262,000 bytes waiting a line of
        // 143 still fits, while one of 144 reaches the limit of 262,144 and ends the connection
        // without writing the rest.
        if (waiting() + line.size() >= WAITING_LIMIT) {
            _closing = true;
            _connection->close();
            return;
        }
        append(_queue, line);
        append(_queue, "\n");
        write_on();
    }
    size_t waiting() const override { return _queue.size() + _leaving; }
    void close() override {
        // Starts the writer even when nothing waits, because the goodbye is said at the end of
        // write_all().
        if (!std::exchange(_closing, true)) write_on();
    }
    bool closing() const { return _closing; }
    // After his last line: he may have ended only his half, and still read.
    awaitable<void> take_leave() {
        _connection->expire_in(LAST_LINES_TIME);
        close();
        while (_writing) {
            boost::system::error_code written;
            co_await _written.async_wait(asio::redirect_error(asio::use_awaitable, written));
        }
    }

private:
    void write_on() {
        if (std::exchange(_writing, true)) return;
        asio::co_spawn(_connection->lane().context, write_all(shared_from_this()), asio::detached);
    }
    // What is sent meanwhile goes out together.
    awaitable<void> write_all(std::shared_ptr<Client>) {
        bool sound = true;
        while (sound && !_queue.empty()) {
            // Taken out of the queue, since send() may append while the write is suspended and the
            // bytes being written must stay where they are.
            const std::string lines = std::exchange(_queue, {});
            _leaving = lines.size();
            sound = co_await _connection->write(lines);
            _leaving = 0;
        }
        // Nothing is awaited between the last look at the queue and this, so no line can slip in
        // unsent.
        _writing = false;
        if (_closing) _connection->say_goodbye();
        _written.cancel();
    }

    std::shared_ptr<Connection> _connection;
    asio::steady_timer _written{_connection->lane().context, Clock::time_point::max()};  // cancelled: all is
    std::string _queue;
    size_t _leaving = 0;
    bool _writing = false, _closing = false;
};

awaitable<void> read_lines(Connection& connection, Client& client, LineService& service) {
    std::string rest;
    connection.expire_in(FIRST_LINE_TIME);
    for (;;) {
        const std::string_view came = co_await connection.read();
        if (came.empty()) co_return;
        if (client.closing()) continue;  // he still reads what was sent
        // Copied, because the view points into the lane's scratch buffer, which other connections
        // fill while this one waits.
        rest += came;
        size_t begin = 0;
        for (size_t end; !client.closing() && (end = rest.find('\n', begin)) != rest.npos; begin = end + 1) {
            if (end - begin > LINE_LIMIT) co_return;
            connection.expire_in(IDLE_TIME);
            service.line(client, std::string_view(rest).substr(begin, end - begin));
            co_await connection.pace(LINES_A_SECOND);
        }
        rest.erase(0, begin);
        // Bounds a line that has not ended: 16,384 bytes without a newline are kept, one more ends
        // the connection.
        if (rest.size() > LINE_LIMIT) co_return;
    }
}

awaitable<void> serve(std::shared_ptr<Connection> connection, LineService& service) {
    connection->probe();
    const auto client = std::make_shared<Client>(connection);
    try {
        service.connected(*client);
        co_await read_lines(*connection, *client, service);
    } catch (const std::exception& error) {
        engine::log_error(error.what());
    }
    // Also reached when connected() or line() threw.
    service.closed(*client);
    co_await client->take_leave();
}

awaitable<void> keep_ticking(Lane& lane, LineService& service) {
    asio::steady_timer timer(lane.context, Clock::now());
    for (;;) {
        // Counted from the last expiry and not from now, so delays do not add up; late ticks
        // follow at once.
        timer.expires_at(timer.expiry() + TICK);
        co_await timer.async_wait(asio::use_awaitable);
        try {
            service.tick();
        } catch (const std::exception& error) {
            engine::log_error(error.what());
        }
    }
}

}  // namespace

int listen_for_lines(Network& network, int port, LineService& service) {
    Lane& lane = new_lane(network);
    asio::co_spawn(lane.context, keep_ticking(lane, service), asio::detached);
    return listen(
        network, port,
        [&service](std::shared_ptr<Connection> connection) { return serve(std::move(connection), service); }, &lane);
}

}  // namespace server
