// The screen of catching practice: what to practise, the stick on the left, the mitt dragged on the right, block, throw
// and the gauge that says when to let go. Made by the practice, which decides what may be done.
#pragma once

#include "scripts/platform/play_screen.h"

class CatchingPractice;
class ControlPreferences;
class PerformanceProfile;

class CatcherHud : public PlayScreen {
public:
    CatcherHud(CatchingPractice& practice, const ControlPreferences& preferences, PerformanceProfile& quality);
    void draw(engine::Canvas& canvas) override;      // the throw's gauge

    PlayButton *exit, *view, *style, *base, *drill, *next_quality;
    PlayButton *next, *block, *throw_ball, *pick_up;

protected:
    void refresh() override;
    void place_all() override;

private:
    void _refresh_buttons();
    std::string _status() const;
    CatchingPractice& _practice;
    const ControlPreferences& _preferences;
    PerformanceProfile& _quality;
    engine::Control* _row;                           // at the top right
    engine::Label *_title, *_note, *_result, *_hint, *_stats;
    MoveStick* _stick;
};
