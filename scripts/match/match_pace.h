// How fast a match is played while the user has nothing to do: on the bench, in the field from the call of a pitch until
// a batter swings at the next one, on his base until the pitcher winds up. Only how many steps a tick has; a step is the
// same whoever waits.
#pragma once

class DemoMatch;

class MatchPace {
public:
    explicit MatchPace(DemoMatch& match) : _match(match) {}
    void begin_match();
    int advance(double dt);        // once a tick; answers its steps
    double speed() const;          // times as fast as it would be watched

private:
    bool _may_fly() const;
    bool _waits_in_field() const;
    bool _waits_on_base() const;
    bool _hears_caster(double dt);
    double _seemly() const;
    DemoMatch& _match;
    double _speed = 1;             // in the field
    double _heard = 0;             // s that the commentator has spoken at this change of sides
    double _due = 0;               // share of a step that was not played yet
};
