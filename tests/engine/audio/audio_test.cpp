/*
 * Plays sounds into memory and measures what comes out, without a sound card. In the tests with an
 * Ear, time moves on by the seconds given to update(), so they need not wait and their positions
 * can be reckoned. hear() gives the loudness of both sides, and most checks compare two such
 * values rather than fix one. Sounds played in space also need a frame of the tree after each
 * move, before the device is updated.
 */
#include <cmath>
#include <filesystem>

#include <gtest/gtest.h>

#include "engine/audio/sound_player.h"
#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// A step of 0.2 radians at 22050 samples a second is a tone of about 700 Hz.
std::shared_ptr<Sound> tone(double seconds, double loudness = 0.5) {
    std::vector<double> samples;
    for (int i = 0; i < int(seconds * 22050); ++i) samples.push_back(std::sin(i * 0.2) * loudness);
    return Sound::of(samples, 22050);
}

struct Ear : testing::Test {
    // Declared before the tree and so destroyed after it: the players in the tree go while there
    // is still a device.
    std::unique_ptr<AudioDevice> device = AudioDevice::open(AudioDevice::Output::memory);
    Tree tree;
    // Loudness of the left and the right side over the next moment.
    std::pair<double, double> hear(double seconds = 0.05) {
        // This first stretch is thrown away, so each call moves time on by 0.05 s more than it was
        // asked for.
        device->update(0.05);  // gains glide
        std::vector<int16_t> heard;
        device->update(seconds, &heard);
        double left = 0, right = 0;
        for (size_t i = 0; i + 1 < heard.size(); i += 2) {
            left += std::pow(heard[i] / 32768.0, 2);
            right += std::pow(heard[i + 1] / 32768.0, 2);
        }
        // The samples alternate between left and right, so each side has half of them, hence the
        // 2. A full sine of height 0.5 gives about 0.35.
        return {std::sqrt(2 * left / double(heard.size())), std::sqrt(2 * right / double(heard.size()))};
    }
};

}  // namespace

TEST_F(Ear, APlayerPausesKeepingItsPlaceAndEndsInTime) {
    auto& player = tree.root().make<SoundPlayer>("Player");
    player.sound = tone(1);
    // Starts 0.2 s into the tone, which is at about 0.3 when it is paused. The 0.7 s that are left
    // end within the 1.5 s heard later.
    player.play(0.2);
    EXPECT_GT(hear().first, 0.1);
    player.set_paused(true);
    const double at = player.position();
    EXPECT_LT(hear(0.5).first, 0.001);
    // A paused player still counts as playing, and its position stands still.
    EXPECT_TRUE(player.playing());
    EXPECT_NEAR(player.position(), at, 0.001);
    player.set_paused(false);
    hear(1.5);
    EXPECT_FALSE(player.playing());
}

TEST_F(Ear, WhatEndedStaysSilentAfterAPause) {
    Voice voice;
    voice.start(tone(0.2), 0);
    hear(0.5);
    // In OpenAL, playing a stopped source starts it from its beginning, so the end of a pause must
    // leave an ended voice alone.
    voice.set_paused(true);
    voice.set_paused(false);
    EXPECT_LT(hear().first, 0.001);
    EXPECT_FALSE(voice.playing());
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
    // Beyond unit_size loudness falls with one over the distance: from 4 to 8 it halves.
    EXPECT_NEAR(far.second / near.second, 0.5, 0.08);
    // Just past max_distance there is silence, where the distance alone would still leave
    // something to hear.
    player.set_position({11, 0, 0});
    tree.frame(0.016);
    EXPECT_LT(hear().second, 0.001);
}

TEST_F(Ear, WhatIsAtTheHeadIsHeardOnBothSides) {
    auto& player = tree.root().make<SoundPlayer3D>("Player");
    player.sound = tone(1)->copy(true);
    player.play();
    // All three places are to the left and within about 1.3 m. The left ear must be ahead, but by
    // less than double, so that a sound this close does not leave the other ear.
    for (const Vec3& at : {Vec3(-0.5f, -0.2f, -0.3f), {-0.6f, 0, 0}, {-0.9f, -0.3f, 0.9f}}) {
        player.set_position(at);
        tree.frame(0.016);
        const auto [left, right] = hear();
        EXPECT_GT(left, right * 1.05) << at.z;
        EXPECT_LT(left, right * 2) << at.z;
    }
}

TEST_F(Ear, TheMasterMutesEverything) {
    auto& player = tree.root().make<SoundPlayer>("Player");
    player.sound = tone(2);
    player.play();
    const double loud = hear().first;
    // A gain of -6.02 dB is 10^(-6.02 / 20), about one half. Muting then has to win over a full
    // gain of 0 dB.
    device->set_master(-6.02, false);
    EXPECT_NEAR(hear().first / loud, 0.5, 0.05);
    device->set_master(0, true);
    EXPECT_LT(hear().first, 0.001);
}

TEST_F(Ear, AMuffledVoiceBecomesClearAgain) {
    std::vector<double> hiss;
    // Two samples up and two down make a wave of 11025 Hz, high enough for a low pass to take most
    // of it away.
    for (int i = 0; i < 44100; ++i) hiss.push_back(i % 4 < 2 ? 0.3 : -0.3);
    Voice voice;
    voice.start(Sound::of(hiss, 44100), 0);
    const double clear = hear().first;
    voice.set_low_pass(0.1);
    EXPECT_LT(hear().first, clear * 0.5);
    voice.set_low_pass(1);
    EXPECT_NEAR(hear().first / clear, 1, 0.05);
}

TEST_F(Ear, AFedVoiceTellsHowMuchIsStillToBeHeard) {
    const std::vector<int16_t> piece(1600, 9000);  // 0.1 s
    Voice voice;
    voice.start_feed(16000);
    EXPECT_EQ(voice.fed_seconds(), 0);
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(voice.feed(piece.data(), piece.size()));
    // Five pieces are 0.5 s, of which 0.25 are now played. One more makes 0.35, so pieces already
    // played must not count again.
    device->update(0.25);
    EXPECT_NEAR(voice.fed_seconds(), 0.25, 0.03);
    EXPECT_TRUE(voice.feed(piece.data(), piece.size()));  // takes the played ones away
    EXPECT_NEAR(voice.fed_seconds(), 0.35, 0.03);
    device->update(1);
    EXPECT_EQ(voice.fed_seconds(), 0);
    // The voice has run dry, and feeding it must also set it going again. hear(0.02) takes 0.07 s
    // in all, which fits into this piece of 0.1 s.
    voice.feed(piece.data(), piece.size());  // after a pause in the speech it goes on
    EXPECT_GT(hear(0.02).first, 0.1);
}

TEST(Sound, AMissingFileIsSilenceAndOneWarning) {
    LogCapture log;
    const auto sound = Sound::load("assets/audio/nothing.ogg");
    // The same path once more must not bring a second warning.
    Sound::load("assets/audio/nothing.ogg");
    EXPECT_GT(sound->length(), 0);
    EXPECT_EQ(log.lines.size(), 1u);
}

// The device has a copy of its own; another one hears the same.
TEST_F(Ear, ASoundFromAFileIsHeldOnce) {
    files::set_resource_root(checkout::folder());
    const auto sound = Sound::load("assets/audio/umpire/strike.wav");
    const double length = sound->length();
    const auto loudness = [&] {
        Voice voice;
        voice.start(sound, 0);
        return hear(length).first;
    };
    const double first = loudness();
    EXPECT_GT(first, 0.001);
    // Capacity and not size is asked, since a cleared vector may keep its memory. The length must
    // be known without the samples.
    EXPECT_EQ(sound->samples.capacity(), 0u);
    EXPECT_EQ(sound->length(), length);
    // The old device is gone before the new one opens. An assignment alone would open the second
    // while the first still lives.
    device.reset();
    device = AudioDevice::open(AudioDevice::Output::memory);
    EXPECT_NEAR(loudness(), first, 0.001);
}

// It lies packed and is unpacked while it plays.
TEST_F(Ear, ALongSoundGoesRoundFromAnyPlace) {
    files::set_resource_root(checkout::folder());
    const auto music = Sound::load("assets/audio/menu/first_pitch.ogg");
    EXPECT_TRUE(music->samples.empty());
    EXPECT_NEAR(music->length(), 60, 0.1);
    Bytes file;
    const auto whole = std::make_shared<Sound>();
    ASSERT_EQ(files::read(files::resource_root() / "assets/audio/menu/first_pitch.ogg", file), Error::ok);
    // Unpacked as a whole, the same file shows what the packed one should sound like.
    ASSERT_EQ(Sound::decode(file, *whole), Error::ok);
    EXPECT_NEAR(whole->length(), music->length(), 0.001);

    music->loop = false;
    Voice voice;
    const auto hear_from = [&](const std::shared_ptr<Sound>& sound) {
        std::vector<int16_t> heard;
        // From 57, two seconds lead to 59, so a packed sound must be able to begin near its end.
        voice.start(sound, 57);
        device->update(2, &heard);
        EXPECT_NEAR(voice.position(), 59, 0.05);
        return heard;
    };
    const std::vector<int16_t> wanted = hear_from(whole), heard = hear_from(music);
    double differs = 0, loud = 0;
    for (size_t i = 4410; i < heard.size(); ++i) {  // the beginning glides in
        differs += std::abs(heard[i] - wanted[i]), loud += std::abs(wanted[i]);
    }
    EXPECT_GT(loud, 0);
    // Unpacking in pieces may differ a little from unpacking at once: 2 percent of the loudness,
    // summed over all samples.
    EXPECT_LT(differs, 0.02 * loud);
    EXPECT_TRUE(voice.playing());
    device->update(2);
    // 59 + 2.1 lies past the end at 60, so without a loop the voice has stopped.
    device->update(0.1);
    EXPECT_FALSE(voice.playing());

    music->loop = true;
    voice.start(music, 59);
    device->update(3);
    EXPECT_TRUE(voice.playing());
    // With the loop 59 + 3 goes round at 60 and comes to 2.
    EXPECT_NEAR(voice.position(), 2, 0.1);
}

TEST(Sound, WithoutADeviceTimeGoesOn) {
    Voice voice;
    voice.start(tone(0.02), 0);
    EXPECT_TRUE(voice.playing());
    // Nothing updates a device here, so the voice has to end by the passing of real time, or this
    // loop would not.
    while (voice.playing()) {
    }
    EXPECT_NEAR(voice.position(), 0.02, 0.001);
}
