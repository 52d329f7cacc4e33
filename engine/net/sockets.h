// The system's sockets. Most of their calls have the same names everywhere: here are those, and what goes by others.
#pragma once

#ifdef _WIN32
#include <winsock2.h>
#include <ws2tcpip.h>
#else
#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#endif

#include <openssl/types.h>

namespace engine::sockets {

void prepare();                          // before all others. No peer that hangs up ends the program any more
int open(int family);                    // a stream that never waits; -1: there is none
void close(int socket);
bool connecting();                       // connect() has failed only in that it goes on
bool would_wait();                       // send() or recv() has failed only in that there is nothing to do yet
bool settled(int socket);                // whether connect() is over, well or not
bool trust_systems_own(SSL_CTX* context);  // whom the system trusts, this connection does

}  // namespace engine::sockets
