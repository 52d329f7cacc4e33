/*
 * Loads the hit and the catches from recordings, and computes the other sounds sample by sample.
 * Seeded noise runs through simple low-pass filters, is shaped by decaying envelopes and ends in
 * wav(), which makes 16-bit samples of it. Recordings and footsteps stay in function statics and
 * are shared, while bounces and pitch whips are built anew at each call.
 */
#include "scripts/platform/sfx.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/ready_sounds.h"
#include "engine/core/log.h"
#include "engine/core/math.h"
#include "engine/core/random.h"

namespace sfx {

namespace {

std::shared_ptr<engine::Sound> recording(const std::string& path) {
    if (!engine::files::resource_exists(path)) engine::log_error("Baseball recording was not imported: " + path);
    const auto sound = engine::Sound::load(path);
    engine::make_ready(sound);
    return sound;
}

}  // namespace

std::shared_ptr<engine::Sound> bat_crack() {
    static const auto sound = recording("assets/audio/baseball/bat_contact.wav");
    return sound;
}
std::shared_ptr<engine::Sound> glove_pop() {
    static const auto sound = recording("assets/audio/baseball/fielder_catch.wav");
    return sound;
}
std::shared_ptr<engine::Sound> mitt_pop() {
    static const auto sound = recording("assets/audio/baseball/catcher_mitt.wav");
    return sound;
}

std::shared_ptr<engine::Sound> bounce(bool dirt) {
    // The seed is fixed for each ground, so the noise repeats exactly.
    engine::Random random(dirt ? 3 : 5);
    std::vector<double> samples(2646);  // 0.12 s
    double low = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double t = double(i) / RATE;
        // A one-pole low-pass: each sample closes 22 % of the gap to the noise on dirt, but 12 %
        // otherwise, which sounds duller.
        low += (random.range(-1, 1) - low) * (dirt ? 0.22 : 0.12);
        const double thud = std::sin(engine::TAU * 95 * t) * std::exp(-45 * t) * 0.5;
        samples[i] = (low * std::exp(-70 * t) + thud) * (dirt ? 0.7 : 0.45);
    }
    return wav(samples);
}

std::shared_ptr<engine::Sound> pitch_whip() {
    constexpr double LENGTH = 0.17;  // s
    engine::Random random(48);
    // 3748 samples at 22050 a second last just under LENGTH, so the sine window below closes at
    // almost zero.
    std::vector<double> samples(3748);
    double low = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double t = double(i) / RATE, noise = random.range(-1, 1);
        low += (noise - low) * 0.2;
        const double window = std::sin(engine::PI * t / LENGTH);
        // Noise less its low part leaves the hiss. The squared window starts and ends softly,
        // without a click.
        samples[i] = (noise - low) * window * window * std::exp(-9 * t) * 0.4;
    }
    return wav(samples);
}

// Heel and then toe press into grass, or grind single grains of clay, over a dull thump. Most of it lies above the
// voices of a crowd.
static std::shared_ptr<engine::Sound> make_footstep(bool dirt, int variant) {
    // The toe follows the heel after 0.05, 0.056 or 0.062 s, by variant.
    const double follows = dirt ? 0.4 : 0.3, loudness = dirt ? 1.6 : 2.2, toe = 0.05 + 0.006 * variant;  // s
    engine::Random random(911 + 31 * variant + (dirt ? 10 : 0));
    std::vector<double> samples(3969);  // 0.18 s
    double soft = 0, softer = 0, rumble = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double t = double(i) / RATE, noise = random.range(-1, 1), after = t - toe;
        // On dirt only strong noise comes through, as single grains: 0.9 becomes 1.35, but 0.5
        // becomes 0.15.
        soft += ((!dirt ? noise : std::abs(noise) > 0.8 ? 1.5 * noise : 0.3 * noise) - soft) * follows;
        softer += (soft - softer) * follows;
        // A much slower follower, taken off below, removes the lowest part of the noise.
        rumble += (softer - rumble) * 0.05;
        const double heel = std::min(1.0, t / 0.004) * std::exp(-45 * t);
        // Silent until the toe lands, then up to its peak within 12 ms, weaker than the heel.
        const double ball = after > 0 ? 0.7 * std::min(1.0, after / 0.012) * std::exp(-45 * after) : 0;
        const double thump = 0.2 * std::sin(engine::TAU * (75 + 6 * variant) * t) * heel;
        samples[i] = loudness * (softer - rumble) * (heel + ball) + thump;
    }
    return wav(samples);
}

std::shared_ptr<engine::Sound> footstep(bool dirt, int number) {
    constexpr int VARIANTS = 3;
    static std::shared_ptr<engine::Sound> made[2][VARIANTS];
    // The number must not be negative, since the remainder would then index before the array.
    // Number 4 gives variant 1.
    auto& sound = made[dirt][number % VARIANTS];
    if (!sound) sound = make_footstep(dirt, number % VARIANTS);
    return sound;
}

std::shared_ptr<engine::Sound> wav(const std::vector<double>& samples) {
    auto sound = std::make_shared<engine::Sound>();
    sound->rate = RATE;
    sound->samples.reserve(samples.size());
    // Clamped before the cast, as a louder sample would not fit 16 bits: 1.5 becomes 32000.
    for (const double sample : samples) sound->samples.push_back(int16_t(std::clamp(sample, -1.0, 1.0) * 32000));
    engine::make_ready(sound);
    return sound;
}

}  // namespace sfx
