// What a scripted player does with his hands. These reach the match's controls at once; a run that tries the screen has
// hands of its own, which press what they find there.
#pragma once

#include <optional>

#include "engine/core/math.h"

class DemoMatch;

class PlayerHands {
public:
    explicit PlayerHands(DemoMatch& match) : _match(match) {}
    virtual ~PlayerHands() = default;

    enum class Button : uint8_t {
        catch_ball, jump_catch, bare_hand, throw_ball, glove_toss, slide, block,        // held
        pitch,                                                                          // let go: lets the ball go
        flip_bat, hold_base, call_time, pick_up_ball, swing, bunt,
        pick_off_first, pick_off_second, pick_off_third,
        count
    };
    virtual bool press(Button button);                        // false: it cannot be pressed now
    virtual void let_go(Button button, bool cancelled = false);
    virtual void walk(const engine::Vec2& stick);
    virtual void look(const engine::Vec2& drag);              // pixels
    virtual void dive(const engine::Vec2& way);
    virtual void push_mitt(const engine::Vec2& drag);         // pixels
    virtual void reach_home(const std::optional<engine::Vec2>& aim);  // none: no longer
    virtual void call_pitch(int kind, const engine::DVec2& course);
    virtual void guess(int kind);
    virtual void choose_strength(double strength);            // 0..1, of his swings
    virtual void choose_base(int base);                       // to throw to

protected:
    DemoMatch& _match;
};
