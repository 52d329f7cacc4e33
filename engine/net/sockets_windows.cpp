#include "engine/net/sockets.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

#include <wincrypt.h>

#include <openssl/ssl.h>

namespace engine::sockets {

void prepare() {
    static WSADATA told;
    static const int problem = ::WSAStartup(MAKEWORD(2, 2), &told);
    (void)problem;  // without it there are no sockets, which is told then
}

int open(int family) {
    const int socket = int(::socket(family, SOCK_STREAM, 0));  // a handle, whose numbers are small
    u_long on = 1;
    if (socket >= 0) ::ioctlsocket(socket, FIONBIO, &on);
    return socket;
}

void close(int socket) { ::closesocket(socket); }
bool connecting() { return ::WSAGetLastError() == WSAEWOULDBLOCK; }
bool would_wait() { return ::WSAGetLastError() == WSAEWOULDBLOCK; }

// WSAPoll never tells of a connection that was refused, before Windows 10 of 2020.
bool settled(int socket) {
    fd_set made, refused;
    FD_ZERO(&made);
    FD_SET(SOCKET(socket), &made);
    refused = made;
    timeval at_once{};
    return ::select(0, nullptr, &made, &refused, &at_once) > 0;
}

// Some authorities are trusted for other things only, such as the signing of programs.
static bool vouches_for_servers(const CERT_CONTEXT* authority) {
    DWORD size = 0;
    if (!::CertGetEnhancedKeyUsage(authority, 0, nullptr, &size)) return false;
    std::vector<CTL_USAGE> room(size / sizeof(CTL_USAGE) + 1);  // the texts lie behind it
    if (!::CertGetEnhancedKeyUsage(authority, 0, room.data(), &size)) return false;
    const std::span uses(room[0].rgpszUsageIdentifier, room[0].cUsageIdentifier);
    if (uses.empty()) return ::GetLastError() == DWORD(CRYPT_E_NOT_FOUND);  // it may do all, or nothing
    return std::ranges::find(uses, std::string_view(szOID_PKIX_KP_SERVER_AUTH)) != uses.end();
}

bool trust_systems_own(SSL_CTX* context) {
    const HCERTSTORE store = ::CertOpenSystemStoreW(0, L"ROOT");
    if (!store) return false;
    for (const CERT_CONTEXT* one = nullptr; (one = ::CertEnumCertificatesInStore(store, one));) {
        const unsigned char* bytes = one->pbCertEncoded;
        X509* const authority = vouches_for_servers(one) ? d2i_X509(nullptr, &bytes, long(one->cbCertEncoded)) : nullptr;
        if (authority) X509_STORE_add_cert(SSL_CTX_get_cert_store(context), authority);
        X509_free(authority);
    }
    return ::CertCloseStore(store, 0);
}

}  // namespace engine::sockets
