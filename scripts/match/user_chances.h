// Sees to it that the user has something to do in the field, and that nobody is punished for doing it badly. Some of
// the opponents' hits are sent to him, sooner where he learns or has waited. Who has missed one gets the next with the
// bases empty; after two in a half-inning the rest are for others. A long wait brings him one more, unless two have
// cost him runs.
#pragma once

#include "engine/core/math.h"

class DemoMatch;

class UserChances {
public:
    explicit UserChances(DemoMatch& match) : _match(match) {}
    void advance(double dt);                                    // after each step
    // Velocity with which a hit leaves the bat.
    engine::DVec3 steer(const engine::DVec3& point, const engine::DVec3& velocity);

private:
    void _judge_play();
    bool _spares() const;
    int _need() const;
    int _neighbour(const engine::DVec3& velocity) const;        // slot

    int _without_him = 1;                                       // hits since one was for him
    int _missed_in_a_row = 0;                                   // balls that were his to get
    double _idle = 0;                                           // s that he has watched since one was his to get
    struct Half {
        int serial = -1;                                        // of the rules
        int had = 0;                                            // hits that were his to get
        int missed = 0, costly = 0;                             // balls: nobody was out; runs came in
    } _half;
    struct Play {                                               // from a hit to the next plate
        bool on = false, sent = false, had = false;             // sent to him; it was his to get
        bool held = false;                                      // by him
        int batter = -1, outs = 0, score = 0;                   // of the opponents, before it
    } _play;
    DemoMatch& _match;
};
