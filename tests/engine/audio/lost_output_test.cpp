// A sound output that goes and comes back. Without a card OpenAL Soft writes into a file, which does the same where the
// disk is full and its folder gone.
#include <algorithm>
#include <cmath>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include "engine/audio/audio_device.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

// OpenAL Soft reads what it shall do once, as the first test of the program asks for sound.
struct FileAsOutput {
    const fs::path folder = fs::temp_directory_path() / ("sound_output_" + std::to_string(getpid()));
    const fs::path card = folder / "card", heard = card / "heard.wav";
    FileAsOutput() {
        fs::create_directories(card);
        std::ofstream(folder / "settings") << "drivers = wave\n[wave]\nfile = " << heard.string() << "\n";
        setenv("ALSOFT_CONF", (folder / "settings").c_str(), 1);
    }
    ~FileAsOutput() { fs::remove_all(folder); }
} const output;

class Unplugged {
public:
    Unplugged() : _before(std::signal(SIGXFSZ, SIG_IGN)) {
        fs::remove_all(output.card);
        getrlimit(RLIMIT_FSIZE, &_room);
        const rlimit none{0, _room.rlim_max};
        setrlimit(RLIMIT_FSIZE, &none);
    }
    ~Unplugged() {
        fs::create_directory(output.card);
        setrlimit(RLIMIT_FSIZE, &_room);
        std::signal(SIGXFSZ, _before);
    }

private:
    void (*_before)(int);
    rlimit _room;
};

}  // namespace

TEST(LostOutput, IsFoundAgainAndNobodyWaitsForItMeanwhile) {
    const auto ear = AudioDevice::open(AudioDevice::Output::speakers);
    ear->set_master(-6, false);
    std::vector<double> samples(22050);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = std::sin(double(i) * 0.2);
    const auto sound = Sound::of(samples, 22050);
    Voice voice;
    std::vector<int16_t> in_memory;
    // As a player does that never ends. False: the wanted output does not come.
    const auto play_until = [&](auto reached) {
        for (int i = 0; i < 3000 && !reached(); ++i) {
            if (!voice.playing()) voice.start(sound, 0);
            ear->update(0.1, &in_memory);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return reached();
    };
    const auto written = [] { return fs::exists(output.heard) && fs::file_size(output.heard) > 20'000; };
    EXPECT_TRUE(play_until(written));
    EXPECT_TRUE(in_memory.empty());
    {
        const Unplugged lost;
        ASSERT_TRUE(play_until([&] { return in_memory.size() > 44100; }));
        EXPECT_NEAR(*std::ranges::max_element(in_memory), 9800, 1500) << "half as loud as it could be, as before";
    }
    EXPECT_TRUE(play_until(written));
    in_memory.clear();
    ear->update(0.1, &in_memory);
    EXPECT_TRUE(in_memory.empty());
}
