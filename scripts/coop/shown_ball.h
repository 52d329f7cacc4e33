// The ball of a match that is played elsewhere, as its friend's device shows it. Pictures of it come late, seldom and
// unevenly. So it flies by itself, by the game's physics, from where it was seen to leave, a little faster or slower,
// towards where the newest picture says that it must be by now. It neither waits nor leaps.
//
// World frame, metres, seconds. Times are the match's clock.
#pragma once

#include <optional>

#include "scripts/ball/ball_physics.h"

class ShownBall {
public:
    struct Picture {
        BallState ball;
        double age = 0;                                  // of the match, when it was taken
        double late = 0;                                 // s after that it is to be shown; 0: it is foreseen
    };
    void fly(const Picture& newest);                     // it is in the air, or rolls
    void rest(const engine::Vec3& at);                   // it is held, or lies; call it in every step
    void pass(double within) { _passes = within; }       // s: another has it next, or it lies elsewhere; it comes there
    void put(const engine::Vec3& at);                    // there at once: nobody saw it before
    void advance(double dt);

    bool flies() const { return _flight.has_value(); }
    const BallState& state() const { return _state; }    // what is shown, also for whoever foresees it
    double age() const { return _time; }                 // of the match, that is shown

private:
    static BallState _at(const Picture& picture, double time);
    void _begin(const Picture& newest);

    struct Flight {
        BallState ball;                                  // of its own
        Picture newest;
        double since = 0;                                // s that the newest has been known
    };
    std::optional<Flight> _flight;
    engine::DVec3 _off{0.0};                             // m that it is shown beside where it is; fades
    double _time = 0, _pace = 0;                         // the latter m/s, with which it came
    double _passes = 0;                                  // s; 0: it stays with who has it
    BallState _state;
};
