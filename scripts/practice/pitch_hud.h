// The screen of pitching practice: kinds and effort to choose, the mark to aim with, one button that begins the windup
// and, tapped again, lets the ball go. Made by the practice, which decides what may be done.
#pragma once

#include <array>

#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/play_screen.h"
#include "scripts/practice/pitch_aim.h"

class PerformanceProfile;
class PitchingPractice;

class PitchHud : public PlayScreen {
public:
    PitchHud(PitchingPractice& practice, PerformanceProfile& quality);
    void input(engine::InputEvent& event) override;  // effort and kinds by key
    void draw(engine::Canvas& canvas) override;      // bands behind the texts, the challenge's target

    PlayButton *exit, *next_quality, *rest, *challenge, *view, *style, *normal, *power, *pitch;
    PerPitch<PlayButton*> kinds{};
    PitchAim* aim;

protected:
    void refresh() override;
    void place_all() override;

private:
    struct Words {                                   // on the button; in the middle above, large and small
        std::string button, result, detail, by_kind;
    };
    Words _words() const;
    Words _words_in_windup() const;
    Words _words_after() const;
    void _refresh_buttons();
    void _place_kinds();
    engine::Rect _result_panel() const;
    PitchingPractice& _practice;
    PerformanceProfile& _quality;
    engine::Control* _row;                           // at the top right
    engine::Label *_title, *_note, *_result, *_detail, *_by_kind, *_stamina, *_instruction;
    engine::Rect _kinds_room;
    std::vector<int> _placed_kinds;
};
