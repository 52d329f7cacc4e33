// What a finished match or set-piece situation leaves behind. The match controller fills it in, the player's records
// add their results, the results page shows it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "scripts/referee/pitcher_state.h"

struct SeasonResult {
    std::string error;  // the season could not be saved
    int64_t season = 0;
    int64_t round = 0;  // matches played in the season, this one included
    std::string opponent;
    int64_t our_score = 0, opponent_score = 0;
    int64_t xp = 0;  // earned
    std::string match_id;
    int64_t level = 1;
    bool finished = false;  // the season is complete
};

struct CareerResult {
    std::string error;  // the career could not be saved
    double rating = 0.0;  // 0 to 10, one decimal
    int tier_before = 0;
    bool promoted = false, demoted = false;
    int64_t gained = 0;  // points of the call-up gauge
    int tier = 0;
    int64_t points = 0;    // call-up gauge, 0 to 100
    double average = 0.0;  // of the recent ratings
    std::string status;    // as shown
    bool at_risk = false;
    int64_t promotion_diamonds = 0;
};

struct MatchSummary {
    std::string outcome;   // "win", "loss", "draw"; "practice" of a situation
    std::string practice;  // the situation's id, empty for a match
    std::string match_id;
    std::string position_id;  // of the human
    int64_t our_score = -1, opponent_score = -1;  // -1: no match was played
    std::string score_text;
    int64_t reward = 0, diamond_reward = 0;  // granted by the profile
    bool unsaved = false;  // not all of the player's records have it yet
    int64_t innings = 0;

    // The human's own.
    int64_t hits = 0, home_runs = 0, runs = 0, catches = 0, putouts = 0, plate_appearances = 0;
    double best_exit_speed = 0.0;  // km/h
    std::vector<std::string> highlights;
    std::optional<PitcherStats> pitcher_career;  // of a pitcher, this match included

    // Of a situation.
    bool success = false;
    int64_t allowed_runs = 0;
    double play_seconds = 60.0;
    double contact_margin_ms = -1.0;  // -1: none
    std::string home_outcome;

    std::optional<SeasonResult> season_result;
    std::optional<CareerResult> career_result;
};
