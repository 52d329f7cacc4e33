/*
 * Verifies RS256 tokens against the RSA keys of a local key set file. check() first has
 * _read_keys() load the file if it changed, picks the key that the token's head names, verifies
 * the signature, and only then looks at the claims. A failure at whatever point gives an empty
 * result that does not tell the reason. check() may replace the keys and takes no lock, so calls
 * on one object must not overlap.
 */
#include "server/id_tokens.h"

#include <algorithm>

#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "server/secrets.h"

namespace server {

namespace json = engine::json;
using engine::Json;

static constexpr size_t TOKEN_LENGTH = 16384;
static constexpr int64_t KEY_FILE_SIZE = 1 << 20, GRACE = 60;  // bytes; seconds
static constexpr int LEAST_KEY_BITS = 2048, DEPTH_LIMIT = 32;

// Turns the URL form of base64 into the common one. "+", "/" and "=" do not belong in it and are
// refused. The padding is put back: 342 characters, a signature of 256 bytes, leave 2 over and get
// "==", while a multiple of 4 gets nothing.
static std::optional<engine::Bytes> from_base64_url(std::string text) {
    if (text.find_first_of("+/=") != text.npos) return {};
    std::replace(text.begin(), text.end(), '-', '+');
    std::replace(text.begin(), text.end(), '_', '/');
    text.append((4 - text.size() % 4) % 4, '=');
    return engine::from_base64(text);
}

// Null stands for both broken base64 and broken JSON.
static Json json_part(const std::string& part) {
    const auto bytes = from_base64_url(part);
    if (!bytes) return nullptr;
    return json::parse({reinterpret_cast<const char*>(bytes->data()), bytes->size()}, DEPTH_LIMIT).value_or(nullptr);
}

// ---------------------------------------------------------------- keys

void IdTokens::Free::operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }

IdTokens::IdTokens(std::filesystem::path key_file, std::string client_id)
    : _file(std::move(key_file)), _client_id(std::move(client_id)) {
    _read_keys();
}

IdTokens::~IdTokens() = default;

// Both numbers come with the highest byte first, as BN_bin2bn() wants them: 65537 is the bytes 1,
// 0, 1. The builder only refers to n and e until the parameters are made, so they are freed at the
// end. The caller owns the key; it is null if OpenSSL did not accept the numbers.
static EVP_PKEY* public_key(const engine::Bytes& modulus, const engine::Bytes& exponent) {
    BIGNUM* const n = BN_bin2bn(modulus.data(), int(modulus.size()), nullptr);
    BIGNUM* const e = BN_bin2bn(exponent.data(), int(exponent.size()), nullptr);
    OSSL_PARAM_BLD* const builder = OSSL_PARAM_BLD_new();
    OSSL_PARAM_BLD_push_BN(builder, OSSL_PKEY_PARAM_RSA_N, n);
    OSSL_PARAM_BLD_push_BN(builder, OSSL_PKEY_PARAM_RSA_E, e);
    OSSL_PARAM* const parameters = OSSL_PARAM_BLD_to_param(builder);
    EVP_PKEY_CTX* const context = EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr);
    EVP_PKEY* key = nullptr;
    if (EVP_PKEY_fromdata_init(context) == 1) EVP_PKEY_fromdata(context, &key, EVP_PKEY_PUBLIC_KEY, parameters);
    EVP_PKEY_CTX_free(context);
    OSSL_PARAM_free(parameters);
    OSSL_PARAM_BLD_free(builder);
    BN_free(e);
    BN_free(n);
    return key;
}

// A file that is gone or damaged leaves no keys: rather nobody signs in than someone with a key that was withdrawn.
void IdTokens::_read_keys() {
    if (_file.empty()) return;
    std::error_code missing;
    const auto changed = std::filesystem::last_write_time(_file, missing);  // the least of all times for a missing one
    // A missing file has the same time at each look, so its loss is logged once and not at every
    // check.
    if (changed == _read_at) return;
    // The time was taken before reading: a file replaced meanwhile shows a newer one and is read
    // again at the next check.
    _read_at = changed;
    _keys.clear();
    std::string text;
    if (engine::files::read_text(_file, text, KEY_FILE_SIZE) != engine::Error::ok) {
        engine::log_error("cannot read the keys for signing in: " + _file.string());
        return;
    }
    const Json set = json::parse(text, DEPTH_LIMIT).value_or(nullptr);
    for (const Json& entry : json::at(set, "keys")) {
        const auto modulus = from_base64_url(json::text(json::at(entry, "n")));
        const auto exponent = from_base64_url(json::text(json::at(entry, "e")));
        // An entry of another kind or a damaged one is passed over; the others still count.
        if (json::text(json::at(entry, "kty")) != "RSA" || !modulus || !exponent) continue;
        // Keys that are too short are dropped. Of two entries with the same id the later one
        // stays.
        std::unique_ptr<EVP_PKEY, Free> key(public_key(*modulus, *exponent));
        if (key && EVP_PKEY_get_bits(key.get()) >= LEAST_KEY_BITS)
            _keys[json::text(json::at(entry, "kid"))] = std::move(key);
    }
    if (_keys.empty()) engine::log_error("no keys for signing in: " + _file.string());
}

// ---------------------------------------------------------------- tokens

static bool signed_by(EVP_PKEY* key, std::string_view text, const engine::Bytes& signature) {
    EVP_MD_CTX* const context = EVP_MD_CTX_new();
    const bool sound = EVP_DigestVerifyInit(context, nullptr, EVP_sha256(), nullptr, key) == 1 &&
                       EVP_DigestVerify(context, signature.data(), signature.size(),
                                        reinterpret_cast<const uint8_t*>(text.data()), text.size()) == 1;
    EVP_MD_CTX_free(context);
    return sound;
}

std::optional<IdTokens::Person> IdTokens::check(std::string_view token, std::string_view nonce, int64_t now) {
    _read_keys();
    // An empty client id must stop here, or it would equal an empty "aud" below.
    if (_client_id.empty() || token.size() > TOKEN_LENGTH) return {};
    const std::vector<std::string> parts = engine::split(token, ".");
    if (parts.size() != 3) return {};
    const Json head = json_part(parts[0]);
    const auto key = _keys.find(json::text(json::at(head, "kid")));
    const auto signature = from_base64_url(parts[2]);
    // The token's "alg" is only compared, never used to choose a method, so "none" or "HS256" ends
    // here.
    if (json::text(json::at(head, "alg")) != "RS256" || key == _keys.end() || !signature) return {};
    // Signed is the text as it was sent, up to the last dot: "h.c" of "h.c.s". The claims mean
    // nothing before this has passed.
    if (!signed_by(key->second.get(), token.substr(0, token.rfind('.')), *signature)) return {};

    const Json claims = json_part(parts[1]);
    const auto claim = [&](std::string_view name) { return json::text(json::at(claims, name)); };
    const std::string issuer = claim("iss"), subject = claim("sub");
    const bool meant_for_us = (issuer == "https://accounts.google.com" || issuer == "accounts.google.com") &&
                              claim("aud") == _client_id && same_secret(claim("nonce"), nonce);
    // The grace allows for clocks that differ: with "exp" 1000 a token still passes at 1060 and
    // fails at 1061.
    if (!meant_for_us || subject.empty() || now - GRACE > json::whole(json::at(claims, "exp"))) return {};
    return Person{subject, claim("name")};
}

}  // namespace server
