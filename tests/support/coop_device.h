// One of the two devices of a match for friends: the whole game, used by somebody who goes all the way by its buttons,
// from the lobby to the room, through the match and back. And what may be seen on it.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/random.h"
#include "scripts/match/scripted_player.h"
#include "support/people_watch.h"
#include "support/visitor.h"

class BatteryCoop;

// What a device shows of the match. Plain: it crosses from process to process.
struct CoopSeen {
    int64_t tick = -1, call = 0;
    int phase = 0, inning = 0, half = 0, outs = 0, balls = 0, strikes = 0, plates = 0, verdict = 0, winner = 0;
    int score[2]{}, bases[3]{};
    bool operator==(const CoopSeen&) const = default;
};

struct CoopStatus {
    enum class Where : uint8_t { lobby, room, field, result } where{};
    CoopSeen seen;
    double age = 0;                                      // s of the match's clock, that is shown
    bool held = false, done = false;                     // done: he has played, and is in the lobby again
    bool can_watch = false, watches = false;             // the last play
    char code[16]{}, badge[160]{}, room[240]{}, result[64]{}, fault[240]{};
    int faults = 0;

    // --- by the device that plays the match
    int pitches = 0, own_pitches = 0, pickoffs = 0;      // of both teams; his
    int met = 0, caught = 0;                             // met: that the batter left to the catcher
    double catchers_step = 0;                            // m, the longest of a frame; by both devices
    int jumps = 0;                                       // of all others, farther than men run; likewise
    double jump = 0;                                     // m, the longest step
    int thieves = 0, thrown_out = 0, sent_back = 0;      // sent_back: to their base, by a throw or its threat
    int thrown_home = 0, out_at_home = 0, tags = 0;      // to and by the catcher; tags: of those outs
    double seconds = 0;                                  // of the match's clock
    int64_t heard = 0;                                   // of what the catcher pressed
    // --- by the one that shows it
    double leap = 0;                                     // m, the largest of the shown ball beyond its flight
    int leaps = 0, backward = 0;                         // steps; backward: of a pitch
    int signs = 0;
};

class CoopDevice {
public:
    struct Person {
        bool pitches = false;                            // else he catches
        int64_t seed = 1;
        double reaction = 0.25;                          // s
        double calls_after = 0.5;                        // s that he thinks about a sign
        double mitt_off = 0.08;                          // m from where he called the pitch
        bool calls_dirt = false;                         // every pitch, and blocks it
    };
    explicit CoopDevice(const Person& person, bool drawn = false);
    ~CoopDevice();
    // Which server he plays over: one of this machine; or what it gave him to join it.
    void reach(int port);
    void join(const std::filesystem::path& invitation);

    // A frame, and what he does in it. code: that the friend has passed on.
    const CoopStatus& step(const std::string& code);
    void play_again(int64_t seed, double calls_after);   // once it is done
    bool keeps_what_he_earns();                          // on the disk
    void press_escape();                                 // of a computer's keyboard
    std::string files() const;                           // of his, with what is in them; but for how fast it ran
    BatteryCoop* session() const { return visitor.stadium->battery_coop.get(); }
    DemoMatch& match() const { return *visitor.stadium->demo_match; }
    int thief_to() const { return _thief_to; }           // base, 0: he sees nobody go

    Visitor visitor;
    bool idle = false;                                   // he lets the game alone

private:
    void _press_what_is_next(const std::string& code);
    void _play();
    void _catch();
    void _watch_runners();
    void _call();
    bool _throw(int base);
    void _look_at_ball();
    void _look_at_catcher();
    void _look_at_others();
    void _count();
    void _count_throws_home();
    void _fault(const std::string& what);

    Person _person;
    CoopStatus _status;
    engine::Random _random;
    std::unique_ptr<ScriptedPlayer> _hands;              // while a match is on
    double _next_press = 0;                              // s
    double _holds_since = -1, _threw_at = -10;           // s; of a throw that he loads, and has let go
    int _thief_to = 0;                                   // base
    std::map<int, double> _nearest;                      // m that each runner was off his base at least
    double _saw_thief = -1;                              // s since when; below 0: there is none
    std::optional<engine::Vec3> _ball, _catcher;         // shown, a step ago
    double _ball_speed = 0;                              // m/s, in the frame before
    std::map<int, engine::Vec3> _others;                 // likewise, by slot, and by id behind the slots
    int _half = -1;                                      // the last in which a pitch was awaited
    std::map<int, int> _thieves;                         // runner and the base that he left, in this play
    PeopleWatch _people;
    int _counted = -1;                                   // the rules' play_serial
    bool _goes_home = false;                             // the ball is thrown there
};
