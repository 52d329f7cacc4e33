// The one gate to the vibration motor: honours the player's switch, moves phones only, and gives a strikeout its three
// pulses, once. State of the whole process.
#pragma once

#include <filesystem>
#include <string>

namespace haptics {

bool available();  // whether the device has one
void set_enabled(bool on);
void refresh_settings();  // from the settings file
void refresh_settings(const std::filesystem::path& path);
bool vibration_allowed();

// strength: 0..1, -1 is the device's own. False when nothing moved.
bool pulse(int milliseconds, double strength = -1);

void begin_session();                          // of a match: every strikeout may pulse again
void cancel_pending();
bool strikeout(const std::string& event_id);   // true when the first pulse went out
bool advance(double seconds);                  // with each step of the match; true when a pulse went out

}  // namespace haptics
