// Two players of a club speak to each other from one program to another, through the real lobby server, in real time.
// Writes what the second one hears, and tells how late and how whole it came.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>

#include <sys/wait.h>
#include <unistd.h>

#include "engine/os/device.h"
#include "support/club_member.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"
#include "support/wav_file.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60, TAIL = 1;
constexpr int RATE = 44100;

double now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

// Runs a player's frames in real time; `frame` gets the seconds since the beginning.
template <class Frame> void live(ClubMember& member, double seconds, Frame frame) {
    // at is taken before the frame's work, and the sleep fills only what is left of 1/60 s. A
    // frame that took longer is not made up for, so the distance between two values of at varies.
    for (const double begin = now(); now() - begin < seconds;) {
        const double at = now() - begin;
        frame(at);
        member.step();
        std::this_thread::sleep_for(std::chrono::duration<double>(std::max(0.0, DT - (now() - begin - at))));
    }
}

// Cuts off the spaces with which tell() fills a code up to 12 bytes.
std::string word(const char* text) { return {text, std::strcspn(text, " ")}; }

// The other program: it comes in by the codes on the pipe, and listens.
int listen(int port, int codes, double seconds, const char* file, int times) {
    const auto ear = AudioDevice::open(AudioDevice::Output::memory);
    ClubMember member("둘", "", port);
    char text[13] = {};
    // The read waits until the speaker has written, which keeps the order: first there is a club
    // to join, then a room to enter.
    if (read(codes, text, 12) != 12) return 1;
    member.join(word(text));
    if (read(codes, text, 12) != 12) return 1;
    member.enter(word(text));
    std::vector<int16_t> heard;
    const double begun = now();  // by the clock that both share
    double last = 0;
    live(member, seconds, [&](double at) {
        ear->update(at - last, &heard);
        last = at;
    });
    return write(times, &begun, sizeof begun) != sizeof begun || !write_wav(file, heard, RATE);
}

// The root mean square of each 10 ms, over all channels together: at 44100 Hz in stereo that is
// 882 samples a level. A level stands for about the same time at any rate, so two recordings can
// be compared. A rest shorter than that is dropped.
std::vector<double> loudness(const std::vector<int16_t>& samples, int channels, int rate) {
    const size_t step = size_t(rate / 100) * size_t(channels);  // 10 ms
    std::vector<double> levels;
    for (size_t at = 0; at + step <= samples.size(); at += step) {
        double sum = 0;
        for (size_t i = at; i < at + step; ++i) sum += double(samples[i]) * samples[i];
        levels.push_back(std::sqrt(sum / double(step)));
    }
    return levels;
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::fputs("talk SPEECH.wav HEARD.wav\n", stderr);
        return 2;
    }
    Sound speech;
    Bytes bytes;
    if (files::read(arguments[1], bytes) != Error::ok || Sound::decode(bytes, speech) != Error::ok) return 2;
    const TemporaryFolder folder;
    const test_support::RunningServer server({"--plain"});
    int codes[2], times[2];
    if (pipe(codes) || pipe(times)) return 1;
    const double length = speech.length();
    const pid_t other = fork();
    // The pipes exist before the fork, so both sides have them. _exit() leaves without destroying
    // this copy's server and folder, which are the parent's to end. The listener gets 2 s more,
    // since it starts before the speaker's last wait and half second.
    if (other == 0) _exit(listen(server.lobby_port(), codes[0], length + TAIL + 2, arguments[2], times[1]));

    ClubMember speaker("하나", "바람", server.lobby_port());
    const auto tell = [&](std::string code) {
        code.resize(12, ' ');
        return write(codes[1], code.data(), 12) == 12;
    };
    if (!tell(speaker.invite())) return 1;
    speaker.press("클럽 대기실 만들기");
    speaker.wait("대기실  ");
    if (!tell(speaker.code("대기실"))) return 1;
    speaker.wait("둘");
    live(speaker, 0.5, [](double) {});
    // Brings the speech to 44100 Hz from its first channel, by taking the nearest earlier sample:
    // at 22050 Hz each is used twice.
    for (double at = 0; at < length; at += 1.0 / RATE) {
        speaker.microphone->samples.push_back(speech.samples[size_t(at * speech.rate) * size_t(speech.channels)]);
    }
    speaker.find<Button>("누르고 말하기")->button_down.emit();
    const double said = now();
    // All samples are in place already; ready grows with the clock, to 22050 after half a second,
    // as if they were being spoken now.
    live(speaker, length + TAIL, [&](double at) { speaker.microphone->ready = size_t(at * RATE); });
    int status = 1;
    waitpid(other, &status, 0);
    double begun = 0;
    Sound heard;
    // status comes first: a listener that failed may have written no time, and the read would then
    // wait without end, as this process holds the writing end open too.
    if (status || read(times[0], &begun, sizeof begun) != sizeof begun ||
        files::read(arguments[2], bytes) != Error::ok || Sound::decode(bytes, heard) != Error::ok) {
        std::fputs("the other heard nothing\n", stderr);
        return 1;
    }
    // Where the loudness of the two runs alike.
    const std::vector<double> in = loudness(speech.samples, speech.channels, speech.rate);
    const std::vector<double> out = loudness(heard.samples, heard.channels, heard.rate);
    // Near 1 where the levels rise and fall together, however loud either is, and 0 where one is
    // silent while the other sounds. Starting at 1 keeps silence from dividing by zero.
    const auto alike = [&](size_t shift) {
        double both = 0, one = 1, two = 1;
        for (size_t i = 0; i < in.size() && i + shift < out.size(); ++i) {
            both += in[i] * out[i + shift];
            one += in[i] * in[i];
            two += out[i + shift] * out[i + shift];
        }
        return both / std::sqrt(one * two);
    };
    size_t best = 0;
    for (size_t shift = 0; shift < out.size(); ++shift) best = alike(shift) > alike(best) ? shift : best;
    // With begun at 10.0, a best shift of 80 levels and said at 10.6, the speech came 0.2 s late.
    const double late = begun + double(best) / 100 - said;
    std::printf("%.1f s of speech, %.0f ms late, %.1f %% alike\n", length, late * 1000, alike(best) * 100);
    return late > 0.3 || alike(best) < 0.9;
}
