/*
 * Reads six values of sound and feel from the settings file, and on saving applies volume and
 * vibration before it writes all six. Sections and keys must be the same in load and save, or a
 * stored value would come back as its default.
 */
#include "scripts/platform/feel_settings.h"

#include "engine/core/math.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/menu_music.h"
#include "scripts/platform/settings_store.h"

FeelSettings FeelSettings::load() {
    const engine::SettingsFile file = settings_store::read();
    // Clamped because the file may hold any number: 1.7 loads as 1. save writes the volume as it
    // stands.
    return {.volume = engine::clamp(file.real("audio", "volume", 1.0), 0.0, 1.0),
            .music = file.boolean("audio", "music", true),
            .crowd = file.boolean("audio", "crowd", true),
            .vibration = file.boolean("controls", "vibration", true),
            .runner_bob = file.boolean("controls", "runner_bob", true),
            .auto_skip = file.boolean("controls", "auto_skip", true)};
}

engine::Error FeelSettings::save() const {
    MenuMusic::apply_volume(volume);
    haptics::set_enabled(vibration);
    return settings_store::update([this](engine::SettingsFile& file) {
        file.set("audio", "volume", volume);
        file.set("audio", "music", music);
        file.set("audio", "crowd", crowd);
        file.set("controls", "vibration", vibration);
        file.set("controls", "runner_bob", runner_bob);
        file.set("controls", "auto_skip", auto_skip);
    });
}
