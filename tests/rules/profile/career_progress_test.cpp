/*
 * Feeds match summaries to a CareerProgress and checks the rating, the climb to the upper tier,
 * the fall back, and what happens to stored files. Tests ask rated() for a summary with a wanted
 * rating and pass it to finish_match(), which updates the career and saves it. Match ids matter
 * throughout, because an id that was already counted is refused.
 */
#include "scripts/profile/career_progress.h"

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "support/saved_file.h"

using engine::Json;
namespace json = engine::json;

class Career : public testing::Test {
protected:
    // A summary that is rated so.
    static MatchSummary rated(double rating) {
        // Searches by trial: it walks through outcomes, hits, runs, catches and plate appearances
        // until CareerProgress::rating() gives the wanted value. The summary's own fields are the
        // loop counters, so the one returned already holds the combination found. If none fits,
        // the test is marked as failed and goes on.
        MatchSummary summary;
        summary.match_id = "m" + std::to_string(next_id++);
        summary.outcome = "loss";
        summary.position_id = "SS";
        summary.our_score = summary.opponent_score = 3;
        // Ratings are compared as whole hundredths, 7.4 as 740, so that floating-point noise
        // cannot hide a match.
        const int64_t hundredths = int64_t(rating * 100 + 0.5);
        for (const char* outcome : {"loss", "draw", "win"}) {
            for (summary.hits = 0; summary.hits <= 4; ++summary.hits) {
                for (summary.runs = 0; summary.runs <= 3; ++summary.runs) {
                    for (summary.catches = 0; summary.catches <= 6; ++summary.catches) {
                        for (summary.plate_appearances = 0; summary.plate_appearances <= 3;
                             summary.plate_appearances += 3) {
                            summary.outcome = outcome;
                            if (int64_t(CareerProgress::rating(summary) * 100 + 0.5) == hundredths) return summary;
                        }
                    }
                }
            }
        }
        ADD_FAILURE() << "no match is rated " << rating;
        return summary;
    }
    // Shared by all tests of the fixture, so each summary gets a new id and is never taken for a
    // repeat.
    static inline int next_id = 0;
    // Declared before career, so it is there before the career is built and outlives it.
    const TemporaryFolder folder;
    CareerProgress career;
};

TEST_F(Career, Ratings) {
    struct Case {
        const char* outcome;
        const char* position;
        int64_t hits, runs, catches, putouts, plates, allowed;
        double rating;
    };
    // The last two draws differ by two catches and by 0.7 before rounding, so a catch is worth
    // 0.35.
    for (const Case& c : {Case{"win", "P", 4, 3, 6, 6, 4, 1, 10.0},
                          {"win", "SS", 0, 0, 0, 0, 0, 0, 6.0},
                          {"loss", "SS", 0, 0, 0, 0, 3, 9, 3.9},
                          {"loss", "C", 0, 0, 0, 0, 0, 6, 4.0},
                          {"loss", "P", 0, 0, 0, 0, 0, 6, 3.5},
                          {"draw", "C", 1, 0, 0, 0, 3, 4, 6.0},
                          {"draw", "SS", 0, 0, 1, 0, 0, 0, 5.7},     // 5.65: halves go up
                          {"draw", "SS", 0, 0, 3, 0, 0, 0, 6.4}}) {  // 6.35
        MatchSummary summary;
        summary.outcome = c.outcome;
        summary.position_id = c.position;
        summary.hits = c.hits, summary.runs = c.runs, summary.catches = c.catches, summary.putouts = c.putouts;
        summary.plate_appearances = c.plates, summary.opponent_score = c.allowed;
        EXPECT_DOUBLE_EQ(CareerProgress::rating(summary), c.rating) << c.outcome << c.position << c.hits << c.catches;
    }
}

TEST_F(Career, A_full_gauge_promotes_and_five_poor_games_send_down) {
    EXPECT_EQ(career.finish_match(rated(7.4))->gained, 30);
    EXPECT_EQ(career.finish_match(rated(6.1))->gained, 24);
    // 30 and 24 points make the 54 percent shown.
    EXPECT_EQ(career.status_line(), "2군 · 콜업 54%");
    career.finish_match(rated(10.0));
    const auto promotion = career.finish_match(rated(5.0));
    EXPECT_TRUE(promotion->promoted);
    EXPECT_EQ(promotion->status, "1군 · 데뷔 전");
    EXPECT_EQ(career.difficulty_offset(), 1);
    EXPECT_EQ(career.data["log"][0]["text"], "1군 콜업 (통산 4경기)");

    // Four poor games are too few to send him down. The line below shows an average of 3.9, so the
    // 5.0 that promoted him is not part of it.
    for (int i = 0; i < 4; ++i) EXPECT_FALSE(career.finish_match(rated(3.9))->demoted);
    EXPECT_TRUE(career.at_risk());
    EXPECT_EQ(career.status_line(), "1군 · 강등 위기 3.9");
    EXPECT_FALSE(career.finish_match(rated(6.9))->demoted) << "4 x 3.9 and 6.9 are 4.5 on average";
    // Only the last five games count, so one 3.9 drops out: 3 x 3.9 + 6.9 is 18.6. Another 3.9
    // would give exactly 4.5 again, which is still enough, so this game must be rated lower.
    MatchSummary poor = rated(3.9);
    poor.position_id = "P";
    poor.opponent_score = 9;
    const auto demotion = career.finish_match(poor);
    EXPECT_TRUE(demotion->demoted);
    // He restarts with 40 points rather than an empty gauge, and the average is cleared.
    EXPECT_EQ(demotion->points, 40);
    EXPECT_EQ(demotion->average, 0.0);
    EXPECT_EQ(career.data["demotions"], 1);
}

TEST_F(Career, Only_finished_matches_count_and_each_once) {
    MatchSummary summary = rated(6.0);
    EXPECT_TRUE(career.finish_match(summary));
    EXPECT_FALSE(career.finish_match(summary));
    // The plus turns each lambda into a plain function pointer, which gives the list one element
    // type.
    for (auto change : {+[](MatchSummary& s) { s.practice = "barehand"; },
                        +[](MatchSummary& s) { s.outcome = "practice"; }, +[](MatchSummary& s) { s.match_id = ""; }}) {
        // A new id each time, so the refusal comes from the change and not from a repeat.
        MatchSummary other = rated(6.0);
        change(other);
        EXPECT_FALSE(career.finish_match(other));
    }
    EXPECT_EQ(career.data["games_total"], 1);
}

TEST_F(Career, Files_are_used_when_sound_and_set_aside_when_not) {
    const auto load = [&](const std::string& text) {
        engine::files::write_whole(career.path, text);
        return career.load_progress();
    };
    // A version written as 1.0 is accepted, and the unknown key has to survive the save made by
    // finish_match().
    ASSERT_TRUE(load(R"({"version":1.0,"tier":1,"later":[1.5]})"));
    EXPECT_EQ(career.finish_match(rated(5.0))->tier, 1) << "missing keys count as new";
    EXPECT_EQ(json::parse(saved_text(career.path)).value()["later"], Json({1.5}));
    for (const char* text :
         {"[]", "{}", "", R"({"version":2})", R"({"version":1,"tier":2})", R"({"version":1,"points":101})",
          R"({"version":1,"recent":[11]})", R"({"version":1,"recent":{}})", R"({"version":1,"log":["x"]})",
          R"({"version":1,"best":"9"})", R"({"version":1,"seen":5})", R"({"version":1,"games_total":-1)"}) {
        EXPECT_FALSE(load(text)) << text;
        EXPECT_EQ(career.last_error, "커리어 기록을 확인할 수 없어 원본을 보존했습니다");
        // A refused file leaves a fresh career in the lower tier, and playing on still saves
        // without an error.
        EXPECT_EQ(career.tier(), 0);
        EXPECT_EQ(career.finish_match(rated(5.0))->error, "");
        EXPECT_EQ(text_set_aside(career.path), text);
    }
}
