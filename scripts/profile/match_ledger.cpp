/*
 * Pays a finished match into the profile, the pitching record, the season and the career in turn,
 * and gathers in one flag whether any of them failed to save. The checkpoint is cleared only when
 * none did, so enter_left_over can read it later and run the same steps again.
 */
#include "scripts/profile/match_ledger.h"

#include "engine/io/json.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/match_checkpoint.h"

void MatchLedger::enter(MatchSummary& match) const {
    if (match.position_id.empty() || profile.read_only) return;  // nobody played, or for nothing
    match.unsaved = false;
    const ProfileResult paid = profile.record_match(match.outcome, match.match_id, match.hits, match.runs);
    // Joined with |= from here on, so that a later success can't hide an earlier failure.
    match.unsaved |= paid.unsaved;
    if (paid.ok) {
        match.reward = paid.reward;
        match.diamond_reward = paid.diamonds;
    }
    if (match.pitcher_career) {
        match.unsaved |= profile.record_pitcher_game(match.match_id, *match.pitcher_career).unsaved;
    }
    if (const auto result = season.finish_match(match)) match.season_result = result;
    match.unsaved |= match.season_result && !match.season_result->error.empty();
    if (const auto result = career.finish_match(match)) {
        match.career_result = result;
        if (result->promoted) {
            const int64_t promotions = engine::json::whole(engine::json::at(career.data, "promotions"));
            // Paid only after a promotion, from the count of promotions that career.data holds
            // once the match is in it.
            match.career_result->promotion_diamonds = profile.reconcile_economy(promotions).diamonds;
        }
    }
    match.unsaved |= match.career_result && !match.career_result->error.empty();
    if (match.unsaved) return;
    const auto left = MatchCheckpoint::read();
    // The checkpoint may belong to another match, which must keep it.
    if (left && left->match_id == match.match_id) MatchCheckpoint::clear();
}

std::optional<MatchSummary> MatchLedger::enter_left_over() const {
    const auto left = MatchCheckpoint::read();
    if (!left || !left->rules.finished) return {};
    MatchSummary match = left->summary();
    enter(match);
    return match;
}
