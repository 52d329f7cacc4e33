/*
 * Thin wrappers over the POSIX calls; connecting() and would_wait() read errno, so they must
 * directly follow the call that failed.
 */
#include "engine/net/sockets.h"

#include <cerrno>
#include <csignal>

#include <openssl/ssl.h>
#include <poll.h>
#include <unistd.h>

namespace engine::sockets {

void prepare() {
    // Writing to a closed peer then fails with EPIPE instead of raising a signal.
    static const auto before = std::signal(SIGPIPE, SIG_IGN);
    (void)before;
}

int open(int family) { return ::socket(family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0); }
void close(int socket) { ::close(socket); }
bool connecting() { return errno == EINPROGRESS; }
bool would_wait() { return errno == EAGAIN || errno == EINTR; }

bool settled(int socket) {
    // poll() reports errors and hang-ups unasked, so a refused connection counts as settled too.
    pollfd ready{socket, POLLOUT, 0};
    return ::poll(&ready, 1, 0) > 0;
}

bool trust_systems_own(SSL_CTX* context) { return SSL_CTX_set_default_verify_paths(context) == 1; }

}  // namespace engine::sockets
