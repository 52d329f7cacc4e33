// When a strikeout pulses: three times, and only once for each. Counts time and never moves a motor itself.
#pragma once

#include <set>
#include <string>

class StrikeoutHapticPattern {
public:
    static constexpr double INTERVAL = 0.3;   // s
    static constexpr int PULSE_MS = 24;
    static constexpr double AMPLITUDE = 0.7;  // of the motor's full strength

    void begin_session();
    void cancel_pending() { _remaining = 0; }
    bool start(const std::string& event_id, bool allowed);  // true: the first pulse is due now
    bool advance(double seconds);                           // true: another one is due now

private:
    std::set<std::string> _seen;
    int _remaining = 0;
    double _wait = 0;
};
