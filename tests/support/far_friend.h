// A friend who catches on a device far away, and the relay between the two, in memory: both send what is newest, and
// again 65 ms after each answer. What he sees is as old as on a real line, his hands arrive as late, and he takes the
// time that a person takes. He does no more than one: he holds the mitt where he has called the pitch, throws when he
// sees a thief go, and leaves the rest to the game.
#pragma once

#include <deque>

#include "engine/core/random.h"
#include "scripts/coop/remote_catcher.h"
#include "scripts/match/match_partner.h"
#include "scripts/referee/match_scene.h"

class DemoMatch;

class FarFriend : public MatchPartner {
public:
    struct Habits {
        double delay = 0.1;                          // s there and back
        double reaction = 0.25;                      // s
        double holds = 0.45;                         // s, a throw
        bool calls_dirt = false;                     // every pitch, and holds the block for it
        bool fetches = true;                         // goes after a ball that has got away
    };
    FarFriend(DemoMatch& match, int64_t seed, const Habits& habits);
    ~FarFriend() override;

    RemoteCatcher& catcher() { return *_catcher; }

    bool is_host() const override { return true; }
    void new_plate() override;
    void before_step(double dt) override;
    void after_ball(const engine::Vec3& ball_before) override { _catcher->after_ball(ball_before); }
    bool set() const override { return _catcher->set(); }
    bool settled() const override { return _catcher->settled(); }
    void finish() override;
    void event(Event) override {}
    void toggle_pause() override {}
    Wait wait() const override { return {}; }
    void close() override {}

private:
    struct Sight {                                   // all that he goes by
        MatchPhase phase{};
        double phase_age = 0;
        int plate = -1;                              // the rules' play_serial
        engine::Vec3 self{0.0f}, ball{0.0f};
        bool has_ball = false, got_away = false;
        int thief_to = 0, play_at = 0;               // bases
        int64_t acknowledged = 0;
    };
    Sight _sight() const;
    void _exchange();
    void _act();
    void _call(const Sight& sight);
    void _go_for_ball(const Sight& sight);
    void _throw(int base);
    void _tell(Event event);


    template <class Mine, class His> struct Line {    // of one device to the relay: one exchange at a time
        Mine newest, sent;
        His answer;
        double left = -1, next = 0;                  // s; left below 0: it waits until the next one
        bool met = false;
        // True: there is an answer.
        bool advance(double clock, double delay, Mine& mine_at_relay, const His& his_at_relay);
    };
    Line<Sight, CatcherRecord> _host;
    Line<CatcherRecord, Sight> _guest;
    Sight _sight_at_relay;
    CatcherRecord _hands_at_relay;

    DemoMatch& _match;
    const Habits _habits;
    engine::Random _random;
    std::unique_ptr<RemoteCatcher> _catcher;
    double _clock = 0;                               // s
    double _pictured = -1;                           // s
    std::deque<std::pair<double, Sight>> _noticed;   // by the instant at which he acts on it
    engine::Vec3 _place{0.0f};                       // where his device shows his catcher
    double _pressed_at = -10;
    int64_t _events = 0;
    bool _holds_throw = false;
};
