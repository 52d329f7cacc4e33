// The music of boot and lobby: fades in when they are on screen and out when play begins. Owned by the boot node; the
// lobby's switch reaches it through the group "menu_music". Also applies the saved master volume at start.
#pragma once

#include "engine/audio/sound_player.h"
#include "scripts/platform/stadium_state.h"

class MenuMusic : public engine::Node {
public:
    static constexpr const char* GROUP = "menu_music";
    static constexpr double LEVEL_DB = -14;

    MenuMusic();
    void bind_stadium(ReadStadium stadium);
    void set_enabled(bool on);
    bool should_play() const;
    static void apply_volume(double volume);  // 0..1, of everything the game plays

    bool booting = true;   // the boot node ends it
    bool enabled = true;
    bool focused = true;   // the application has the input focus
    double gain = 0;       // of the fade, 0..1
    engine::SoundPlayer* player = nullptr;

    void on_enter_tree() override;
    void frame_step(double dt) override;
    void input(engine::InputEvent& event) override;

private:
    ReadStadium _stadium;
};
