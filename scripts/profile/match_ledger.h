// Enters a finished match in all that the player keeps: his profile, his career as a pitcher, league and ladder. Each
// of them refuses a match that it has, so one may be entered until all have it; only then does its checkpoint go.
#pragma once

#include <optional>

#include "scripts/referee/match_summary.h"

class CareerProgress;
class DemoProfile;
class SeasonProgress;

struct MatchLedger {
    DemoProfile& profile;
    SeasonProgress& season;
    CareerProgress& career;

    // Adds to the summary what the match brought, and whether something could not be saved.
    void enter(MatchSummary& match) const;
    // The match that was over before all had it when the game last ended. Nothing: none was.
    std::optional<MatchSummary> enter_left_over() const;
};
