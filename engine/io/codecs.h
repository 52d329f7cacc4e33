// Hashes, compression and base64.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/io/files.h"

namespace engine {

// In slices, for files read in pieces.
class Sha256 {
public:
    Sha256();
    ~Sha256();
    Sha256(const Sha256&) = delete;
    Sha256& operator=(const Sha256&) = delete;
    void add(const uint8_t* data, size_t count);
    std::string finish();  // 64 lower-case hex digits; once

private:
    struct State;
    std::unique_ptr<State> _state;
};
std::string sha256_hex(std::string_view data);

Bytes gzip(const Bytes& data);
// Nothing for damaged data and for more than limit bytes of output.
std::optional<Bytes> gunzip(const Bytes& data, size_t limit);

std::string base64(const Bytes& data);  // standard alphabet, padded
std::optional<Bytes> from_base64(std::string_view text);

}  // namespace engine
