// The ladder from the second team to the first: every finished match is rated; ratings fill the call-up gauge below and
// decide who stays above. Owned by the stadium root; the lobby reads it.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "scripts/profile/balance_rules.h"
#include "scripts/profile/progress_store.h"
#include "scripts/referee/match_summary.h"

class CareerProgress final : public ProgressStore {
public:
    static constexpr std::array<std::string_view, 2> TIER_NAMES = {"2군", "1군"};
    static constexpr std::array<std::string_view, 2> LEAGUE_NAMES = {"퓨처스리그", "1군 리그"};
    static constexpr int64_t PROMOTE_POINTS = 100;
    static constexpr int KEEP_GAMES = 5;
    static constexpr double DEMOTE_AVG = 4.5;
    static constexpr double WARN_AVG = 5.2;
    static constexpr int64_t DEMOTE_RESTART = 40;
    static constexpr int64_t PROMOTE_DIAMONDS = balance_rules::FIRST_PROMOTION_DIAMONDS;

    CareerProgress();

    int tier() const;  // 0 second team, 1 first team
    std::string_view tier_name() const { return TIER_NAMES[size_t(tier())]; }
    std::string_view league_name() const { return LEAGUE_NAMES[size_t(tier())]; }
    int difficulty_offset() const { return tier(); }
    double average() const;  // of the recent ratings, 0 without any
    bool at_risk() const;
    std::string status_line() const;

    static double rating(const MatchSummary& summary);  // 0 to 10, one decimal
    // Nothing for a match that does not count or was rated before.
    std::optional<CareerResult> finish_match(const MatchSummary& summary);

private:
    bool _valid(const engine::Json& state) const override;
};
