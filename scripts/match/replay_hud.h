// The screen of a replay: a bar to move along it, views, speed, and what was called. Made by the replay, which tells it
// what to show.
#pragma once

#include "engine/ui/controls.h"
#include "scripts/platform/fitted_screen.h"

struct ReplayFace {
    std::string caption, hint;            // "아웃? 세이프?", and at which base
    const char* view = "";
    double rate = 0;                      // of real time
    double progress = 0;                  // 0..1
    bool running = false;
    bool highlight = false;               // plays by itself: only a way out
};

class ReplayHud : public FittedScreen {
public:
    ReplayHud();
    void show(const ReplayFace& face);
    engine::Signal<> next_camera, from_start, play_or_pause, next_speed, close;
    engine::Signal<double> moved_to;      // 0..1, by the player

protected:
    void place_all() override;

private:
    engine::Label *_caption = nullptr, *_hint = nullptr;
    engine::Button *_view = nullptr, *_restart = nullptr, *_play = nullptr, *_speed = nullptr, *_close = nullptr;
    engine::Slider* _bar = nullptr;
};
