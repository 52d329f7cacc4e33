// The match on the device of the friend who catches. Nothing is decided here: each picture that comes is written into
// the match, and everybody on the field is led into it until the next is due, so that nobody stands between two of
// them. Only his own catcher moves at once, by his hands, and a pitch flies ahead by itself. Made by the session for
// one match.
#pragma once

#include "scripts/coop/match_snapshot.h"
#include "scripts/coop/shown_ball.h"

class ComputerBody;

class MatchReplica {
public:
    explicit MatchReplica(DemoMatch& match) : _match(match) {}

    void take(MatchSnapshot picture);                    // older than the last one: nothing
    void advance(double dt);                             // one step, while nobody holds the match
    const std::optional<MatchSnapshot>& newest() const { return _newest; }
    double shown_age() const;                            // s of the match's clock that its player sees now

private:
    using Body = MatchSnapshot::Body;
    void _write_match(const MatchSnapshot& picture);
    void _set_plate(const MatchSnapshot& before);
    void _write_plate();
    void _sync_runners();
    void _put_far_ones(const MatchSnapshot& before, double reach);  // m
    void _call(const Call& call);
    void _find_hand();
    bool _ball_is_his() const;
    const void* _holder() const;                         // who has the ball; null: nobody
    engine::Vec3 _resting_place() const;                 // where it is shown while it does not fly
    void _say();
    bool _pitch_comes() const;
    bool _waits_in_mitt();
    void _block(const engine::Vec3& ball_before);
    void _lead_ball(double dt);
    void _show_ball();
    void _lead_bodies(double dt);

    DemoMatch& _match;
    std::optional<MatchSnapshot> _newest;
    ShownBall _ball;
    struct Hand {                                        // in which the ball lies
        const ComputerBody* man;
        int bone;
        engine::Vec3 at;                                 // in the bone's frame
    };
    std::optional<Hand> _hand;
    engine::Transform _grip;                             // of the bat, in the batter's right hand
    int64_t _last_call = -1;
    int64_t _half = -1;                                  // for which all have taken their places
    double _apart = 0.1;                                 // s between two pictures, as they come
    double _since = 0;                                   // s since the newest came
    // What became of the pitch, as far as he can see.
    enum class Foreseen : uint8_t { nothing, caught, blocked } _foreseen{};
    bool _said = true;                                   // what the newest has to say
};
