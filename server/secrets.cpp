/*
 * Makes random tokens and codes, hashes tokens, and seals texts with a key so that changes to them
 * show. A seal is a fixed number of hex digits behind the text; is_sealed cuts them off, computes
 * them anew and compares through same_secret.
 */
#include "server/secrets.h"

#include <stdexcept>
#include <vector>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include "engine/core/text.h"
#include "engine/io/codecs.h"

namespace server {

// The alphabet's length divides 256, so every character is as likely as the others.
static std::string random_text(size_t characters, std::string_view alphabet) {
    std::vector<unsigned char> bytes(characters);
    if (RAND_bytes(bytes.data(), int(bytes.size())) != 1)
        throw std::runtime_error("the system gives no random numbers");
    std::string text;
    // 16 characters make 4 bits each, so a token of 48 has 192; the 32 of a code make 5 each.
    for (const unsigned char byte : bytes) text += alphabet[byte % alphabet.size()];
    return text;
}

std::string random_token(size_t characters) { return random_text(characters, "0123456789abcdef"); }
std::string random_code(size_t characters) { return random_text(characters, "ABCDEFGHJKLMNPQRSTUVWXYZ23456789"); }

std::string hash_of(std::string_view token) { return engine::sha256_hex(token); }

// HMAC-SHA256 gives 32 bytes, so SEAL_DIGITS must be even and at most 64.
static std::string seal_of(std::string_view text, std::string_view key) {
    unsigned char seal[EVP_MAX_MD_SIZE];
    HMAC(EVP_sha256(), key.data(), int(key.size()), reinterpret_cast<const unsigned char*>(text.data()), text.size(),
         seal, nullptr);
    std::string digits;
    for (size_t i = 0; i < SEAL_DIGITS / 2; ++i) digits += engine::format("%02x", seal[i]);
    return digits;
}

std::string sealed(const std::string& text, std::string_view key) { return text + seal_of(text, key); }

bool is_sealed(std::string_view text, std::string_view key) {
    // Sizes are unsigned: without this, the subtraction would wrap around for a short text.
    if (text.size() < SEAL_DIGITS) return false;
    const size_t length = text.size() - SEAL_DIGITS;
    return same_secret(text.substr(length), seal_of(text.substr(0, length), key));
}

// CRYPTO_memcmp takes equally long wherever the texts differ, but needs equal lengths, hence the
// size first.
bool same_secret(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace server
