#include "engine/io/codecs.h"

#include <algorithm>

#include <openssl/evp.h>
#include <zlib.h>

namespace engine {

struct Sha256::State {
    EVP_MD_CTX* context = EVP_MD_CTX_new();
    ~State() { EVP_MD_CTX_free(context); }
};

Sha256::Sha256() : _state(std::make_unique<State>()) { EVP_DigestInit_ex(_state->context, EVP_sha256(), nullptr); }
Sha256::~Sha256() = default;

void Sha256::add(const uint8_t* data, size_t count) { EVP_DigestUpdate(_state->context, data, count); }

std::string Sha256::finish() {
    uint8_t digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    EVP_DigestFinal_ex(_state->context, digest, &length);
    std::string out;
    for (unsigned i = 0; i < length; ++i) {
        out += "0123456789abcdef"[digest[i] >> 4];
        out += "0123456789abcdef"[digest[i] & 15];
    }
    return out;
}

std::string sha256_hex(std::string_view data) {
    Sha256 hash;
    hash.add(reinterpret_cast<const uint8_t*>(data.data()), data.size());
    return hash.finish();
}

static constexpr int GZIP_WINDOW = 15 + 16;  // the largest window, with gzip's head and checksum
static constexpr size_t CHUNK = 64 * 1024;

// Runs the compressor or decompressor to the end of the data, at most limit bytes of output.
template <class Step> static std::optional<Bytes> pump(z_stream& stream, const Bytes& data, size_t limit, Step step) {
    Bytes out;
    size_t taken = 0;
    int status = Z_OK;
    while (status == Z_OK) {
        if (stream.avail_in == 0) {
            const size_t slice = std::min<size_t>(data.size() - taken, 1u << 30);
            stream.next_in = const_cast<Bytef*>(data.data() + taken);
            stream.avail_in = uInt(slice);
            taken += slice;
        }
        const size_t before = out.size();
        out.resize(before + CHUNK);
        stream.next_out = out.data() + before;
        stream.avail_out = uInt(CHUNK);
        status = step(&stream, taken == data.size() ? Z_FINISH : Z_NO_FLUSH);
        out.resize(out.size() - stream.avail_out);
        if (out.size() > limit) return {};
        // With the last slice in hand a full output page is no fault: there is more to come.
        if (status == Z_BUF_ERROR && stream.avail_out == 0) status = Z_OK;
    }
    if (status != Z_STREAM_END || stream.avail_in != 0 || taken != data.size()) return {};
    return out;
}

Bytes gzip(const Bytes& data) {
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, GZIP_WINDOW, 8, Z_DEFAULT_STRATEGY) != Z_OK) return {};
    auto out = pump(stream, data, SIZE_MAX, deflate);
    deflateEnd(&stream);
    return out.value_or(Bytes());
}

std::optional<Bytes> gunzip(const Bytes& data, size_t limit) {
    z_stream stream{};
    if (inflateInit2(&stream, GZIP_WINDOW) != Z_OK) return {};
    auto out = pump(stream, data, limit, inflate);
    inflateEnd(&stream);
    return out;
}

std::string base64(const Bytes& data) {
    std::string out((data.size() + 2) / 3 * 4 + 1, '\0');
    const int length = EVP_EncodeBlock(reinterpret_cast<uint8_t*>(out.data()), data.data(), int(data.size()));
    out.resize(size_t(length));
    return out;
}

std::optional<Bytes> from_base64(std::string_view text) {
    Bytes out(text.size() / 4 * 3 + 3);
    const int length = EVP_DecodeBlock(out.data(), reinterpret_cast<const uint8_t*>(text.data()), int(text.size()));
    if (length < 0) return {};
    const size_t padding = text.ends_with("==") ? 2 : text.ends_with("=") ? 1 : 0;
    out.resize(size_t(length) - std::min(padding, size_t(length)));
    // The library lets blanks and stray padding pass; one text for one content is stricter.
    if (base64(out) != text) return {};
    return out;
}

}  // namespace engine
