// Two friends with a game each, a relay between them, and one clock for all three. Each game is a process of its own;
// time runs as fast as they can step. With a real server it runs as for people.
#pragma once

#include <functional>
#include <memory>

#include "support/coop_device.h"
#include "support/running_server.h"
#include "support/slow_line.h"

namespace server {
class Relay;
}

namespace test_support {

class CoopPair {
public:
    struct Order {
        int64_t seed = 1;
        SlowLine::Weather weather;
        bool real_server = false;                        // a process, in real time
        double mitt_off = 0.08;                          // m
        double calls_after = 0.5;                        // s that the catcher thinks about a sign
        bool calls_dirt = false;                         // every pitch, and blocks it
        bool catcher_here = false;                       // in this process, and drawn
        // Both run on as long as neither hears of the other: the same match, sooner. What one wishes waits for that.
        bool ahead = false;
    };
    explicit CoopPair(const Order& order);
    ~CoopPair();
    CoopPair(const CoopPair&) = delete;
    CoopPair& operator=(const CoopPair&) = delete;

    enum Who { PITCHER, CATCHER };
    // end: the match is over for its referee. pick_up: the ball, as a catcher. watch: the last play, if he may.
    // look_away: or back, at another window.
    enum class Wish : uint8_t { none, pause, back, escape, leave, end, idle, pick_up, watch, look_away };
    void step();                                         // a frame on both
    // Until it holds; false: not within so many seconds of the clock.
    bool until(const std::function<bool()>& holds, double seconds = 60);
    const CoopStatus& seen(Who who) const { return _desk(who).status; }
    void wish(Who who, Wish wish) { _desk(who).wish = wish; }  // what he does in the next frame
    void kill(Who who);                                  // his device is off at once
    bool close(Who who);                                 // he closes the game; false: it did not end well
    // Both are in the lobby, and play once more.
    void again(int64_t seed, double calls_after = 0.5);
    bool files_as_before(Who who);                       // after a match,
    bool saves_again(Who who);                           // and what comes after it is kept

    SlowLine& line() { return *_line; }
    CoopDevice* here() { return _here.get(); }
    double now = 0;                                      // s

private:
    static constexpr int MOST_AHEAD = 16;                // frames
    struct Desk {                                        // between the processes
        CoopStatus status;
        int frames = 1;                                  // to be played at once,
        CoopStatus played[MOST_AHEAD];                   // and what each has shown
        Wish wish = Wish::none;
        char code[16]{};
        int64_t seed = 0;
        double calls_after = 0;
        bool again = false, same_files = true, saves = true;
        char folder[64]{};                               // of the player's files
    };
    Desk& _desk(Who who) const { return _desks[who]; }
    static CoopDevice::Person _person(Who who, const Order& order);
    void _live(Who who, const Order& order, int orders, int reports);
    void _start(Who who, const Order& order);

    int _free_frames() const;
    void _play(int frames);

    Desk* _desks;
    const bool _ahead;
    int _frames = 0, _shown = 0;                         // played at once, and shown of them
    struct Process {
        int id = -1, orders = -1, reports = -1;          // pipes
    };
    std::array<Process, 2> _processes;
    std::unique_ptr<server::Relay> _relay;
    std::unique_ptr<RunningServer> _server;
    std::unique_ptr<SlowLine> _line;
    std::unique_ptr<CoopDevice> _here;
};

}  // namespace test_support
