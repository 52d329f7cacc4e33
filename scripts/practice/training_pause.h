// The pause of a practice: a dark screen over all of it, with two ways on. Made by the routes the first time the
// device's back button asks for it; opens over whatever practice is played.
#pragma once

#include "engine/ui/controls.h"
#include "scripts/platform/fitted_screen.h"

class SkillPractice;

class TrainingPause : public FittedScreen {
public:
    TrainingPause();
    void open(SkillPractice& practice);   // which stands still from here on
    void close();                         // whoever has left the practice by another way
    bool is_open() const { return visible(); }
    engine::Signal<> closed;              // by one of the buttons

    engine::Button *resume, *finish;      // goes on; leaves the practice

    void draw(engine::Canvas& canvas) override;

protected:
    void place_all() override;

private:
    void _end(bool leaves);
    engine::Label* _heading;
    engine::Handle<SkillPractice> _practice;
};
