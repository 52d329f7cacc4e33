// Covers everything while the game gets ready: a gauge that only grows, what is being done, a tip. Others find it
// through the group "game_loading_screen" and report to it; whoever made it frees it.
#pragma once

#include "engine/ui/controls.h"

class LoadingScreen : public engine::CanvasLayer {
public:
    static constexpr const char* GROUP = "game_loading_screen";

    LoadingScreen();
    void set_progress(double value);  // 0..1, never goes back
    void show_download(double value, bool interrupted);  // the same, while the rest of the game comes
    void show_error();                // for good
    engine::Button& offer_way_back();  // for who need not wait

    double progress = 0;              // reached
    double displayed_progress = 0;    // shown, on its way there
    double elapsed = 0;               // s since it came up
    bool error_visible = false;

    void on_enter_tree() override;
    void frame_step(double dt) override;

private:
    void _layout();
    engine::Control* _cover;
    engine::Label *_eyebrow, *_title, *_edition, *_phase, *_percentage, *_tip;
    engine::ProgressBar* _gauge;
    engine::Button* _back = nullptr;
};
