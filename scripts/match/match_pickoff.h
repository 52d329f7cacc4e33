// The pitcher throws over to a base: a play of its own, for a pitcher who is a person. He steps off and throws by
// himself; runners who are off their bases turn back when they see it. Now and then one dreams, but never twice. While
// he stands on the rubber, a fielder waits beside each base that is held. A user on first or third has one before him
// who hides neither pitcher nor batter.
#pragma once

#include <map>
#include <set>

#include "engine/core/math.h"

class DemoMatch;

class MatchPickoff {
public:
    explicit MatchPickoff(DemoMatch& match) : _match(match) {}

    enum class Stage : uint8_t { none, step, throwing, flight } stage = Stage::none;
    bool active() const { return stage != Stage::none; }
    int base() const { return _attempt.base; }            // of the latest
    bool available(int base) const;
    bool start(int base);
    void advance_ready();                                 // who waits beside a base
    void advance(double dt);                              // in a live step, before the pitcher moves
    void settle(double dt);                               // after it: ends the play when nothing is at stake any more
    bool released(const engine::Vec3& hand);              // false: that was another throw
    bool holds_throw() const { return active() && stage != Stage::flight; }  // he throws by himself
    void finish();                                        // the play has ended, however

private:
    void _send_runners_back();
    void _throw();
    struct Attempt {                                      // begun anew with each
        int base = 0, receiver = -1;
        double clock = 0, settled = 0;                    // s
        struct Startled {
            double until = 0;                             // s at which he starts back
            bool dreams = false;                          // late, and then in too much of a hurry
        };
        std::map<int, Startled> startled;                 // by runner
    } _attempt;
    std::set<int> _wary;                                  // runners who have seen him throw over
    DemoMatch& _match;
};
