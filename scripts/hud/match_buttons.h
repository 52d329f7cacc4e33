// The buttons of a match: what each one does, in one table; and which are shown at a moment and what they say, worked
// out from the facts alone. So every rule of them is read and tried in one place, without a screen. Keeps nothing.
#pragma once

#include <functional>
#include <span>

#include "scripts/hud/match_view.h"
#include "scripts/platform/play_controls.h"

class DemoMatch;
class MatchControls;

enum class MatchButton : uint8_t {
    pause_match, resume_match, watch_replay, leave_match, next_quality, fast_forward,
    slide_to_base, reach_home, flip_bat, hold_base,
    catch_ball, dive, slide_catch, jump_catch, bare_hand, glove_toss, ask_for_ball, call_time,
    throw_ball, to_first, to_second, to_third, to_home,
    pitch, pitch_kind, full_effort, pick_off_first, pick_off_second, pick_off_third,
    block, pick_up_ball,
    count
};
constexpr MatchButton throw_to(int base) { return MatchButton(int(MatchButton::to_first) + base - 1); }  // 1 to 4
constexpr MatchButton pick_off(int base) { return MatchButton(int(MatchButton::pick_off_first) + base - 1); }

// What it is from the moment it was made. Held ones have down and up, the others tap; none: the screen's own.
struct MatchButtonRow {
    MatchButton button;
    const char* text;
    const char* look;                                 // of ui_kit::skin
    std::function<void(DemoMatch&, const engine::Vec2& way)> tap;  // way: where stick or keys point, unit or zero
    std::function<bool(DemoMatch&)> down;             // false: refused
    std::function<void(DemoMatch&, bool cancelled)> up;
    bool turns_view = false;                          // the thumb that holds it also looks around
    MatchButton not_with = MatchButton::count;        // while that one is held this one is refused
};
std::span<const MatchButtonRow> match_buttons();      // in the order in which they lie over each other, lowest first

struct MatchFaces {
    std::array<ButtonFace, size_t(MatchButton::count)> buttons;
    std::string hint;  // what to do now; follows the outs and runners in the situation line
    ButtonFace& operator[](MatchButton button) { return buttons[size_t(button)]; }
    const ButtonFace& operator[](MatchButton button) const { return buttons[size_t(button)]; }
};

// quality: name of the picture's quality, on its button.
MatchFaces match_faces(const MatchView& view, std::string_view quality);
