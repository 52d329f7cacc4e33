/*
 * Decides when pulses are due: start() announces the first, and advance() the other two, 0.3 s
 * apart.
 */
#include "scripts/platform/strikeout_haptic_pattern.h"

#include <cmath>

void StrikeoutHapticPattern::begin_session() {
    _seen.clear();
    cancel_pending();
}

bool StrikeoutHapticPattern::start(const std::string& event_id, bool allowed) {
    // The id is noted before permission is checked, so a refused strikeout cannot pulse later.
    if (event_id.empty() || !_seen.insert(event_id).second) return false;
    cancel_pending();
    if (!allowed) return false;
    _remaining = 2;
    _wait = INTERVAL;
    return true;
}

bool StrikeoutHapticPattern::advance(double seconds) {
    if (_remaining == 0 || !std::isfinite(seconds) || seconds <= 0) return false;
    _wait -= seconds;
    // The tolerance absorbs rounding left by summed frame times.
    if (_wait > 1e-6) return false;
    --_remaining;
    _wait = INTERVAL;
    return true;
}
