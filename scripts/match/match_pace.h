// How fast a match is played while the user has nothing to do: on the bench, in the field from the end of a play until
// the pitcher winds up for a pitch that will be swung at, on his base until he winds up at all. Only how many steps a
// tick has; a step is the same whoever waits.
#pragma once

#include "engine/core/math.h"

class DemoMatch;

class MatchPace {
public:
    explicit MatchPace(DemoMatch& match) : _match(match) {}
    void begin_match();
    int advance(double dt);        // once a tick; answers its steps
    bool skips() const;            // nobody sees or hears these steps
    bool goes_on() const;          // asked between two of them
    double speed() const;          // times as fast as it would be watched
    bool waits() const;            // this is left out for a user who only looks on

private:
    bool _waits_in_field() const;
    bool _waits_on_base() const;
    bool _is_busy(double dt);
    bool _hears_caster(double dt);
    DemoMatch& _match;
    bool _cuts = false;            // in the field or on a base
    double _rests = 0;             // s that he has had nothing to do
    double _heard = 0;             // s that the commentator has spoken at this change of sides
    engine::Vec3 _look{0.0f};
};
