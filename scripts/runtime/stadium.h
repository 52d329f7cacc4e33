// Root of the main scene and spine of the game: builds the ballpark, makes every component in a fixed order, hands each its
// neighbours, and leads from one mode to the next. Everyone reaches his neighbours through the fields below.
#pragma once

#include "ballpark/ballpark.h"
#include "engine/ui/controls.h"
#include "profile/career_progress.h"
#include "profile/season_progress.h"
#include "runtime/control_preferences.h"

class DugoutBroadcast;
class ImpactFeel;
class PerformanceProfile;
class StadiumAudio;

class Stadium : public Ballpark {
public:
    explicit Stadium(std::string node_name = "Stadium") : Ballpark(std::move(node_name)) {}

    ControlPreferences control_preferences;
    SeasonProgress season;
    CareerProgress career;
    PerformanceProfile* performance_profile = nullptr;
    StadiumAudio* stadium_audio = nullptr;
    ImpactFeel* impact_feel = nullptr;
    DugoutBroadcast* dugout_broadcast = nullptr;
    engine::Handle<engine::ConfirmDialog> back_dialog;  // asks whether to quit

    engine::Camera* character_camera = nullptr;  // free: for views from outside and the lobby's background
    bool runtime_ready = false;                  // for good, once the session is prepared
    engine::Signal<> runtime_prepared;

    void on_enter_tree() override;
    // The device's back button, and Escape: leaves what is open, or asks whether to quit.
    void handle_back();
    void input(engine::InputEvent& event) override;
    // 0 shortstop, 1 behind home plate, 2 centre field, 3 high in the stands, 4 the player's own body.
    void goto_view(int index);

private:
    engine::Task<void> _create();
    engine::Task<void> _prepare_session();
    engine::Task<void> _loading_step(double progress);
    static std::string _chosen_park();
    void _ask_to_quit();
};
