// The friend who catches, in the match that his pitcher's device plays: a body behind the plate and a throw of its own,
// moved by what his device sends. He takes the place of the computer's catcher while the user's team fields. The
// session makes one at the match's first plate and passes on to it what the match tells its partner; it must be gone
// before the next match starts.
#pragma once

#include "scripts/coop/play_records.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/throw_control.h"

class DemoMatch;

class RemoteCatcher {
public:
    explicit RemoteCatcher(DemoMatch& match);
    ~RemoteCatcher();                                // the stage is the user's again
    RemoteCatcher(const RemoteCatcher&) = delete;
    RemoteCatcher& operator=(const RemoteCatcher&) = delete;

    // --- from afar
    void take(const CatcherHands& hands);            // while the match is held events are acknowledged, and lost
    void take(const CatcherCall& call);              // for another pitch, or one that the pitcher has not: nothing
    int64_t last_event() const { return _last_event; }

    // --- from the match, in its order
    void new_plate();
    void before_step(double dt);
    void after_ball(const engine::Vec3& ball_before);
    bool set() const { return _hands.set(); }
    bool settled() const;

    CatcherRole::Deeds deeds() const { return _hands.deeds(); }
    int caught() const { return _hands.rig.caught; }
    int blocked() const { return _hands.rig.blocked_count; }

private:
    void _do(MatchPartner::Event what);
    DemoMatch& _match;
    CatcherRole _hands;
    ThrowControl _throwing;
    int64_t _last_event = 0;
};
