/*
 * Puts every vibration through one check of the player's switch and the kind of device. The switch
 * is read from the settings the first time it is needed. For a strikeout the pattern decides when
 * a pulse is due, strikeout() and advance() ask it, and pulse() sends the pulse to the device.
 */
#include "scripts/platform/haptics.h"

#include "engine/os/device.h"
#include "scripts/platform/settings_store.h"
#include "scripts/platform/strikeout_haptic_pattern.h"

namespace haptics {

namespace {

// _loaded also becomes true through set_enabled(), so a value set directly is not replaced by the
// first read of the file.
bool _enabled = true, _loaded = false;
StrikeoutHapticPattern _pattern;

bool can_pulse() { return vibration_allowed() && available(); }
bool pattern_pulse() { return pulse(StrikeoutHapticPattern::PULSE_MS, StrikeoutHapticPattern::AMPLITUDE); }

}  // namespace

bool available() { return engine::device().is_mobile() || engine::device().web_host == "android"; }

void set_enabled(bool on) {
    _enabled = on;
    _loaded = true;
    if (!on) cancel_pending();
}

void refresh_settings() { refresh_settings(settings_store::path()); }
void refresh_settings(const std::filesystem::path& path) {
    engine::SettingsFile file;
    file.load(path);
    set_enabled(file.boolean("controls", "vibration", true));
}

bool vibration_allowed() {
    if (!_loaded) refresh_settings();
    return _enabled;
}

bool pulse(int milliseconds, double strength) {
    const engine::Device& device = engine::device();
    // vibrate is a callable that may be empty, so it is tested before the call.
    return can_pulse() && device.vibrate && device.vibrate({milliseconds, strength});
}

void begin_session() { _pattern.begin_session(); }
void cancel_pending() { _pattern.cancel_pending(); }
bool strikeout(const std::string& event_id) { return _pattern.start(event_id, can_pulse()) && pattern_pulse(); }

bool advance(double seconds) {
    // Pulses that fall due while vibration is impossible are dropped, not saved up for later.
    if (!can_pulse()) {
        cancel_pending();
        return false;
    }
    return _pattern.advance(seconds) && pattern_pulse();
}

}  // namespace haptics
