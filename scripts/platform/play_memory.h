// What the player has chosen and counted in play since the game was started. His body and the rigs go from mode to
// mode, and nothing in them is his for good: each mode takes its part from here as it opens, and puts it back as it
// closes. The stadium root keeps the one record. None of it is saved.
#pragma once

#include <optional>

#include "engine/core/math.h"
#include "engine/core/random.h"

struct PitchChoices {
    engine::DVec2 aim{0.0, 0.86};            // course point
    int kind = 0;
    bool full = false;                       // full effort
};
struct PitchingTally {
    int total = 0, strikes = 0;
};
struct BattingTally {
    int total = 0, contacts = 0, hits = 0, outs = 0;
};
struct CatchingTally {
    int caught = 0, blocked_count = 0, missed = 0;
};
struct FungoTally {
    int caught = 0, total = 0, streak = 0, best = 0;
};
struct ThrowTally {
    int outs = 0, throws = 0, safe = 0;
};
enum class CatchingDrill : uint8_t { receive, block, steal };

struct PlayMemory {
    double swing_strength = 0.65;            // 0..1, wherever he bats
    PitchChoices match_pitch;

    // --- the practices
    struct {
        PitchChoices pitch;
        double stamina = 100;
        PitchingTally tally;
    } pitching;
    BattingTally batting;
    struct {
        CatchingDrill drill{};
        int base = 2;                        // that the runner steals
        int delivery_style = 0;              // of the pitcher: 0 overhand, 1 underhand
        CatchingTally tally;
        int outs = 0;                        // thrown out
    } catching;
    int umpire_best = 0;                     // right calls in a row

    struct {
        bool texts = true;                   // they show
        std::optional<engine::Random> balls; // that the coach will hit; none: his first ones
        FungoTally tally;
        ThrowTally throws;
    } free_roam;
};
