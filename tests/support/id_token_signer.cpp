/*
 * Makes signed JSON web tokens and the public key that checks them. Header and claims are written
 * as JSON, put into URL-safe base64 and joined by a dot; the signature over that text becomes the
 * third part. Token and public key carry the same kid, by which a verifier finds the right key.
 */
#include "support/id_token_signer.h"

#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>

#include "engine/core/text.h"
#include "engine/io/codecs.h"

using engine::Json;

namespace test_support {

static std::string base64_url(const engine::Bytes& bytes) {
    const std::string text = engine::replaced(engine::replaced(engine::base64(bytes), "+", "-"), "/", "_");
    // Padding goes too: the single byte FF is "/w==" in base64 and "_w" here. Without padding the
    // whole text stays.
    return text.substr(0, text.find('='));
}
std::string base64_url(const Json& value) {
    const std::string text = engine::json::write(value);
    return base64_url(engine::Bytes(text.begin(), text.end()));
}

IdTokenSigner::IdTokenSigner(std::string name) : _name(std::move(name)), _key(EVP_RSA_gen(2048)) {}
IdTokenSigner::~IdTokenSigner() { EVP_PKEY_free(_key); }

Json IdTokenSigner::public_key() const {
    const auto number = [&](const char* which) {
        // Left null, so that OpenSSL allocates the number, which is then ours to free.
        BIGNUM* value = nullptr;
        EVP_PKEY_get_bn_param(_key, which, &value);
        engine::Bytes bytes(size_t(BN_num_bytes(value)));
        BN_bn2bin(value, bytes.data());
        BN_free(value);
        return base64_url(bytes);
    };
    return {{"kty", "RSA"},
            {"kid", _name},
            {"n", number(OSSL_PKEY_PARAM_RSA_N)},
            {"e", number(OSSL_PKEY_PARAM_RSA_E)}};
}

// The method only fills the header's alg. The signature is RSA with SHA-256 whatever it says, so
// another name gives a token whose header and signature disagree.
std::string IdTokenSigner::token(const Json& claims, const std::string& method) const {
    const std::string text = base64_url(Json{{"alg", method}, {"kid", _name}}) + "." + base64_url(claims);
    EVP_MD_CTX* const context = EVP_MD_CTX_new();
    EVP_DigestSignInit(context, nullptr, EVP_sha256(), nullptr, _key);
    const auto* const bytes = reinterpret_cast<const uint8_t*>(text.data());
    // A 2048-bit key signs with 2048 / 8 = 256 bytes; a longer key needs more room here.
    engine::Bytes signature(256);
    size_t length = signature.size();
    EVP_DigestSign(context, signature.data(), &length, bytes, text.size());
    EVP_MD_CTX_free(context);
    return text + "." + base64_url(signature);
}

}  // namespace test_support
