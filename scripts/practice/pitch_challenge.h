// Ten pitches at ten targets, up to 100 points each. The pitching node owns one, hands it every judged pitch and moves
// it on; its HUD shows the progress. Keeps the best total in the settings.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math.h"

// A judged practice pitch. Course points lie in the plate plane: x across, y up, metres.
struct PitchRecord {
    std::string_view kind;  // as shown
    bool full = false;      // full effort
    bool strike = false;
    bool crossed = false;               // reached the plate plane
    engine::DVec3 crossing{0.0};        // there, or where it was when judged
    engine::DVec2 aim{0.0};             // course point
    double timing = 0.0;                // s from the ideal release
    double speed_kph = 0.0;             // at release
    bool caught = false, blocked = false;
    int bounces = 0;
};

class PitchChallenge {
public:
    struct Target {
        engine::DVec2 point;  // course point
        int kind;             // pitch kind
    };
    static constexpr std::array<Target, 10> TARGETS = {{{{-0.16, 0.65}, 0},
                                                        {{0.16, 1.08}, 0},
                                                        {{0.16, 0.65}, 1},
                                                        {{-0.16, 1.08}, 2},
                                                        {{0.0, 0.8}, 3},
                                                        {{0.18, 0.7}, 0},
                                                        {{-0.18, 0.7}, 1},
                                                        {{0.0, 1.08}, 2},
                                                        {{-0.13, 0.93}, 3},
                                                        {{0.13, 0.93}, 0}}};
    struct Result {
        int kind;
        double distance;  // cm
        int score;        // 0 to 100
        bool full, strike;
    };

    bool active = false;
    bool finished = false;  // the summary is showing
    int index = 0;          // of the pitch being thrown; 10 once finished
    std::vector<Result> results;
    int best = 0;  // total ever reached

    PitchChallenge();

    void start();
    void stop();
    const engine::DVec2& target() const { return _current().point; }
    int kind() const { return _current().kind; }
    void record(const PitchRecord& pitch);
    void advance();
    int total_score() const;
    std::string summary() const;
    std::string kind_summary() const;

private:
    const Target& _current() const;
};
