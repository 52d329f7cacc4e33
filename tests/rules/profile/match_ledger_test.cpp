/*
 * Enters one finished match into three records with their own save files, the profile, the season
 * and the career, and checks that they all end up with it exactly once. Some files are blocked for
 * a while, so a try may leave the match unsaved and a later one must complete it. The match comes
 * from the checkpoint on disk or from a summary handed in directly.
 */
#include "scripts/profile/match_ledger.h"

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/match_checkpoint.h"
#include "support/own_standing.h"
#include "support/saved_file.h"

// A record that cannot be written now gets the match later, the others keep it from the first time, and nobody has it
// twice.
TEST(MatchLedger, AMatchIsEnteredUntilAllHaveIt) {
    const TemporaryFolder folder;
    DemoProfile profile;
    SeasonProgress season;
    CareerProgress career;
    const MatchLedger ledger{profile, season, career};
    ASSERT_TRUE(profile.load_profile() && season.start("팀") && season.bind_match("m", "P"));
    MatchCheckpoint left;
    left.role = "P";
    left.character = "pitcher";
    left.match_id = "m";
    ASSERT_TRUE(left.save());
    EXPECT_FALSE(ledger.enter_left_over()) << "it is not over";
    left.rules.finished = true;
    left.rules.winner = MatchScene::TEAM;
    left.rules.score = {0, 3};
    left.pitchers[MatchScene::TEAM].record_pitch("1", 0);
    ASSERT_TRUE(left.save());

    std::vector<std::unique_ptr<BlockedSave>> blocked;
    // Blocks are lifted from the back: the career can be written from the second try on, the
    // season from the third, and the profile not before the entry after the loop.
    for (const auto& file : {profile.save_path, season.path, career.path}) {
        blocked.push_back(std::make_unique<BlockedSave>(file));
    }
    MatchSummary match;
    while (!blocked.empty()) {
        // The match is taken from the checkpoint again on every try, so the checkpoint has to
        // outlast each incomplete one.
        match = *ledger.enter_left_over();
        EXPECT_TRUE(match.unsaved && MatchCheckpoint::read()) << blocked.size() << " lack it";
        blocked.pop_back();
    }
    ledger.enter(match);
    EXPECT_FALSE(match.unsaved);
    EXPECT_FALSE(MatchCheckpoint::read());
    ledger.enter(match);
    EXPECT_EQ(profile.games, 1);
    EXPECT_EQ(profile.pitcher_career.total_pitches, 1);
    EXPECT_EQ(own_standing(season).w, 1);
    EXPECT_EQ(season.data["round"], 1);
    EXPECT_EQ(career.data["games_total"], 1);
}

TEST(MatchLedger, WhatWasEarnedIsToldAfterALaterTry) {
    const TemporaryFolder folder;
    DemoProfile profile;
    SeasonProgress season;
    CareerProgress career;
    const MatchLedger ledger{profile, season, career};
    ASSERT_TRUE(profile.load_profile());
    // No season was started, and that alone must not keep the match unsaved.
    MatchSummary match{.outcome = "win", .match_id = "m", .position_id = "SS"};
    {
        const BlockedSave blocked(career.path);
        ledger.enter(match);
    }
    EXPECT_TRUE(match.unsaved && match.reward > 0);
    const int64_t reward = match.reward;
    ledger.enter(match);
    EXPECT_FALSE(match.unsaved);
    EXPECT_EQ(match.reward, reward);
    EXPECT_GT(match.career_result->rating, 0);
    // 500 is the gold held before the match; paying on both tries would add the reward twice.
    EXPECT_EQ(profile.gold, 500 + reward);
}
