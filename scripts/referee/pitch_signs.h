// Which pitch is thrown next and where, and who says so: the pitcher, or his catcher by a sign. Owned by the match; its
// screen shows it, a friend who catches over the network writes it from afar. Throws nothing.
//
// Course points lie in the plate plane: x across, y up, metres.
#pragma once

#include <span>
#include <string>

#include "engine/core/math.h"
#include "engine/core/random.h"

struct PitchSign {
    int kind = 0;                         // pitch kind
    engine::DVec2 target{0.0, 0.87};      // course point
};

class PitchSigns {
public:
    enum class Authority : uint8_t { pitcher, catcher } authority = Authority::pitcher;
    PitchSign called;
    bool kind_selected = false, target_selected = false;
    bool confirmed = false;               // the sign was given
    bool consumed = false;                // a pitch has used it
    int64_t call_serial = 0;              // calls, signs and refusals so far

    void reset_plate(Authority who);      // nothing is called yet
    // What a computer catcher asks for, by the count. Kinds: those that his pitcher has, never none.
    void plan(int balls, int strikes, std::span<const int> kinds, engine::Random& random);
    bool complete() const { return kind_selected && target_selected && confirmed; }

    // A person's choices take the sign back; confirm gives it.
    void choose_kind(int kind);
    void choose_target(const engine::DVec2& course);     // drawn into reach
    bool confirm_call();
    bool shake_off(int kind);             // the pitcher wants another one; false: that is the one called

    int sign_fingers(std::span<const int> kinds) const;  // 1 to 4; 0: no sign for it
    engine::IVec2 sign_place() const;                    // -1, 0, 1: towards third or first base; low or high
    std::string sign_direction(double batter_x) const;   // "몸쪽 낮게", for a batter who stands at that x

private:
    int _last_kind = -1;
};
