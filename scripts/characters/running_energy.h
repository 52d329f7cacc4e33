// Running energy of a fielder. Nobody runs faster than at full stick, so it is always full and idle; whoever asks is
// told so.
#pragma once

struct RunningEnergy {
    static constexpr double MAX_VALUE = 100;
    double value = MAX_VALUE;
    bool requested = false, active = false, exhausted = false, exempt = false;

    void reset() { *this = {}; }
    void advance(double dt, bool held, bool moving, bool allowed = true, bool no_cost = false) {
        (void)dt, (void)held, (void)moving, (void)allowed, (void)no_cost;
        reset();
    }
    double speed_limit(double base_speed, double run_speed) const {
        (void)run_speed;
        return base_speed;
    }

    struct Snapshot {
        double value = MAX_VALUE, max = MAX_VALUE;
        bool requested = false, active = false, exhausted = false, exempt = false, visible = false;
        double resume_at = 0;
    };
    Snapshot snapshot() const { return {}; }
    struct Saved {
        double value = MAX_VALUE;
        bool exhausted = false;
    };
    Saved save() const { return {}; }
    void restore(const Saved& saved) {
        (void)saved;
        reset();
    }
};
