/*
 * A TCP stream, with TLS if wanted, that does not block its caller. connect() only starts the name
 * lookup on a thread; repeated calls of poll() then take the stream through the addresses found,
 * one by one, and through the TLS handshake until it is open. read() and write() work only in that
 * state. Output the system does not take at once stays in a buffer, which poll() and later writes
 * push on. Failures on the way to open or in sending end in fail(), which releases everything and
 * keeps the reason.
 */
#include "engine/net/stream.h"

#include <cstring>
#include <future>
#include <thread>
#include <utility>

#include "engine/net/http.h"
#include "engine/net/sockets.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

namespace engine {

// In bytes, 1048576. It also keeps the buffer's size well within the int that SSL_write() takes.
constexpr size_t MOST_WAITING = 1 << 20;

// A copy with room for any address family, so the lookup's own list can be freed on its thread.
struct Address {
    sockaddr_storage storage{};
    socklen_t length = 0;
};

// While connecting, a valid addresses means the lookup is not yet collected, shaking means the
// handshake runs, and neither means that a connect() is awaited.
struct NetStream::State {
    Status status = Status::closed;
    std::string host, problem;
    bool tls = false, reached = false;
    int descriptor = -1;
    std::future<std::vector<Address>> addresses;
    std::vector<Address> left;  // to try
    SSL_CTX* context = nullptr;
    SSL* ssl = nullptr;
    bool shaking = false;
    std::string waiting;

    ~State() { drop(); }

    // Leaves status alone, and reads it: the TLS farewell is sent only on an open stream. Callers
    // must therefore set the new status afterwards. The farewell also needs the descriptor, which
    // is closed later for that reason.
    void drop() {
        if (ssl) {
            if (status == Status::open) SSL_shutdown(ssl);
            SSL_free(std::exchange(ssl, nullptr));
        }
        SSL_CTX_free(std::exchange(context, nullptr));
        if (descriptor >= 0) sockets::close(std::exchange(descriptor, -1));
        waiting.clear();
        left.clear();
        shaking = false;
    }
    void fail(const std::string& why) {
        drop();
        problem = why;
        status = Status::failed;
    }

    // Gives up the current socket and starts on the next address. It returns with a connect()
    // under way or done, or fails once no address is left, which is also how an unsuccessful
    // lookup ends.
    void try_next() {
        if (descriptor >= 0) sockets::close(std::exchange(descriptor, -1));
        while (!left.empty()) {
            const Address address = left.back();
            left.pop_back();
            descriptor = sockets::open(address.storage.ss_family);
            if (descriptor < 0) continue;
            // Small writes go out at once instead of being held back to be joined with later ones.
            const int on = 1;
            ::setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, reinterpret_cast<const char*>(&on), sizeof on);
            if (::connect(descriptor, reinterpret_cast<const sockaddr*>(&address.storage), address.length) == 0 ||
                sockets::connecting()) {
                return;
            }
            sockets::close(std::exchange(descriptor, -1));
        }
        fail("cannot connect to " + host);
    }

    void start_tls() {
        context = SSL_CTX_new(TLS_client_method());
        // A write may have to be retried after the waiting string has grown and moved; without the
        // second mode OpenSSL would refuse the changed pointer. The first lets a write report part
        // of the data as sent.
        SSL_CTX_set_mode(context, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
        SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION);
        SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
        const bool trusts =
            sockets::trust_systems_own(context) &&
            (trust_store().empty() ||
             SSL_CTX_load_verify_locations(context, trust_store().string().c_str(), nullptr) == 1);
        ssl = SSL_new(context);
        // Only scratch space, large enough for either family; what counts is whether the host
        // parses as a number.
        in6_addr any{};
        const bool numeric =
            inet_pton(AF_INET, host.c_str(), &any) == 1 || inet_pton(AF_INET6, host.c_str(), &any) == 1;
        // A numeric host must appear in the certificate as an IP address. A name is checked as
        // such and also sent along, so that a server with several names can choose its
        // certificate.
        const bool named =
            numeric ? X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(ssl), host.c_str()) == 1
                    : SSL_set1_host(ssl, host.c_str()) == 1 && SSL_set_tlsext_host_name(ssl, host.c_str()) == 1;
        if (!trusts || !named || SSL_set_fd(ssl, descriptor) != 1) return fail("TLS cannot be set up");
        shaking = true;
    }

    void go_on_shaking() {
        // SSL_get_error() also looks at this thread's error queue, where an old entry would make a
        // mere wait look like a failure.
        ERR_clear_error();
        const int done = SSL_connect(ssl);
        if (done == 1) {
            shaking = false;
            status = Status::open;
            return;
        }
        const int why = SSL_get_error(ssl, done);
        if (why == SSL_ERROR_WANT_READ || why == SSL_ERROR_WANT_WRITE) return;
        // Has to be read before fail(), which frees ssl.
        const long verdict = SSL_get_verify_result(ssl);
        fail(verdict == X509_V_OK ? "TLS handshake failed" : X509_verify_cert_error_string(verdict));
    }

    void send_waiting() {
        // Goes on until the buffer is empty or the socket takes no more. An empty buffer never
        // reaches SSL_write().
        while (status == Status::open && !waiting.empty()) {
            int64_t sent;
            if (ssl) {
                ERR_clear_error();
                const int done = SSL_write(ssl, waiting.data(), int(waiting.size()));
                const int why = SSL_get_error(ssl, done);
                if (done <= 0 && (why == SSL_ERROR_WANT_READ || why == SSL_ERROR_WANT_WRITE)) return;
                sent = done;
            } else {
                sent = ::send(descriptor, waiting.data(), waiting.size(), 0);
                if (sent < 0 && sockets::would_wait()) return;
            }
            if (sent <= 0) return fail("connection lost");
            // Of 5000 bytes waiting with 1460 sent, 3540 stay for the next round.
            waiting.erase(0, size_t(sent));
        }
    }
};

NetStream::NetStream() : _state(std::make_unique<State>()) {}
NetStream::~NetStream() = default;

Error NetStream::connect(const std::string& host, int port, bool tls) {
    if (host.empty() || port < 1 || port > 65535) return Error::invalid_parameter;
    if (_state->status == Status::connecting || _state->status == Status::open) return Error::busy;
    sockets::prepare();
    _state->drop();
    _state->host = host;
    _state->tls = tls;
    _state->reached = false;
    _state->status = Status::connecting;
    // Names are looked up beside the game: it may take seconds.
    auto promise = std::make_shared<std::promise<std::vector<Address>>>();
    // A future made from a promise does not block when it is replaced or destroyed, so closing
    // during a lookup costs no wait; the old result is simply dropped.
    _state->addresses = promise->get_future();
    // Captures copies and touches nothing of State, since the stream may be gone before the lookup
    // ends.
    std::thread([promise, host, port] {
        addrinfo hints{}, *found = nullptr;
        // Without it, an address could be listed once for each type of socket.
        hints.ai_socktype = SOCK_STREAM;
        std::vector<Address> addresses;
        if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) == 0) {
            for (const addrinfo* one = found; one; one = one->ai_next) {
                Address address;
                std::memcpy(&address.storage, one->ai_addr, one->ai_addrlen);
                address.length = one->ai_addrlen;
                // Found as A, B, C they are stored as C, B, A, so that taking from the back keeps
                // the resolver's order.
                addresses.insert(addresses.begin(), address);  // tried from the back
            }
            freeaddrinfo(found);
        }
        // Set after a failed lookup too, with an empty list, or poll() would find no result.
        promise->set_value(std::move(addresses));
    }).detach();
    return Error::ok;
}

void NetStream::close() {
    _state->drop();
    _state->status = Status::closed;
}

NetStream::Status NetStream::poll() {
    State& state = *_state;
    if (state.status == Status::connecting) {
        // get() below leaves the future invalid, so this block is passed once per connect().
        if (state.addresses.valid()) {
            if (state.addresses.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return state.status;
            state.left = state.addresses.get();
            state.try_next();
        }
        if (state.shaking) {
            // At most one step of the handshake per poll; if it has to wait for the peer, the next
            // call continues it.
            state.go_on_shaking();
        } else if (state.status == Status::connecting) {
            // The status was checked again because try_next() may just have failed, leaving no
            // descriptor.
            if (sockets::settled(state.descriptor)) {
                int error = 0;
                socklen_t size = sizeof error;
                // The outcome of a connect() that did not finish at once is found here; 0 means
                // success.
                getsockopt(state.descriptor, SOL_SOCKET, SO_ERROR, reinterpret_cast<char*>(&error), &size);
                // Stays true if TLS fails afterwards, which tells a server that was not reached
                // from one that was refused.
                state.reached = error == 0;
                if (error != 0) {
                    state.try_next();
                } else if (state.tls) {
                    state.start_tls();
                } else {
                    state.status = Status::open;
                }
            }
        }
    }
    state.send_waiting();
    return state.status;
}

NetStream::Status NetStream::status() const { return _state->status; }
bool NetStream::reached() const { return _state->reached; }
const std::string& NetStream::problem() const { return _state->problem; }

bool NetStream::vouched_by(const std::filesystem::path& authority) const {
    // The last certificate of the verified chain is the one that was trusted in the end; it is
    // compared with the first in the file. The chain still belongs to ssl and is not freed.
    // Without TLS, or when a step yields null, the answer is false.
    STACK_OF(X509)* const chain = _state->ssl ? SSL_get0_verified_chain(_state->ssl) : nullptr;
    BIO* const file = chain ? BIO_new_file(authority.string().c_str(), "r") : nullptr;
    X509* const wanted = file ? PEM_read_bio_X509(file, nullptr, nullptr, nullptr) : nullptr;
    const bool same = wanted && X509_cmp(sk_X509_value(chain, sk_X509_num(chain) - 1), wanted) == 0;
    X509_free(wanted);
    BIO_free(file);
    return same;
}

Bytes NetStream::read(size_t most) {
    State& state = *_state;
    Bytes data;
    while (state.status == Status::open && data.size() < most) {
        uint8_t piece[8192];
        const size_t wanted = std::min(sizeof piece, most - data.size());
        int64_t got;
        if (state.ssl) {
            ERR_clear_error();
            got = SSL_read(state.ssl, piece, int(wanted));
            const int why = SSL_get_error(state.ssl, int(got));
            if (got <= 0 && (why == SSL_ERROR_WANT_READ || why == SSL_ERROR_WANT_WRITE)) break;
            // The peer has ended TLS properly; this is treated like the 0 that recv() gives at the
            // end.
            if (got <= 0 && why == SSL_ERROR_ZERO_RETURN) got = 0;
        } else {
            got = ::recv(state.descriptor, reinterpret_cast<char*>(piece), wanted, 0);
            if (got < 0 && sockets::would_wait()) break;
        }
        if (got > 0) {
            data.insert(data.end(), piece, piece + got);
            continue;
        }
        // Data gathered before the end is handed out first; the next read() meets the end again
        // with nothing in hand and closes then.
        if (data.empty()) close();
        break;
    }
    return data;
}

bool NetStream::write(std::string_view data) {
    // All or nothing: with 1000000 bytes waiting, 50000 more would pass 1048576 and none of them
    // are taken. True means accepted, not yet delivered.
    if (_state->status != Status::open || _state->waiting.size() + data.size() > MOST_WAITING) return false;
    _state->waiting += data;
    _state->send_waiting();
    return _state->status == Status::open;
}

}  // namespace engine
