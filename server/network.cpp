/*
 * Accepts TCP connections and runs a coroutine for each over non-blocking sockets, with OpenSSL
 * between when there is a certificate. The thread that calls run() accepts and deals the sockets
 * in turn to the common lanes, each an io_context with its own thread. There a connection takes a
 * place within the limits, shakes hands and is served, or moves to the one lane of its service.
 * Each connection is worked on by its lane's thread alone, so only the counts of places need a
 * mutex. Ports and lanes are set up before run() starts the threads.
 */
#include "server/network.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <utility>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/ip/v6_only.hpp>
#include <boost/asio/redirect_error.hpp>
#include <boost/asio/signal_set.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <netinet/tcp.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "server/connection.h"
#include "server/shares.h"

namespace server {

using asio::ip::tcp;
using boost::system::error_code;
using namespace std::chrono_literals;

static constexpr auto HANDSHAKE_TIME = 20s, GOODBYE_TIME = 5s;
static constexpr int HOUSEHOLD_LIMIT = 500;  // connections
static constexpr int UNSENT_LIMIT = 64 * 1024;  // bytes that the system keeps for a slow reader; the rest stays ours
static constexpr int UNREAD_LIMIT = 64 * 1024;  // bytes that it takes for us while we do not read

// ---------------------------------------------------------------- connection

static std::atomic<uint64_t> last_connection = 0;

// A socket for both kinds reports an IPv4 peer as a mapped IPv6 address. It is turned back into
// IPv4 here, so that both forms compare equal and fall into one household. Text that is no address
// gives the unspecified one.
static asio::ip::address read_address(const std::string& text) {
    error_code error;
    const asio::ip::address address = asio::ip::make_address(text, error);
    const bool mapped = address.is_v6() && address.to_v6().is_v4_mapped();
    return mapped ? asio::ip::make_address_v4(asio::ip::v4_mapped, address.to_v6()) : address;
}

std::string household_of(const std::string& text) {
    const asio::ip::address address = read_address(text);
    if (address.is_unspecified() || address.is_loopback()) return "";
    if (address.is_v4()) return address.to_string();
    std::string digits;
    // The first 8 of 16 bytes, as 16 hex digits: one home commonly has that whole network to
    // itself, and counting single addresses would limit nobody.
    for (size_t i = 0; i < 8; ++i) digits += engine::format("%02x", address.to_v6().to_bytes()[i]);
    return digits;
}

void FreeTls::operator()(SSL* tls) const { SSL_free(tls); }

Connection::Connection(Lane& lane, tcp::socket socket, Tls tls, std::string from)
    : id(++last_connection), household(std::move(from)), _lane(lane), _socket(std::move(socket)), _tls(std::move(tls)) {
    error_code ignored;
    _socket.non_blocking(true, ignored);
    _socket.set_option(tcp::no_delay(true), ignored);
    ::setsockopt(_socket.native_handle(), IPPROTO_TCP, TCP_NOTSENT_LOWAT, &UNSENT_LIMIT, sizeof UNSENT_LIMIT);
    if (_tls) SSL_set_fd(_tls.get(), _socket.native_handle());
    // Runs from the first moment, so a peer that never speaks is cut off too. A connection that
    // moves to another lane is built anew and gets a new term.
    expire_in(HANDSHAKE_TIME);
    // A bare pointer that the destructor takes out again. Both must happen on the lane's thread,
    // because close_expired() walks the set without a lock.
    _lane.connections.insert(this);
}

Connection::~Connection() {
    _lane.connections.erase(this);
}

// Moves the descriptor and the TLS state, with any bytes that OpenSSL has already read, to another
// lane. Afterwards this object holds neither, so its end does not close the connection.
std::pair<tcp::socket, Tls> Connection::release(Lane& to) {
    error_code ignored;
    tcp::socket socket(to.context);
    // Asked first, because after the release there is no descriptor to ask.
    const auto protocol = _socket.local_endpoint(ignored).protocol();
    socket.assign(protocol, _socket.release(ignored), ignored);
    return {std::move(socket), std::move(_tls)};
}

// Finds peers that vanished without a word: 30 idle seconds, then 3 probes 10 seconds apart, make
// about 60 in all, the same as the limit for unconfirmed data.
void Connection::probe() {
    const auto set = [&](int level, int name, int value) {
        ::setsockopt(_socket.native_handle(), level, name, &value, sizeof value);
    };
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
    set(IPPROTO_TCP, TCP_KEEPIDLE, 30);  // seconds
    set(IPPROTO_TCP, TCP_KEEPINTVL, 10);
    set(IPPROTO_TCP, TCP_KEEPCNT, 3);
    set(IPPROTO_TCP, TCP_USER_TIMEOUT, 60'000);  // milliseconds for what was sent and not confirmed
}

// Does not free the descriptor, which goes with the object. It wakes a coroutine that waits in
// wait_for(), and that one sees _closed and gives up.
void Connection::close() {
    _closed = true;
    error_code ignored;
    _socket.shutdown(tcp::socket::shutdown_both, ignored);
    _socket.cancel(ignored);
}

// Must directly follow the call it judges, since it reads errno or OpenSSL's error state. A result
// of 0 without TLS is the end of the stream and counts as failed. With TLS a read may have to wait
// for writing and a write for reading, so the wait follows from the error and not from the call.
Connection::Step Connection::judge(int result) {
    if (result > 0) return {size_t(result), Step::done};
    if (!_tls) return {0, result < 0 && (errno == EAGAIN || errno == EINTR) ? Step::wait_to_read : Step::failed};
    const int error = SSL_get_error(_tls.get(), result);
    return {0, error == SSL_ERROR_WANT_READ ? Step::wait_to_read
               : error == SSL_ERROR_WANT_WRITE ? Step::wait_to_write : Step::failed};
}

Connection::Step Connection::try_read() {
    // One buffer serves all connections of the lane, so what was read holds only until the caller
    // next suspends.
    std::vector<char>& into = _lane.scratch;
    // SSL_get_error() also looks at the thread's error queue, where an old error of another
    // connection would pass for one of this call.
    ERR_clear_error();
    if (_tls) return judge(SSL_read(_tls.get(), into.data(), int(into.size())));
    return judge(int(::recv(_socket.native_handle(), into.data(), into.size(), 0)));
}

Connection::Step Connection::try_write(std::string_view data) {
    ERR_clear_error();
    if (_tls) return judge(SSL_write(_tls.get(), data.data(), int(data.size())));
    Step step = judge(int(::send(_socket.native_handle(), data.data(), data.size(), MSG_NOSIGNAL)));
    // judge() knows only waiting to read when there is no TLS, but a blocked send waits for room.
    if (step.next == Step::wait_to_read) step.next = Step::wait_to_write;
    return step;
}

awaitable<bool> Connection::wait_for(Step::Next what) {
    // Asked before the wait as well as after it: a close() that came earlier has nothing to
    // cancel, and this wait would miss it.
    if (_closed || what == Step::failed) co_return false;
    error_code error;
    co_await _socket.async_wait(what == Step::wait_to_write ? tcp::socket::wait_write : tcp::socket::wait_read,
                                asio::redirect_error(asio::use_awaitable, error));
    co_return !error && !_closed;
}

awaitable<bool> Connection::shake_hands() {
    if (!_tls) co_return true;
    SSL_is_server(_tls.get()) ? SSL_set_accept_state(_tls.get()) : SSL_set_connect_state(_tls.get());
    for (;;) {
        ERR_clear_error();
        const Step step = judge(SSL_do_handshake(_tls.get()));
        if (step.next == Step::done) co_return true;
        if (!co_await wait_for(step.next)) co_return false;
    }
}

// Always waits first: so a sender that never pauses lets the other connections have their turn.
awaitable<std::string_view> Connection::read() {
    Step step{0, Step::wait_to_read};
    // The exception is data that OpenSSL already holds, for which the socket may never become
    // readable again. If it is only part of a record, try_read() asks to wait and the loop does
    // so.
    if (_tls && SSL_has_pending(_tls.get())) step = try_read();
    while (step.next != Step::done) {
        // A finished step has at least one byte, so an empty view can only mean the end, an error
        // or close().
        if (!co_await wait_for(step.next)) co_return std::string_view();
        step = try_read();
    }
    co_return std::string_view(_lane.scratch.data(), step.bytes);
}

awaitable<bool> Connection::write(std::string_view data) {
    while (!data.empty()) {
        if (_closed) co_return false;
        const Step step = try_write(data);
        // A step may take only a part: of 10,000 bytes with 4,000 taken, the next turn offers
        // 6,000. The caller keeps the data alive until the end.
        data.remove_prefix(step.bytes);
        if (step.next != Step::done && !co_await wait_for(step.next)) co_return false;
    }
    co_return true;
}

void Connection::say_goodbye() {
    // Ends only our half, with the TLS farewell before the TCP one, so the peer can still read
    // what is under way. The deadline ends the wait for his half.
    expire_in(GOODBYE_TIME);
    if (_tls) SSL_shutdown(_tls.get());
    error_code ignored;
    _socket.shutdown(tcp::socket::shutdown_send, ignored);
}

// Counts calls in a window of one second that starts with a call. At most 100, the 101st call at
// 0.2 seconds waits until 1.0, and the next one opens a new window.
awaitable<void> Connection::pace(int most_a_second) {
    const auto now = Clock::now();
    if (now - _second >= 1s) {
        _second = now;
        _calls = 0;
    }
    if (++_calls <= most_a_second) co_return;
    asio::steady_timer timer(_lane.context, _second + 1s);
    error_code ignored;
    co_await timer.async_wait(asio::redirect_error(asio::use_awaitable, ignored));
}

// ---------------------------------------------------------------- network

struct Network::State {
    struct Thread {
        Lane lane;
        asio::executor_work_guard<asio::io_context::executor_type> work{lane.context.get_executor()};
        std::thread thread;
    };
    SSL_CTX* tls = nullptr;
    asio::ip::address proxy;
    size_t connection_limit = 0;
    std::mutex mutex;  // for what follows
    Shares shares{HOUSEHOLD_LIMIT};
    size_t all_connections = 0;

    // Stands below the mutex and the shares and is therefore destroyed before them: coroutines
    // dropped with their lane still give back their places.
    std::vector<std::unique_ptr<Thread>> threads;
    size_t common = 0;  // of the threads, the first ones
    asio::io_context accepting{1};  // goes first: its sockets belong to the threads

    // Only before run(), which starts a thread for each lane it finds. Lanes are held by pointer,
    // so references to them survive the growth of the vector.
    Lane& add_lane() {
        Thread& thread = *threads.emplace_back(std::make_unique<Thread>());
        asio::co_spawn(thread.lane.context, close_expired(thread.lane), asio::detached);
        return thread.lane;
    }

    static awaitable<void> close_expired(Lane& lane) {
        asio::steady_timer timer(lane.context);
        for (;;) {
            timer.expires_after(1s);
            co_await timer.async_wait(asio::use_awaitable);
            // close() only cancels, and the coroutines wake later, so the set does not change
            // during this walk.
            for (Connection* connection : lane.connections) {
                if (connection->expired()) connection->close();
            }
        }
    }

    // A place for one more connection from there; none when all are taken. It is free again when it is let go.
    std::shared_ptr<void> place_for(const std::string& household) {
        const std::lock_guard lock(mutex);
        if (all_connections >= connection_limit || !shares.take(household)) return nullptr;
        ++all_connections;
        // Owns no object: the pointer is there for its deleter, which gives the place back when
        // the last copy goes, on whichever thread that happens.
        return {this, [household](State* state) {
                    const std::lock_guard again(state->mutex);
                    --state->all_connections;
                    state->shares.give_back(household);
                }};
    }

    // Shaking hands costs more than all that follows, so the common threads share it, whoever serves in the end.
    awaitable<void> receive(Lane& lane, tcp::socket socket, const Serve& serve, Lane* only) {
        error_code error;
        const std::string address = socket.remote_endpoint(error).address().to_string();
        // Many people come through the proxy, so its address is not counted as a household but
        // gets the empty name of this machine.
        const std::string household = read_address(address) == proxy ? "" : household_of(address);
        const std::shared_ptr<void> place = error ? nullptr : place_for(household);
        if (!place) co_return;
        const auto connection =
            std::make_shared<Connection>(lane, std::move(socket), Tls(tls ? SSL_new(tls) : nullptr), household);
        if (!co_await connection->shake_hands()) co_return;
        if (!only) co_return co_await serve_one(connection, serve, place);
        auto [same_socket, same_tls] = connection->release(*only);
        // The place goes along, so the connection stays counted during the move. The new
        // Connection is made inside go_on(), on the thread that owns the other lane's set.
        asio::co_spawn(only->context,
                       go_on(*only, std::move(same_socket), std::move(same_tls), household, serve, place),
                       asio::detached);
    }
    static awaitable<void> go_on(Lane& lane, tcp::socket socket, Tls tls, std::string household, const Serve& serve,
                                 std::shared_ptr<void> place) {
        const auto connection = std::make_shared<Connection>(lane, std::move(socket), std::move(tls), household);
        co_await serve_one(connection, serve, place);
    }
    static awaitable<void> serve_one(std::shared_ptr<Connection> connection, const Serve& serve,
                                     std::shared_ptr<void>) {
        try {
            co_await serve(connection);
        } catch (const std::exception& problem) {
            engine::log_error(problem.what());
        }
        // Needed even though the service has returned, for others, such as a writer of lines, may
        // still hold the connection.
        connection->close();
    }

    // Its frame holds the Serve that all connections of this port refer to, so it must outlast
    // them. It does, since the threads are joined before the accepting context is destroyed.
    awaitable<void> accept_all(tcp::acceptor acceptor, Serve serve, Lane* only) {
        for (size_t next = 0;; ++next) {
            // Only the common lanes take part: with 4 of them, connections 0 to 5 go to lanes 0,
            // 1, 2, 3, 0, 1.
            Lane& lane = threads[next % common]->lane;
            error_code error;
            tcp::socket socket = co_await acceptor.async_accept(
                lane.context, asio::redirect_error(asio::use_awaitable, error));
            if (error) {  // too many files are open, mostly
                // Without the pause accepting would fail again at once and keep the thread busy.
                asio::steady_timer pause(accepting, 100ms);
                co_await pause.async_wait(asio::use_awaitable);
                continue;
            }
            asio::co_spawn(lane.context, receive(lane, std::move(socket), serve, only), asio::detached);
        }
    }
};

static SSL_CTX* make_tls(const TlsFiles& files) {
    SSL_CTX* tls = SSL_CTX_new(TLS_server_method());
    SSL_CTX_set_min_proto_version(tls, TLS1_2_VERSION);
    SSL_CTX_set_options(tls, SSL_OP_NO_RENEGOTIATION | SSL_OP_NO_COMPRESSION | SSL_OP_IGNORE_UNEXPECTED_EOF);
    // Partial writes let SSL_write() return after each record, which write() counts on, and a
    // repeated write may come from another address. Idle connections give their buffers back.
    SSL_CTX_set_mode(tls, SSL_MODE_RELEASE_BUFFERS | SSL_MODE_ENABLE_PARTIAL_WRITE |
                              SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    if (SSL_CTX_use_certificate_chain_file(tls, files.certificate.c_str()) != 1 ||
        SSL_CTX_use_PrivateKey_file(tls, files.key.c_str(), SSL_FILETYPE_PEM) != 1) {
        const std::string reason = ERR_error_string(ERR_get_error(), nullptr);
        SSL_CTX_free(tls);
        throw std::runtime_error("no use as certificate and key: " + files.certificate.string() + ", " +
                                 files.key.string() + " (" + reason + ")");
    }
    return tls;
}

// As many open files as the system lets us have; some are kept for the databases.
static size_t raise_file_limit() {
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
    getrlimit(RLIMIT_NOFILE, &limit);
    // A limit of 1,024 leaves 924 connections, and an unlimited one 100,000.
    return size_t(std::clamp<rlim_t>(limit.rlim_cur, 256, 100'100) - 100);
}

Network::Network(const TlsFiles& tls, const std::string& proxy) : _state(std::make_unique<State>()) {
    _state->proxy = read_address(proxy);
    // OpenSSL writes to the socket without MSG_NOSIGNAL, so a peer that has gone would otherwise
    // end the process.
    std::signal(SIGPIPE, SIG_IGN);
    if (!tls.certificate.empty()) _state->tls = make_tls(tls);
    _state->connection_limit = raise_file_limit();
    // The number of processors may be reported as 0, hence at least one. These lanes are added
    // first, as accept_all() expects.
    _state->common = std::clamp(std::thread::hardware_concurrency(), 1u, 16u);
    for (size_t i = 0; i < _state->common; ++i) _state->add_lane();
}

Network::~Network() {
    stop();
    SSL_CTX* tls = _state->tls;
    _state.reset();
    SSL_CTX_free(tls);
}

void Network::run() {
    for (const auto& thread : _state->threads) {
        thread->thread = std::thread([&context = thread->lane.context] { context.run(); });
    }
    asio::signal_set signals(_state->accepting, SIGINT, SIGTERM);
    signals.async_wait([this](error_code, int) { _state->accepting.stop(); });
    _state->accepting.run();
    stop();
}

// Stops all lanes before it joins the first, so they wind down together. It may run twice, from
// run() and from the destructor, or without any thread started.
void Network::stop() {
    for (const auto& thread : _state->threads) thread->lane.context.stop();
    for (const auto& thread : _state->threads) {
        if (thread->thread.joinable()) thread->thread.join();
    }
}

Lane& new_lane(Network& network) { return network.state().add_lane(); }

int listen(Network& network, int port, Serve serve, Lane* lane) {
    Network::State& state = network.state();
    tcp::acceptor acceptor(state.accepting);
    const auto open = [&](const tcp::endpoint& endpoint) {
        acceptor.open(endpoint.protocol());
        acceptor.set_option(tcp::acceptor::reuse_address(true));
        if (endpoint.protocol() == tcp::v6()) acceptor.set_option(asio::ip::v6_only(false));
        error_code error;
        acceptor.bind(endpoint, error);
        if (error) throw std::runtime_error("cannot listen on port " + std::to_string(port) + ": " + error.message());
        acceptor.set_option(tcp::acceptor::receive_buffer_size(UNREAD_LIMIT));  // its connections take it over
        acceptor.listen(4096);
    };
    const auto number = static_cast<uint16_t>(port);
    error_code no_v6;
    // Without TLS only this machine can connect. Otherwise one IPv6 socket takes both kinds, and a
    // system that cannot open one gets IPv4 alone.
    if (!state.tls) {
        open({asio::ip::address_v4::loopback(), number});
    } else if (tcp::socket(state.accepting).open(tcp::v6(), no_v6); no_v6) {
        open({tcp::v4(), number});
    } else {
        open({tcp::v6(), number});
    }
    // Asked of the socket, because for port 0 the system has chosen the number.
    const int taken = acceptor.local_endpoint().port();
    asio::co_spawn(state.accepting, state.accept_all(std::move(acceptor), std::move(serve), lane), asio::detached);
    return taken;
}

}  // namespace server
