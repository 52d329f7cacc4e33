#include <cmath>
#include <filesystem>

#include <gtest/gtest.h>

#include "engine/audio/sound_player.h"
#include "engine/core/log.h"
#include "engine/scene/tree.h"

using namespace engine;

namespace {

std::shared_ptr<Sound> tone(double seconds, double loudness = 0.5) {
    std::vector<double> samples;
    for (int i = 0; i < int(seconds * 22050); ++i) samples.push_back(std::sin(i * 0.2) * loudness);
    return Sound::of(samples, 22050);
}

struct Ear : testing::Test {
    std::unique_ptr<AudioDevice> device = AudioDevice::open(AudioDevice::Output::memory);
    Tree tree;
    // Loudness of the left and the right side over the next moment.
    std::pair<double, double> hear(double seconds = 0.05) {
        device->update(0.05);  // gains glide
        std::vector<int16_t> heard;
        device->update(seconds, &heard);
        double left = 0, right = 0;
        for (size_t i = 0; i + 1 < heard.size(); i += 2) {
            left += std::pow(heard[i] / 32768.0, 2);
            right += std::pow(heard[i + 1] / 32768.0, 2);
        }
        return {std::sqrt(2 * left / double(heard.size())), std::sqrt(2 * right / double(heard.size()))};
    }
};

}  // namespace

TEST_F(Ear, APlayerPausesKeepingItsPlaceAndEndsInTime) {
    auto& player = tree.root().make<SoundPlayer>("Player");
    player.sound = tone(1);
    player.play(0.2);
    EXPECT_GT(hear().first, 0.1);
    player.set_paused(true);
    const double at = player.position();
    EXPECT_LT(hear(0.5).first, 0.001);
    EXPECT_TRUE(player.playing());
    EXPECT_NEAR(player.position(), at, 0.001);
    player.set_paused(false);
    hear(1.5);
    EXPECT_FALSE(player.playing());
}

TEST_F(Ear, LoudnessFallsWithDistanceAndTellsTheSide) {
    auto& player = tree.root().make<SoundPlayer3D>("Player");
    player.sound = tone(1)->copy(true);
    player.unit_size = 2;
    player.max_distance = 10;
    player.set_position({4, 0, 0});
    player.play();
    tree.frame(0.016);
    const auto near = hear();
    EXPECT_GT(near.second, near.first * 1.5);
    player.set_position({8, 0, 0});
    tree.frame(0.016);
    const auto far = hear();
    EXPECT_NEAR(far.second / near.second, 0.5, 0.08);
    player.set_position({11, 0, 0});
    tree.frame(0.016);
    EXPECT_LT(hear().second, 0.001);
}

TEST_F(Ear, TheMasterMutesEverything) {
    auto& player = tree.root().make<SoundPlayer>("Player");
    player.sound = tone(2);
    player.play();
    const double loud = hear().first;
    device->set_master(-6.02, false);
    EXPECT_NEAR(hear().first / loud, 0.5, 0.05);
    device->set_master(0, true);
    EXPECT_LT(hear().first, 0.001);
}

TEST(Sound, AMissingFileIsSilenceAndOneWarning) {
    LogCapture log;
    const auto sound = Sound::load("assets/audio/nothing.ogg");
    Sound::load("assets/audio/nothing.ogg");
    EXPECT_GT(sound->length(), 0);
    EXPECT_EQ(log.lines.size(), 1u);
}

TEST(Sound, WithoutADeviceTimeGoesOn) {
    Voice voice;
    voice.start(tone(0.02), 0);
    EXPECT_TRUE(voice.playing());
    while (voice.playing()) {
    }
    EXPECT_NEAR(voice.position(), 0.02, 0.001);
}
