// The closing ring round a ball that comes to the human's glove, and the reward for a catch press in its perfect
// window. Owned by the match controller, who steps it and asks it; the HUD draws it. Takes no ball and moves nothing.
//
// World frame, metres, seconds.
#pragma once

#include <limits>
#include <string_view>

#include "engine/core/math.h"

class CatchTiming {
public:
    static constexpr double LEAD = 1.1;            // s before arrival that the ring shows
    static constexpr double PERFECT_EARLY = 0.34;  // s before arrival
    static constexpr double PERFECT_LATE = 0.03;
    static constexpr double REACH = 3.2;           // m from the glove
    static constexpr double BONUS_RADIUS = 0.12;   // m
    static constexpr double ARMED_SECONDS = 0.46;
    static constexpr double QUICK_RATE = 1.62;     // of the throw's clip after a perfect catch
    static constexpr double QUICK_SPEED = 1.06;    // factor on that throw

    double eta = std::numeric_limits<double>::infinity();   // s to the closest approach
    double miss = std::numeric_limits<double>::infinity();  // m from the glove then
    bool showing = false;
    double armed = 0.0;              // s left
    bool perfect = false;            // the last catch
    std::string_view feedback;       // to be shown
    double feedback_age = 9.0;       // s

    void reset() { *this = CatchTiming(); }
    void advance(double dt, const engine::DVec3& ball, const engine::DVec3& velocity, const engine::DVec3& glove,
                 bool live);
    double ring() const;  // 1 open to 0 closed
    bool in_window() const { return showing && eta >= PERFECT_LATE && eta <= PERFECT_EARLY; }
    void press();
    double radius_bonus() const { return armed > 0.0 ? BONUS_RADIUS : 0.0; }
    bool caught();  // the glove has the ball: was it perfect?
};
