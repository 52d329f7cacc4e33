// One pitcher's game: pitches, stat line, pressure and heartbeat, and how far his signature pitch has grown. The match
// controller keeps one a team and feeds it from the rules engine's events; each event counts once, by its id.
// It decides nothing about the game. Saved in the match checkpoint.
#pragma once

#include <array>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math.h"
#include "engine/core/random.h"
#include "scripts/ball/pitch_physics.h"

namespace engine {
class Record;
class Value;
}  // namespace engine

// Stat line of one game or of a career.
struct PitcherStats {
    int64_t total_pitches = 0;
    PerPitch<int64_t> pitch_usage{};
    int64_t outs_recorded = 0;
    int64_t hits_allowed = 0;
    int64_t runs_allowed = 0;
    int64_t earned_runs = 0;
    bool earned_runs_known = true;
    int64_t strikeouts = 0;
    int64_t walks = 0;
    int64_t hit_batters = 0;
    int64_t stolen_bases_allowed = 0;
    bool operator==(const PitcherStats&) const = default;

    // Possible numbers whatever was given: counts within bounds, the total as the sum of the usage.
    PitcherStats cleaned() const;
    static PitcherStats from(const engine::Value& record);  // cleaned
    engine::Record record() const;
};
// The plain counts of a stat line, under the names they are saved by.
struct PitcherCount {
    const char* name;
    int64_t PitcherStats::*field;
};
inline constexpr std::array<PitcherCount, 9> PITCHER_COUNTS = {{
    {"total_pitches", &PitcherStats::total_pitches},
    {"outs_recorded", &PitcherStats::outs_recorded},
    {"hits_allowed", &PitcherStats::hits_allowed},
    {"runs_allowed", &PitcherStats::runs_allowed},
    {"earned_runs", &PitcherStats::earned_runs},
    {"strikeouts", &PitcherStats::strikeouts},
    {"walks", &PitcherStats::walks},
    {"hit_batters", &PitcherStats::hit_batters},
    {"stolen_bases_allowed", &PitcherStats::stolen_bases_allowed},
}};

struct LaunchModifiers {
    engine::DVec2 extra_error{0.0};  // m at the plate
    double speed_multiplier = 1.0;
    double control_spread = 0.0;     // m at the plate
    double pressure = 0.0;
    double heartbeat = 0.0;
    int signature_level = 0;
};

struct PitcherIntro {
    struct Mix {
        int kind = 0;
        std::string_view name;
        int64_t count = 0;
        double percent = 0.0;
    };
    std::string name;
    std::string era;      // "—" when it cannot be told
    std::string innings;  // "2.1": two innings and one out
    int64_t strikeouts = 0, total_pitches = 0, hits_allowed = 0, runs_allowed = 0;
    std::vector<Mix> pitch_mix;  // most thrown first
    std::string_view signature_name;
    int signature_kind = 0;
};

enum class PlateOutcome { hit, hit_by_pitch, strikeout, walk };

class PitcherState : public PitcherStats {
public:
    static constexpr int VERSION = 1;
    static constexpr double REST_HEARTBEAT = 72.0;  // beats a minute
    static constexpr double MAX_HEARTBEAT = 148.0;
    static constexpr double MAX_PRESSURE = 100.0;
    static constexpr double MAX_CONTROL_SPREAD = 0.095;  // m at the plate
    static constexpr int MAX_SIGNATURE_LEVEL = 5;
    static constexpr double SIGNATURE_SPEED_STEP = 0.006;
    static constexpr double RECOVERY_PER_SECOND = 0.45;
    static std::string_view pitch_name(int kind);

    int signature_kind = 0;
    int signature_level = 0;
    double pressure = 0.0;
    double heartbeat = REST_HEARTBEAT;
    int64_t consecutive_hits = 0;
    int last_pitch_kind = -1;
    PitcherStats previous_career;

    void start_game(int signature = 0, const PitcherStats& career = {});

    // False, and nothing changes, for an event already counted or an argument out of range.
    bool record_pitch(std::string_view event, int kind);
    bool record_outcome(std::string_view event, PlateOutcome outcome, int kind = -1);
    bool record_out(std::string_view event, int count = 1);
    // An out that the umpire took back. Pressure and the run of hits stay as they are.
    bool take_back_out(std::string_view event, int count = 1);
    bool record_stolen_base(std::string_view event);
    bool record_runs(std::string_view event, int count, int earned = -1);

    void advance(double dt, bool between_pitches = true);

    double control_spread() const;
    double speed_multiplier(int kind) const;
    LaunchModifiers launch_modifiers(int kind, engine::Random& random) const;

    PitcherStats career_snapshot() const;  // career before this game and this game
    PitcherIntro intro_data(std::string_view name) const;

    engine::Record snapshot() const;
    bool restore(const engine::Value& saved);

private:
    bool _claim(std::string_view channel, std::string_view event);
    void _press(double by);
    std::set<std::string, std::less<>> _events;
};
