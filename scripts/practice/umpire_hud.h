// The screen of the umpire's game: how the round stands, strike or ball, was it right, and the grade after ten. Made by
// the game, which decides what may be called.
#pragma once

#include "scripts/platform/play_screen.h"

class UmpireMode;

class UmpireHud : public PlayScreen {
public:
    explicit UmpireHud(UmpireMode& game);
    void draw(engine::Canvas& canvas) override;  // time left, his call, the panels behind score and grade

    PlayButton *strike, *ball, *exit, *again;

protected:
    void refresh() override;
    void place_all() override;

private:
    void _refresh_told();
    UmpireMode& _game;
    engine::Label *_score, *_told, *_truth, *_grade, *_line;
};
