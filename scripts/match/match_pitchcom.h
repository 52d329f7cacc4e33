// Who says what is pitched next, and that the pitch waits for it: plans the signs of a computer catcher, takes those of
// a person, tells the pitching rig. Owned by the match; the match's screen shows it.
#pragma once

#include <optional>
#include <vector>

#include "scripts/referee/pitch_signs.h"

class DemoMatch;

class MatchPitchcom {
public:
    explicit MatchPitchcom(DemoMatch& match) : _match(match) {}

    PitchSigns signs;
    std::vector<int> friends_kinds;                       // that the friend throws who pitches; none: the user's own
    std::vector<int> kinds() const;                       // of whoever pitches for the user's team
    void reset_plate();                                   // the user's role for it is settled
    bool ready_to_pitch() const;                          // nobody waits for a sign
    bool manual_pitch_selection_allowed() const;          // the pitcher may choose kind and course
    std::optional<PitchSign> before_pitch();              // what the pitch must be; none: the pitcher's own choice

    // --- of a pitcher who is a person
    void advise();  // once he stands ready: kind and aim are as the catcher wants them
    bool shake_off(int kind);                             // true: the catcher shows another sign now
    int shown_fingers() const;                            // by the catcher, 0 none

    // --- of a catcher who is a person
    bool open() const;                                    // he may call now
    void choose_kind(int kind);
    void choose_target(const engine::DVec2& course);
    void confirm_call();                                  // the pitch comes 1.2 s later at the earliest
    double reminder() const;                              // 0..1: how clearly his call stands over the mitt

    // The friend who catches has given it for this pitch, and may say so again. Not one that the pitcher cannot throw.
    void take_friends_call(const PitchSign& call);
    void take_back_friends_call();                        // he thinks again

private:
    bool _has(int kind) const;                            // the pitcher
    bool _waits_for_friend() const;
    void _apply_to_pitcher();
    bool _advice = false;                                 // a new one, that the pitcher has not taken up yet
    DemoMatch& _match;
};
