// A friend to play with: a whole game of its own, used by a scripted player, over a server that runs. He makes a room
// or joins yours, and plays one match as slowly as people do.
#include <chrono>
#include <cstdio>
#include <thread>

#include "support/coop_device.h"

using Where = CoopStatus::Where;

namespace {

constexpr const char* HELP = R"(play_friend JOIN [CODE]    exit code 1 where the match does not come to its end
  JOIN    the folder with what others need to join, which ./serve names
  CODE    of the room that you have made; without it he makes one, pitches, and tells its code
)";
constexpr double WAITS = 300;                            // s, for a friend or a line that comes back

// What is new on his screen.
class Log {
public:
    void look(const CoopStatus& status, double now) {
        _say(_code, status.code, "room ", now);
        const std::string badge = status.badge;
        const size_t reason = badge.find(" ms · ");
        _say(_held, reason == badge.npos ? "" : badge.substr(reason + 6), "", now);
        const CoopSeen& seen = status.seen;
        if (seen.tick >= 0) {
            char text[64];
            std::snprintf(text, sizeof text, "%d%c %d:%d, plate %d", seen.inning, seen.half == 0 ? 't' : 'b',
                          seen.score[1], seen.score[0], seen.plates);
            _say(_plate, text, "", now);
        }
        _say(_result, status.result, "", now);
        if (seen != _seen) _changed = now;
        _seen = seen;
    }
    double changed() const { return _changed; }

private:
    static void _say(std::string& last, const std::string& text, const char* what, double now) {
        if (text == last) return;
        last = text;
        if (!text.empty()) std::printf("%7.1f  %s%s\n", now, what, text.c_str());
        std::fflush(stdout);
    }
    std::string _code, _held, _plate, _result;
    CoopSeen _seen;
    double _changed = 0;                                 // s
};

}  // namespace

int main(int count, char** texts) {
    if (count < 2 || count > 3 || texts[1][0] == '-') return std::fputs(HELP, stderr), 2;
    const std::string code = count > 2 ? texts[2] : "";
    using Clock = std::chrono::steady_clock;
    CoopDevice device({.pitches = code.empty(), .seed = Clock::now().time_since_epoch().count() % 100000});
    device.join(texts[1]);
    const Clock::time_point began = Clock::now();
    const double first = device.visitor.now;
    Log log;
    for (;;) {
        const CoopStatus& status = device.step(code);
        const double now = device.visitor.now - first;
        log.look(status, now);
        if (status.faults > 0) return std::printf("FAULT %s\n", status.fault), 1;
        if (status.done && status.where == Where::lobby) return 0;
        if (now - log.changed() > WAITS) return std::puts("FAULT nothing happens"), 1;
        std::this_thread::sleep_until(began + std::chrono::duration<double>(now));
    }
}
