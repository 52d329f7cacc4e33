/*
 * Steps a 64-bit counter and mixes it down to 32 bits; the other draws are built on next().
 * Uniform, range and integer each advance the state by two steps, normal by four, whatever the
 * values.
 */
#include "engine/core/random.h"

#include <cmath>
#include <random>
#include <utility>

#include "engine/core/math.h"
#include "engine/core/system_seed.h"

namespace engine {

// A counter with a strong finishing mix: any 64-bit state is a good state, and nothing but the state is kept.
uint32_t Random::next() {
    _state += 0x9e3779b97f4a7c15ull;
    uint64_t z = _state;
    z = (z ^ (z >> 30)) * 0xbf58476d1ce4e5b9ull;
    z = (z ^ (z >> 27)) * 0x94d049bb133111ebull;
    return uint32_t((z ^ (z >> 31)) >> 32);
}

void Random::reseed(int64_t seed) { _state = uint64_t(seed) * 0xd1342543de82ef95ull + 0x2545f4914f6cdd1dull; }

static std::optional<int64_t> system_seed;

void Random::seed_from_system() {
    // Counts up so that successive callers differ: a seed of 7 gives 7, then 8.
    if (system_seed) return reseed((*system_seed)++);
    std::random_device device;
    _state = uint64_t(device()) << 32 | device();
}

double Random::uniform() {
    // 27 high bits and 26 low ones fill a double's precision exactly, so the largest result is 1 -
    // 2^-53.
    const uint64_t high = next() >> 5, low = next() >> 6;  // 53 bits
    return double(high << 26 | low) * 0x1.0p-53;
}

double Random::range(double from, double to) { return from + (to - from) * uniform(); }

int64_t Random::integer(int64_t from, int64_t to) {
    if (from > to) std::swap(from, to);
    // Unsigned, so a wide range cannot overflow; the full 64-bit range wraps to 0, which must not
    // reach the remainder.
    const uint64_t count = uint64_t(to) - uint64_t(from) + 1;
    const uint64_t bits = uint64_t(next()) << 32 | next();
    return count == 0 ? int64_t(bits) : int64_t(uint64_t(from) + bits % count);
}

double Random::normal(double mean, double deviation) {
    // 1 - uniform() lies in (0, 1], which keeps zero out of the logarithm.
    const double radius = std::sqrt(-2.0 * std::log(1.0 - uniform()));
    return mean + deviation * radius * std::cos(TAU * uniform());
}

void set_system_seed(std::optional<int64_t> seed) { system_seed = seed; }

uint32_t text_hash(const char* text) {
    uint32_t hash = 2166136261u;
    for (; *text; ++text) hash = (hash ^ uint8_t(*text)) * 16777619u;
    return hash;
}

}  // namespace engine
