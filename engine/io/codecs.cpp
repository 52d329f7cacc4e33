#include "engine/io/codecs.h"

#include <algorithm>
#include <array>

#include <zlib.h>

namespace engine {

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

static constexpr std::string_view BASE64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string base64(const Bytes& data) {
    std::string out((data.size() + 2) / 3 * 4, '=');
    char* letter = out.data();
    for (size_t i = 0; i < data.size(); i += 3, letter += 4) {
        const size_t left = std::min<size_t>(data.size() - i, 3);
        const uint32_t three = uint32_t(data[i]) << 16 | uint32_t(left > 1 ? data[i + 1] : 0) << 8 |
                               uint32_t(left > 2 ? data[i + 2] : 0);
        for (size_t k = 0; k <= left; ++k) letter[k] = BASE64[three >> (18 - 6 * k) & 63];
    }
    return out;
}

std::optional<Bytes> from_base64(std::string_view text) {
    static constexpr auto VALUES = [] {
        std::array<uint8_t, 256> values{};
        for (size_t i = 0; i < BASE64.size(); ++i) values[uint8_t(BASE64[i])] = uint8_t(i);
        return values;
    }();
    Bytes out(text.size() / 4 * 3);
    uint8_t* byte = out.data();
    for (size_t i = 0; i + 4 <= text.size(); i += 4) {
        uint32_t three = 0;
        for (size_t k = 0; k < 4; ++k) three = three << 6 | VALUES[uint8_t(text[i + k])];
        for (const int shift : {16, 8, 0}) *byte++ = uint8_t(three >> shift);
    }
    const size_t padding = text.ends_with("==") ? 2 : text.ends_with("=") ? 1 : 0;
    out.resize(out.size() - std::min(padding, out.size()));
    // What was no letter of the alphabet shows here, and stray bits and padding too: one text for one content.
    if (base64(out) != text) return {};
    return out;
}

}  // namespace engine
