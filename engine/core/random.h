// Random numbers that come out the same on every machine. The whole state is one whole number, so a game can be
// saved in the middle and go on alike. The order of draws is part of a component: do not reorder calls.
#pragma once

#include <cstdint>

namespace engine {

class Random {
public:
    explicit Random(int64_t seed = 0) { reseed(seed); }

    void reseed(int64_t seed);
    void seed_from_system();

    int64_t state() const { return int64_t(_state); }
    void set_state(int64_t state) { _state = uint64_t(state); }

    uint32_t next();                             // any 32 bits
    double uniform();                            // [0, 1)
    double range(double from, double to);        // [from, to)
    int64_t integer(int64_t from, int64_t to);   // both ends included; from > to counts as swapped
    double normal(double mean = 0.0, double deviation = 1.0);  // always two draws

private:
    uint64_t _state = 0;
};

// Stable on every machine; for seeds made of texts.
uint32_t text_hash(const char* text);

}  // namespace engine
