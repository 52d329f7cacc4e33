/*
 * Plays a looping tune before the game is ready and while the lobby is visible, and fades it out
 * otherwise. on_enter_tree() reads the settings and fetches the sound, which may come later than
 * the node. After that, frame_step() compares what should_play() wants with what the player is
 * doing and moves the gain towards it.
 */
#include "scripts/platform/menu_music.h"

#include <algorithm>

#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/platform/settings_store.h"

MenuMusic::MenuMusic() : Node("MenuMusic") {
    run_mode = engine::RunMode::always;
    set_frame_steps(true);
    set_input(true);
}

void MenuMusic::bind_stadium(ReadStadium stadium) { _stadium = std::move(stadium); }

void MenuMusic::apply_volume(double volume) {
    // Mutes outright near zero, as a gain of 0 has no finite decibel value.
    if (auto* audio = engine::AudioDevice::current()) audio->set_master(engine::gain_to_db(volume), volume <= 0.001);
}

void MenuMusic::on_enter_tree() {
    join_group(GROUP);
    const engine::SettingsFile settings = settings_store::read();
    enabled = settings.boolean("audio", "music", true);
    apply_volume(std::clamp(settings.real("audio", "volume", 1.0), 0.0, 1.0));
    player = &make<engine::SoundPlayer>("OpeningMusic");
    // Almost silent until frame_step() sets the first faded level, since play() may come before
    // it.
    player->set_volume_db(-60);
    engine::arrival::then(*this, [this] {
        player->sound = engine::Sound::load("assets/audio/menu/first_pitch.ogg");  // 10 MB, played by nobody else
        player->sound->loop = true;
        if (enabled) player->play();
    });
    tree()->focus_lost.connect(*this, [this] { focused = false; });
    tree()->focus_gained.connect(*this, [this] { focused = true; });
}

// Switching off cuts the music without a fade. With the gain back at 0, switching on again fades
// in from silence; frame_step() starts the player.
void MenuMusic::set_enabled(bool on) {
    enabled = on;
    if (on) return;
    player->stop();
    gain = 0;
}

// Until a stadium is bound, booting alone decides.
bool MenuMusic::should_play() const {
    if (!enabled) return false;
    if (!_stadium) return booting;
    const StadiumState now = _stadium();
    return !now.runtime_ready || now.lobby_visible;
}

void MenuMusic::frame_step(double dt) {
    // Losing focus pauses the player and leaves the gain alone, so the music goes on at the same
    // level afterwards.
    player->set_paused(!focused);
    if (!focused || !player->sound) return;
    const bool wanted = should_play();
    if (wanted && !player->playing()) player->play();
    // The gain changes evenly with time: a full fade in takes about 0.67 s (1 / 1.5), a full fade
    // out about 0.56 s (1 / 1.8).
    gain = engine::move_toward(gain, wanted ? 1 : 0, (wanted ? 1.5 : 1.8) * dt);
    player->set_volume_db(LEVEL_DB + engine::gain_to_db(gain));
    // Stops only once the fade has reached 0, so that the end is not cut off.
    if (!wanted && gain == 0 && player->playing()) player->stop();
}

// Browsers keep a page silent until somebody touches it.
void MenuMusic::input(engine::InputEvent& event) {
    if (!engine::device().is_web() || !event.pressed || !enabled || !player->sound || player->playing())
        return;
    if (should_play()) player->play();
}
