/*
 * Listens on a loopback port and gives each accepted connection a thread, in which the TLS
 * handshake, if there is one, and then the given function run. That function can therefore run
 * several times at once and must guard what it shares. The lists of sockets and threads have no
 * lock: the acceptor thread alone touches them until the destructor has joined it. Sockets stay
 * open until every thread has ended, and only the destructor closes them.
 */
#include "support/test_server.h"

#include <cstdio>
#include <stdexcept>

#include "engine/net/sockets.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

namespace test_support {

namespace {

constexpr int BOTH_WAYS = 2;  // of shutdown()

// Without an issuer the certificate names itself as issuer and becomes an authority; the caller
// then passes its own key as issuer_key. The caller frees the result.
X509* certificate(EVP_PKEY* key, const char* name, X509* issuer, EVP_PKEY* issuer_key, const char* names = nullptr) {
    X509* made = X509_new();
    // Versions count from 0, so 2 is X.509 v3, the one that may carry the extensions added below.
    X509_set_version(made, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(made), issuer ? 2 : 1);
    // Valid from an hour ago, which forgives a clock that is a little slow, until a day from now.
    X509_gmtime_adj(X509_getm_notBefore(made), -3600);
    X509_gmtime_adj(X509_getm_notAfter(made), 86400);
    X509_set_pubkey(made, key);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(made), "CN", MBSTRING_ASC, reinterpret_cast<const uint8_t*>(name),
                               -1, -1, 0);
    // Needs the subject name set above, which an authority copies as its issuer.
    X509_set_issuer_name(made, X509_get_subject_name(issuer ? issuer : made));
    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer ? issuer : made, made, nullptr, nullptr, 0);
    const auto add = [&](int kind, const char* value) {
        X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, kind, value);
        X509_add_ext(made, extension, -1);
        X509_EXTENSION_free(extension);
    };
    add(NID_basic_constraints, issuer ? "CA:FALSE" : "critical,CA:TRUE");
    if (names) add(NID_subject_alt_name, names);
    // Comes last, as the signature covers the names, dates, key and extensions set before.
    X509_sign(made, issuer_key, EVP_sha256());
    return made;
}

class SocketConnection : public Connection {
public:
    // The handshake blocks, but in the connection's own thread, so a slow or silent client does
    // not keep the acceptor from others.
    SocketConnection(int socket, SSL_CTX* tls) : _socket(socket) {
        if (!tls) return;
        _ssl = SSL_new(tls);
        SSL_set_fd(_ssl, socket);
        _sound = SSL_accept(_ssl) == 1;
    }
    ~SocketConnection() override {
        // Only after a handshake that succeeded; OpenSSL does not allow a shutdown on a session
        // that failed to begin.
        if (_ssl && _sound) SSL_shutdown(_ssl);
        SSL_free(_ssl);
        ::shutdown(_socket, BOTH_WAYS);  // the server closes it
    }
    bool sound() const { return _sound; }
    // Waits until something comes. An error gives "" just as the end does.
    std::string read() override {
        char piece[65536];
        const auto got = _ssl ? SSL_read(_ssl, piece, sizeof piece) : ::recv(_socket, piece, sizeof piece, 0);
        return got > 0 ? std::string(piece, size_t(got)) : std::string();
    }
    bool write(const std::string& data) override {
        // One call may take only part of the data, so it goes on from where the last one stopped.
        for (size_t sent = 0; sent < data.size();) {
            const auto now = _ssl ? SSL_write(_ssl, data.data() + sent, int(data.size() - sent))
                                  : ::send(_socket, data.data() + sent, data.size() - sent, 0);
            if (now <= 0) return false;
            sent += size_t(now);
        }
        return true;
    }

private:
    int _socket;
    SSL* _ssl = nullptr;
    bool _sound = true;
};

sockaddr_in on_this_machine(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

}  // namespace

// Collects pieces in _rest until head and body are whole; what came beyond them stays there for
// the next call. With the blank line found at 40 and a length of 5 it waits for 49 bytes. A peer
// that stops halfway also gives "".
std::string Connection::read_http() {
    for (;;) {
        const size_t head = _rest.find("\r\n\r\n");
        if (head != std::string::npos) {
            size_t body = 0;
            // A length found behind the head belongs to a body and is not used; npos fails the
            // comparison too, which leaves the body at 0.
            if (const size_t at = _rest.find("Content-Length: "); at < head) body = std::stoul(_rest.substr(at + 16));
            if (_rest.size() >= head + 4 + body) {
                const std::string request = _rest.substr(0, head + 4 + body);
                _rest.erase(0, request.size());
                return request;
            }
        }
        const std::string more = read();
        if (more.empty()) return {};
        _rest += more;
    }
}

// Each line in more_headers must bring its own "\r\n", since only the blank line that ends the
// head is added after them.
void Connection::reply_http(int status, const std::string& body, const std::string& more_headers) {
    write("HTTP/1.1 " + std::to_string(status) + " X\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
          more_headers + "\r\n" + body);
}

TestServer::TestServer(Serve serve, const std::string& trust_file, const char* names) : _serve(std::move(serve)) {
    if (!trust_file.empty()) {
        EVP_PKEY* authority_key = EVP_RSA_gen(2048);
        EVP_PKEY* key = EVP_RSA_gen(2048);
        X509* authority = certificate(authority_key, "Test authority", nullptr, authority_key);
        X509* own = certificate(key, "A server", authority, authority_key, names);
        FILE* file = std::fopen(trust_file.c_str(), "w");
        if (!file) throw std::runtime_error("cannot write " + trust_file);
        PEM_write_X509(file, authority);
        std::fclose(file);
        SSL_CTX* tls = SSL_CTX_new(TLS_server_method());
        SSL_CTX_use_certificate(tls, own);
        SSL_CTX_use_PrivateKey(tls, key);
        _tls = tls;
        // The context holds its own references to certificate and key, so all four can go here.
        X509_free(own);
        X509_free(authority);
        EVP_PKEY_free(key);
        EVP_PKEY_free(authority_key);
    }
    engine::sockets::prepare();
    _listener = int(::socket(AF_INET, SOCK_STREAM, 0));
    sockaddr_in address = on_this_machine(0);
    socklen_t size = sizeof address;
    if (::bind(_listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || ::listen(_listener, 16) != 0) {
        throw std::runtime_error("no port for the test server");
    }
    ::getsockname(_listener, reinterpret_cast<sockaddr*>(&address), &size);
    _port = ntohs(address.sin_port);
    // Started last, because the thread uses the listener and the TLS context at once.
    _acceptor = std::thread([this] { accept_all(); });
}

void TestServer::accept_all() {
    for (;;) {
        const int socket = int(::accept(_listener, nullptr, nullptr));
        // Kept before _ending is looked at, so that the connection which only wakes the acceptor
        // is closed with the others, though it is not counted.
        if (socket >= 0) _sockets.push_back(socket);
        if (socket < 0 || _ending) return;
        ++_connections;
        _threads.emplace_back([this, socket] {
            SocketConnection connection(socket, static_cast<SSL_CTX*>(_tls));
            if (connection.sound()) _serve(connection);
        });
    }
}

// The order matters: _ending is set before the connection that wakes accept(), and the acceptor is
// joined before its lists are read. Shutting the sockets down ends reads that still wait, so the
// threads can be joined; a given function that does not return after "" would hold this up.
// Closing comes after that, so no thread meets a socket number that was given out anew.
TestServer::~TestServer() {
    _ending = true;
    const int last = int(::socket(AF_INET, SOCK_STREAM, 0));  // for which the acceptor wakes
    const sockaddr_in address = on_this_machine(_port);
    ::connect(last, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    _acceptor.join();
    for (const int socket : _sockets) ::shutdown(socket, BOTH_WAYS);
    for (std::thread& thread : _threads) thread.join();
    _sockets.insert(_sockets.end(), {last, _listener});
    for (const int socket : _sockets) engine::sockets::close(socket);
    SSL_CTX_free(static_cast<SSL_CTX*>(_tls));
}

std::string TestServer::url(const std::string& path) const {
    return (_tls ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(_port) + path;
}

}  // namespace test_support
