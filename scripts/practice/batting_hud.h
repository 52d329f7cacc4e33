// What a batter chooses and does: swing, bunt, grip, the pitch he looks for, how hard he swings. Lies over the match's
// screen while a person bats, and leaves all but its own controls to that; in a practice likewise over the practice's.
// Made by whoever hosts the batting rig.
#pragma once

#include <array>

#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/play_screen.h"

class Batting;
class ControlPreferences;
struct PlayPreferences;

class BattingHud : public PlayScreen {
public:
    // bats: whether a person does now; else it hides.
    BattingHud(Batting& rig, const ControlPreferences& preferences, std::function<bool()> bats);
    void frame_step(double dt) override;
    void draw(engine::Canvas& canvas) override;  // the strength's scale, where a guessed pitch will cross
    void place_all() override;                   // the player may have put the swing button elsewhere

    static engine::Rect swing_place(const engine::Vec2& screen, const PlayPreferences& preferences);

    static constexpr engine::Vec2 CONTROLS{548, 410};  // the lower right corner that it takes, in units of 1600 x 900
    PlayButton *swing, *bunt, *grip, *guess;
    PerPitch<PlayButton*> kinds{};
    bool idle_swing = true;                      // shows while nothing is pitched; a practice has another button there
    DragPad* strength;                           // a slanted scale from contact to power

protected:
    void refresh() override;

private:
    void _place_guesses(float bottom);
    void _set_strength(const Touch& touch);
    void _draw_strength(engine::Canvas& canvas) const;
    void _draw_crossing(engine::Canvas& canvas) const;
    Batting& _rig;
    const ControlPreferences& _preferences;
    std::function<bool()> _bats;
    engine::Label *_guess_title, *_strength_title;
    engine::Rect _guess_panel;
    engine::Vec2 _rail_from{0.0f}, _rail_to{0.0f};  // in the screen's units
    bool _guess_open = false;
};
