// SHA-256 (FIPS 180-4).
#include <algorithm>
#include <array>
#include <bit>

#include "engine/io/codecs.h"

namespace engine {

// The first bits of the cube roots of the first primes, behind the point.
static constexpr std::array<uint32_t, 64> ROUND{
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
    0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
    0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
    0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
    0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
    0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
    0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
    0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2,
};

// Between calls to add, filled stays within 0 to 63 and only that many leading bytes of block mean
// anything, so block needs no initial value.
struct Sha256::State {
    std::array<uint32_t, 8> sums{0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                                 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
    std::array<uint8_t, 64> block;  // what does not fill one yet
    size_t filled = 0;
    uint64_t bytes = 0;

    void mix(const uint8_t* data) {
        std::array<uint32_t, 64> w;
        // Words are put together with the highest byte first, whatever the processor's own order:
        // 61 62 63 80 becomes 0x61626380.
        for (size_t i = 0; i < 16; ++i) {
            const uint8_t* at = data + 4 * i;
            w[i] = uint32_t(at[0]) << 24 | uint32_t(at[1]) << 16 | uint32_t(at[2]) << 8 | at[3];
        }
        for (size_t i = 16; i < 64; ++i) {
            const uint32_t a = w[i - 15], b = w[i - 2];
            // Shifts bind tighter than ^, so the last term of each bracket is a plain shift that
            // drops bits, not a rotation.
            w[i] = w[i - 16] + w[i - 7] + (std::rotr(a, 7) ^ std::rotr(a, 18) ^ a >> 3) +
                   (std::rotr(b, 17) ^ std::rotr(b, 19) ^ b >> 10);
        }
        auto [a, b, c, d, e, f, g, h] = sums;
        for (size_t i = 0; i < 64; ++i) {
            const uint32_t one = h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + ((e & f) ^ (~e & g)) +
                                 ROUND[i] + w[i];
            const uint32_t two =
                (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
            // The order matters: each variable takes its neighbour's old value before that
            // neighbour is overwritten, and e needs d before c moves into it.
            h = g, g = f, f = e, e = d + one, d = c, c = b, b = a, a = one + two;
        }
        const std::array<uint32_t, 8> mixed{a, b, c, d, e, f, g, h};
        for (size_t i = 0; i < 8; ++i) sums[i] += mixed[i];
    }
};

Sha256::Sha256() : _state(std::make_unique<State>()) {}
Sha256::~Sha256() = default;

void Sha256::add(const uint8_t* data, size_t count) {
    State& s = *_state;
    s.bytes += count;
    while (count > 0) {
        // Whole blocks are mixed straight from the caller's memory, but only while nothing is held
        // back; otherwise bytes would be hashed out of order.
        if (s.filled == 0 && count >= 64) {
            s.mix(data);
            data += 64, count -= 64;
            continue;
        }
        const size_t taken = std::min(count, 64 - s.filled);
        std::copy_n(data, taken, s.block.begin() + ptrdiff_t(s.filled));
        data += taken, count -= taken;
        // The remainder turns a full 64 into 0, which both empties the block and tells the next
        // line to mix it. With 36 bytes held and 30 added, 28 complete the block and 2 start the
        // next.
        s.filled = (s.filled + taken) % 64;
        if (s.filled == 0) s.mix(s.block.data());
    }
}

// Pads through add and does not reset the state, so it comes once, after the last add.
std::string Sha256::finish() {
    State& s = *_state;
    // A bit, blanks up to the last eight bytes of a block, and there the length in bits.
    std::array<uint8_t, 72> end{0x80};
    // Chosen so that filled + blanks + 8 is a multiple of 64: 0 held gives 56, 55 gives 1, and 56
    // gives 64, which spills into a second block and needs all 72 bytes of end.
    const size_t blanks = (119 - s.filled) % 64 + 1;
    // Has to precede the add below, which counts the padding into bytes too. The highest byte goes
    // first.
    for (size_t i = 0; i < 8; ++i) end[blanks + i] = uint8_t(s.bytes * 8 >> (56 - 8 * i));
    add(end.data(), blanks + 8);
    std::string out;
    for (const uint32_t sum : s.sums) {
        // Highest four bits first, eight digits a sum, 64 in all.
        for (int shift = 28; shift >= 0; shift -= 4) out += "0123456789abcdef"[sum >> shift & 15];
    }
    return out;
}

std::string sha256_hex(std::string_view data) {
    Sha256 hash;
    hash.add(reinterpret_cast<const uint8_t*>(data.data()), data.size());
    return hash.finish();
}

}  // namespace engine
