// sin, pow and the like decide plays, and must be engine/maths in every build, not what the system or the compiler
// brings.
#include <cmath>
#include <cstring>
#include <vector>

#include <gtest/gtest.h>

namespace {

struct Case {
    const char* name;
    double (*of)(double);
    uint32_t digits;  // of all results
};

// Folds 8000 results, for arguments from -494.8 to 494.6763 in steps of 0.1237, into one 32-bit
// hash. A last digit that comes out otherwise in a single result is all but sure to change it.
uint32_t digits_of(const Case& one) {
    uint32_t hash = 2166136261u;
    for (int i = -4000; i < 4000; ++i) {
        const double result = one.of(i * 0.1237);
        uint64_t bits = 0;
        // A result without a value, such as the log of -1, leaves bits at 0 and adds nothing to
        // the hash.
        if (!std::isnan(result)) std::memcpy(&bits, &result, sizeof(bits));  // whose sign is the processor's
        // Shifting takes the lowest byte first whatever the byte order of the machine, and stops
        // once the rest is zero, so 0.0 adds nothing either.
        for (; bits > 0; bits >>= 8) hash = (hash ^ uint8_t(bits)) * 16777619u;
    }
    return hash;
}

}  // namespace

TEST(Maths, EveryBuildHasTheSameDigits) {
    // Dividing keeps arguments where a function has something to say: x / 500 stays within 0.99 of
    // zero for asin and acos, x / 99 within 5 for tanh. pow takes the absolute value because a
    // negative base has no power of 1.7.
    const std::vector<Case> cases = {
        {"sin", [](double x) { return std::sin(x); }, 0x02147426},
        {"cos", [](double x) { return std::cos(x); }, 0xd80f06b6},
        {"tan", [](double x) { return std::tan(x); }, 0x6f9b2ed0},
        {"asin", [](double x) { return std::asin(x / 500); }, 0xe0291a28},
        {"acos", [](double x) { return std::acos(x / 500); }, 0xf2fdf45b},
        {"atan", [](double x) { return std::atan(x); }, 0x934e6069},
        {"atan2", [](double x) { return std::atan2(x, 7.1); }, 0x6259e68e},
        {"tanh", [](double x) { return std::tanh(x / 99); }, 0x4d88c4e1},
        {"exp", [](double x) { return std::exp(x); }, 0x9137ec71},
        {"log", [](double x) { return std::log(x); }, 0xb5a72b01},
        {"log10", [](double x) { return std::log10(x); }, 0x92aed065},
        {"pow", [](double x) { return std::pow(std::abs(x), 1.7); }, 0x9f216785},
        {"hypot", [](double x) { return std::hypot(x, 31.7); }, 0xf51a8573},
        {"sin, single", [](double x) { return double(std::sin(float(x))); }, 0x3029b959},
        {"pow, single", [](double x) { return double(std::pow(std::abs(float(x)), 1.7f)); }, 0x31a27c7c},
        {"of one angle", [](double x) { return double(std::sin(float(x)) * std::cos(float(x))); }, 0x26cf36b1},
    };
    for (const Case& one : cases) EXPECT_EQ(digits_of(one), one.digits) << one.name;
}
