// The screen of the field drills: what to do and how it went, the stick, and one large button that asks for the ball,
// catches and throws. Made by the drills, which decide what may be done.
#pragma once

#include "scripts/platform/play_screen.h"

class ControlPreferences;
class FieldPractice;
class Fungo;
class Player;

class FieldDrillHud : public PlayScreen {
public:
    FieldDrillHud(FieldPractice& practice, Player& walker, Fungo& fungo, const ControlPreferences& preferences);
    void draw(engine::Canvas& canvas) override;  // where the ball comes from and the throw goes to; its power

    PlayButton *exit, *pause, *main, *dive, *slide, *target, *skip;

protected:
    void refresh() override;
    void place_all() override;
    bool may_capture() const override;

private:
    void _make_pads();
    std::string _main_text() const;
    std::string _tally() const;
    void _draw_power(engine::Canvas& canvas) const;
    void _point_to(engine::Canvas& canvas, const engine::Vec3& place, std::string_view name,
                   const engine::Color& color) const;
    FieldPractice& _practice;
    Player& _walker;
    Fungo& _fungo;
    const ControlPreferences& _preferences;
    engine::Panel* _card;
    engine::Label *_title, *_note, *_stats;
    MoveStick* _stick;
};
