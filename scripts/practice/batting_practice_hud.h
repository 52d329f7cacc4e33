// The screen of batting practice around the batter's own controls: what is pitched and how, what came of it, the next
// ball. Made by the practice, which decides what may be done.
#pragma once

#include "scripts/platform/play_screen.h"

class BattingPractice;
class PerformanceProfile;

class BattingPracticeHud : public PlayScreen {
public:
    BattingPracticeHud(BattingPractice& practice, PerformanceProfile& quality);
    PlayButton *exit, *view, *style, *kind, *pace, *course, *next_quality, *next;

protected:
    void refresh() override;
    void place_all() override;

private:
    BattingPractice& _practice;
    PerformanceProfile& _quality;
    engine::Control* _row;
    engine::Label *_title, *_note, *_status, *_hint, *_stats;
};
