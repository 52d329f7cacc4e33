// Where two friends meet before their match, and where they read how it went. It shows what the session tells it and
// hands on what is pressed; it decides nothing. While it is seen nothing below it gets a finger.
#pragma once

#include "engine/ui/containers.h"
#include "engine/ui/text_controls.h"
#include "scripts/platform/fitted_screen.h"

struct FinishRecord;

class CoopPanel : public FittedScreen {
public:
    CoopPanel();
    void on_enter_tree() override;
    void frame_step(double dt) override;

    // Made with it.
    engine::Label *code, *status;
    engine::TextField* entry;                             // for a friend's code
    engine::Button *create, *join, *copy, *action, *leave;

    void show_result(const FinishRecord& end);            // only the way out is left
    void open(bool on);

protected:
    void place_all() override;

private:
    engine::Label& _line(const char* text, float size);
    engine::Button& _button(engine::Control& row, const char* text, const char* look);
    engine::Row& _pair();
    engine::MarginBox* _panel;
    engine::Column* _rows;
    engine::Row *_ways_in, *_room;
    double _keyboard = 0;                                 // height for which all is placed
};
