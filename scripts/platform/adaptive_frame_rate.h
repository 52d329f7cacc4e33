// Decides from frame times whether a device should aim at 60 frames a second or at 30. Owned by the performance
// profile; touches nothing itself.
#pragma once

class AdaptiveFrameRate {
public:
    double overloaded_seconds = 0, stable_seconds = 0, limited_seconds = 0;

    // The rate to aim at from now on. at_floor: the resolution cannot fall any further.
    int step(double dt, double smoothed_ms, bool at_floor, int target);
    void reset();
};
