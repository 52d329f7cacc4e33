/*
 * Keeps a certificate authority of its own in a folder and signs a new server certificate with it
 * at each call of make_certificate. The authority is read back if it is there and made otherwise,
 * or renewed once expired. certify builds a certificate without signing it; the caller adds what
 * is still lacking, signs, and only then saves. The two functions at the end work on any
 * certificate file and tell which host it names and whether it covers a given one. Failures while
 * making one are thrown as runtime_error.
 */
#include "server/certificates.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/x509v3.h>
#include <unistd.h>

#include "engine/core/log.h"
#include "engine/io/files.h"
#include "server/addresses.h"

namespace server {

namespace {

// Makes a deleter out of a C release function. unique_ptr does not call it for null, so a failed
// open or read needs no special care.
template <auto release> struct Release {
    template <class T> void operator()(T* held) const { release(held); }
};
using Key = std::unique_ptr<EVP_PKEY, Release<EVP_PKEY_free>>;
using Certificate = std::unique_ptr<X509, Release<X509_free>>;
using Names = std::unique_ptr<GENERAL_NAMES, Release<GENERAL_NAMES_free>>;
using File = std::unique_ptr<FILE, Release<std::fclose>>;

constexpr int64_t DAY = 86400;
constexpr int AUTHORITY_HOLDS = 3650, CERTIFICATE_HOLDS = 820;  // days; browsers take none that holds longer

// The context lets OpenSSL take key identifiers from the subject and the issuer. X509_add_ext
// stores a copy, so the extension made here is freed here.
void add_extension(X509* to, X509* issuer, int kind, const std::string& value) {
    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer, to, nullptr, nullptr, 0);
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, kind, value.c_str());
    if (!extension) throw std::runtime_error("cannot certify " + value);
    X509_add_ext(to, extension, -1);
    X509_EXTENSION_free(extension);
}

// Without an issuer it is an authority that vouches for itself.
Certificate certify(EVP_PKEY* key, const std::string& name, time_t from, time_t until, X509* issuer) {
    // It is returned unsigned, because a signature covers the extensions and would no longer fit
    // if one were added later.
    Certificate made(X509_new());
    X509_set_version(made.get(), X509_VERSION_3);
    uint64_t serial = 0;
    // A key that could not be generated arrives here as null and ends in the same error.
    if (!key || RAND_bytes(reinterpret_cast<unsigned char*>(&serial), sizeof serial) != 1)
        throw std::runtime_error("the system gives no random numbers");
    // The shift clears the top bit, so the serial number stays below 2^63 and fits eight bytes as
    // a positive ASN.1 integer.
    ASN1_INTEGER_set_uint64(X509_get_serialNumber(made.get()), serial >> 1);
    ASN1_TIME_set(X509_getm_notBefore(made.get()), from);
    ASN1_TIME_set(X509_getm_notAfter(made.get()), until);
    X509_set_pubkey(made.get(), key);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(made.get()), "CN", MBSTRING_UTF8,
                               reinterpret_cast<const unsigned char*>(name.c_str()), -1, -1, 0);
    X509* by = issuer ? issuer : made.get();
    X509_set_issuer_name(made.get(), X509_get_subject_name(by));
    // This hashes the public key, so the key must be set before. The next extension copies the
    // issuer's identifier, which for an authority is the one just added to itself.
    add_extension(made.get(), by, NID_subject_key_identifier, "hash");
    add_extension(made.get(), by, NID_authority_key_identifier, "keyid:always");
    // Only the authority may sign other certificates; the key of the server's own can merely prove
    // who it is.
    add_extension(made.get(), by, NID_basic_constraints, issuer ? "critical,CA:FALSE" : "critical,CA:TRUE");
    add_extension(made.get(), by, NID_key_usage,
                  issuer ? "critical,digitalSignature" : "critical,keyCertSign,cRLSign");
    return made;
}

// All names and addresses under which a player may reach this machine.
std::string all_names(const std::vector<std::string>& others) {
    // A set, since own_addresses usually finds the loopback addresses again and each name should
    // stand in the certificate once.
    std::set<std::string> names = {"DNS:localhost", "IP:127.0.0.1", "IP:::1"};
    char host[256] = {};
    // The last byte is held back and stays zero, so a host name that was cut off still ends.
    if (gethostname(host, sizeof host - 1) == 0 && host[0]) {
        names.insert(std::string("DNS:") + host);
        names.insert(std::string("DNS:") + host + ".local");
    }
    for (const OwnAddress& address : own_addresses()) names.insert("IP:" + address.text);
    for (const std::string& other : others) names.insert((is_address(other) ? "IP:" : "DNS:") + other);
    std::string joined;
    for (const std::string& name : names) joined += (joined.empty() ? "" : ",") + name;
    return joined;
}

File open(const std::filesystem::path& path) { return File(std::fopen(path.c_str(), "r")); }

// The PEM text is first made in memory, so nothing is written to the path if encoding fails. begin
// points into the BIO's own memory and is valid only while text lives.
template <class Write> void save(const std::filesystem::path& path, Write write) {
    const std::unique_ptr<BIO, Release<BIO_free>> text(BIO_new(BIO_s_mem()));
    const bool made = write(text.get()) == 1;
    char* begin = nullptr;
    const auto length = size_t(BIO_get_mem_data(text.get(), &begin));
    if (!made || engine::files::write_whole(path, {begin, length}, {.owner_only = true}) != engine::Error::ok)
        throw std::runtime_error("cannot write " + path.string());
}
// No cipher is given, so the key stands unencrypted in the file and owner_only alone limits who
// reads it.
void save(const std::filesystem::path& path, EVP_PKEY* key) {
    save(path, [&](BIO* text) { return PEM_write_bio_PrivateKey(text, key, nullptr, nullptr, 0, nullptr, nullptr); });
}
void save(const std::filesystem::path& path, X509* certificate) {
    save(path, [&](BIO* text) { return PEM_write_bio_X509(text, certificate); });
}

}  // namespace

TlsFiles make_certificate(const std::filesystem::path& folder, const std::vector<std::string>& others,
                          const WallClock& clock) {
    time_t now = time_t(clock());
    const auto authority_file = folder / "authority.pem", authority_key_file = folder / "authority.key";
    Key authority_key;
    Certificate authority;
    // The certificate file alone decides whether an authority exists. If it is there but its key
    // is absent, unreadable or of another pair, the call throws instead of replacing it.
    if (engine::files::exists(authority_file)) {
        const File key = open(authority_key_file), certificate = open(authority_file);
        if (key) authority_key.reset(PEM_read_PrivateKey(key.get(), nullptr, nullptr, nullptr));
        if (certificate) authority.reset(PEM_read_X509(certificate.get(), nullptr, nullptr, nullptr));
        // Players trust the old one: it is for the owner to say that a new one shall be made.
        if (!authority_key || !authority || X509_check_private_key(authority.get(), authority_key.get()) != 1)
            throw std::runtime_error(authority_file.string() + " and its key cannot be read");
    }
    // Compared with the clock as it was read, before now is raised to EARLIEST_TIME. A date that
    // cannot be parsed gives 0 and does not count as expired.
    const bool expired = authority && X509_cmp_time(X509_get0_notAfter(authority.get()), &now) < 0;
    if (expired) {
        engine::log_warning("The authority of this server has expired, and a new one was made. Nobody can join who"
                            " has the old file game_server.pem.");
    }
    // The clock may be put right while the server runs.
    now = std::max<time_t>(now, EARLIEST_TIME);
    if (!authority || expired) {
        // With its old key it is still the one that players trust, if it is only this clock that is wrong.
        if (!authority) authority_key.reset(EVP_EC_gen("P-256"));
        // It is valid from EARLIEST_TIME and not from now, so it still holds if the clock is later
        // set back.
        authority = certify(authority_key.get(), "Dalvorin game server", EARLIEST_TIME, now + AUTHORITY_HOLDS * DAY,
                            nullptr);
        X509_sign(authority.get(), authority_key.get(), EVP_sha256());
        // The key goes first: if the run stops between the two, a new authority has no certificate
        // file yet, and the next call makes another instead of failing on a missing key.
        save(authority_key_file, authority_key.get());
        save(authority_file, authority.get());
    }
    // The server's key is new at each call. Players need not notice, as their trust rests on the
    // authority.
    const Key key(EVP_EC_gen("P-256"));
    // Beginning a day early lets in players whose clocks are up to a day behind.
    const Certificate certificate = certify(key.get(), "Dalvorin game server, this machine", now - DAY,
                                            now + CERTIFICATE_HOLDS * DAY, authority.get());
    // These two belong to the server's certificate alone, so certify leaves them out; they must
    // come before the signature.
    add_extension(certificate.get(), authority.get(), NID_ext_key_usage, "serverAuth");
    add_extension(certificate.get(), authority.get(), NID_subject_alt_name, all_names(others));
    X509_sign(certificate.get(), authority_key.get(), EVP_sha256());
    const TlsFiles files{folder / "certificate.pem", folder / "certificate.key"};
    save(files.key, key.get());
    save(files.certificate, certificate.get());
    return files;
}

// Null if the file is missing or holds no certificate; certified_name throws then, and certifies
// says false.
static Certificate read(const std::filesystem::path& path) {
    const File file = open(path);
    return Certificate(file ? PEM_read_X509(file.get(), nullptr, nullptr, nullptr) : nullptr);
}

std::string certified_name(const std::filesystem::path& path) {
    const Certificate certificate = read(path);
    const Names names(certificate ? static_cast<GENERAL_NAMES*>(
                                        X509_get_ext_d2i(certificate.get(), NID_subject_alt_name, nullptr, nullptr))
                                  : nullptr);
    std::string address;
    for (int i = 0; names && i < sk_GENERAL_NAME_num(names.get()); ++i) {
        const GENERAL_NAME* name = sk_GENERAL_NAME_value(names.get(), i);
        if (name->type != GEN_DNS && name->type != GEN_IPADD) continue;
        const ASN1_STRING* const value = name->type == GEN_DNS ? name->d.dNSName : name->d.iPAddress;
        // Built with its length, as ASN.1 strings need not end in a zero and the bytes of an
        // address may contain some.
        const std::string text(reinterpret_cast<const char*>(ASN1_STRING_get0_data(value)),
                               size_t(ASN1_STRING_length(value)));
        if (name->type == GEN_IPADD) address = address_in(text);
        else if (!text.starts_with("*")) return text;
    }
    if (address.empty()) throw std::runtime_error(path.string() + " names no host: say it by --address=NAME");
    return address;
}

bool certifies(const std::filesystem::path& path, const std::string& name) {
    const Certificate certificate = read(path);
    if (!certificate) return false;
    // Addresses and host names are separate kinds of entry, so each needs its own check. The host
    // check also accepts wildcards: *.example.com covers play.example.com.
    if (is_address(name)) return X509_check_ip_asc(certificate.get(), name.c_str(), 0) == 1;
    return X509_check_host(certificate.get(), name.data(), name.size(), 0, nullptr) == 1;
}

}  // namespace server
