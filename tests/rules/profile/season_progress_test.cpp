/*
 * Runs a season of six clubs and ten rounds through its whole life: start, bind a match, finish
 * it, read the standings, start the next. A match has to be bound before it can be finished, and
 * finishing it plays the round's other two matches and moves the round on. Practice challenges are
 * recorded beside this. The last tests check that a failed save leaves the data as it was, and
 * that a file breaking the season's rules is set aside and not loaded.
 */
#include "scripts/profile/season_progress.h"

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "support/own_standing.h"
#include "support/saved_file.h"

using engine::Json;
namespace json = engine::json;

class Season : public testing::Test {
protected:
    MatchSummary match(const std::string& id, int64_t ours, int64_t theirs) {
        MatchSummary summary;
        summary.outcome = ours > theirs ? "win" : ours < theirs ? "loss" : "draw";
        summary.match_id = id;
        summary.our_score = ours;
        summary.opponent_score = theirs;
        return summary;
    }
    // Our score runs 0, 1, 2 against 1, giving a loss, a draw and a win in turn. The id is built
    // from the current round, so no two matches of a season share one.
    void play(int rounds) {
        for (int i = 0; i < rounds; ++i) {
            const std::string id = "m" + std::to_string(json::whole(season.data["round"]));
            ASSERT_TRUE(season.bind_match(id, "C"));
            ASSERT_TRUE(season.finish_match(match(id, i % 3, 1)));
        }
    }
    // Declared before the season so that the folder is there when the season is built and outlives
    // it.
    const TemporaryFolder folder;
    SeasonProgress season;
};

TEST_F(Season, Every_club_meets_every_other_at_home_and_away) {
    ASSERT_TRUE(season.load_progress());
    EXPECT_FALSE(season.has_season());
    EXPECT_EQ(season.opponent(), "시즌 종료");
    // All three arguments break a limit: the name is cut to twelve characters, counted as letters
    // and not as UTF-8 bytes, DH becomes SS, and 120 becomes 99.
    ASSERT_TRUE(season.start("이름이 열두 글자보다 긴 팀", "DH", 120));
    EXPECT_EQ(season.team_name(0), "이름이 열두 글자보다 ");
    EXPECT_EQ(season.data["role"], "SS");
    EXPECT_EQ(season.data["number"], 99);
    EXPECT_EQ(season.data["seed"], 94598);
    // A row is a round of three home and away pairs. Rows 5 to 9 repeat rows 0 to 4 with the sides
    // swapped, as {0, 5, ...} and {5, 0, ...}, and club 0 is the player's.
    static constexpr int EXPECTED[10][6] = {
        {0, 5, 1, 4, 2, 3}, {4, 0, 3, 5, 2, 1}, {0, 3, 4, 2, 5, 1}, {2, 0, 1, 3, 5, 4}, {0, 1, 2, 5, 3, 4},
        {5, 0, 4, 1, 3, 2}, {0, 4, 5, 3, 1, 2}, {3, 0, 2, 4, 1, 5}, {0, 2, 3, 1, 4, 5}, {1, 0, 5, 2, 4, 3}};
    for (int i = 0; i < 30; ++i) {
        const Json& fixture = season.data["fixtures"][size_t(i)];
        EXPECT_EQ(fixture["round"], i / 3);
        // Match 4 is the second of round 1: row 1, columns 2 and 3, so club 3 receives club 5.
        EXPECT_EQ(fixture["home"], EXPECTED[i / 3][i % 3 * 2]) << i;
        EXPECT_EQ(fixture["away"], EXPECTED[i / 3][i % 3 * 2 + 1]) << i;
    }
    EXPECT_EQ(season.opponent(), "춘천 베어스");
    EXPECT_FALSE(season.start("x"));
    EXPECT_EQ(season.last_error, "진행 중인 시즌을 먼저 마쳐 주세요");
}

TEST_F(Season, A_match_is_recorded_once) {
    season.start("팀");
    MatchSummary summary = match("m", 3, 1);
    summary.hits = 9;
    summary.catches = 2;
    // A negative count must enter the totals as 0.
    summary.putouts = -4;
    EXPECT_FALSE(season.finish_match(summary)) << "not bound";
    ASSERT_TRUE(season.bind_match("m", "CF"));
    EXPECT_FALSE(season.bind_match("m", "DH"));
    EXPECT_TRUE(season.owns_match("m") && !season.owns_match(""));
    summary.our_score = -1;
    EXPECT_FALSE(season.finish_match(summary)) << "without a score";
    summary.our_score = 3;
    const auto result = season.finish_match(summary);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->xp, 35 + 48 + 10 + 20);
    EXPECT_EQ(result->round, 1);
    EXPECT_EQ(season.data["totals"]["hits"], 9);
    EXPECT_EQ(season.data["totals"]["putouts"], 0);
    // The match is no longer pending, so a second finish is refused and the win's three points are
    // counted once.
    EXPECT_FALSE(season.finish_match(summary));
    EXPECT_EQ(own_standing(season).points, 3);
}

TEST_F(Season, Other_matches_end_the_same_whatever_the_player_does) {
    season.start("팀");
    // Plays the round with the given score, copies the two matches without the player's club, then
    // puts the season back. Both calls thus start from the same state, and a loss by 0:2 and a win
    // by 9:2 must leave the same results.
    const auto others = [&](int64_t ours) {
        const Json before = season.data;
        season.bind_match("m", "P");
        season.finish_match(match("m", ours, 2));
        const Json scores = {season.data["fixtures"][1], season.data["fixtures"][2]};
        season.data = before;
        return scores;
    };
    EXPECT_EQ(others(0), others(9));
}

TEST_F(Season, Ten_rounds_end_it_and_the_next_keeps_what_was_earned) {
    season.start("팀");
    play(10);  // a loss, a draw and a win in turn, here and away
    EXPECT_TRUE(season.complete());
    const SeasonProgress::Standing own = own_standing(season);
    // Ten matches with scores 0, 1, 2 in turn: four losses, three draws and three wins. Runs are 3
    // * (0 + 1 + 2) + 0 = 9, against one conceded in each match.
    EXPECT_EQ(std::tuple(own.w, own.d, own.l, own.runs, own.against), std::tuple(3, 3, 4, 9, 10));
    EXPECT_FALSE(season.bind_match("late", "P"));
    int64_t points = 0, runs = 0, against = 0;
    for (const auto& row : season.standings()) {
        EXPECT_EQ(row.w + row.d + row.l, 10) << row.team;
        // Adds up the gap between the points due, three for a win and one for a draw, and the
        // points shown.
        points += row.w * 3 + row.d - row.points;
        runs += row.runs;
        against += row.against;
    }
    EXPECT_EQ(points, 0);
    // A run scored by one club is conceded by another, so over the whole table the sums must
    // match.
    EXPECT_EQ(runs, against);
    const Json xp = season.data["xp"];
    ASSERT_TRUE(season.start("새 팀"));
    EXPECT_EQ(season.data["season"], 2);
    EXPECT_EQ(season.data["xp"], xp);
    EXPECT_EQ(season.data["history"].size(), 10u);
    EXPECT_EQ(season.data["totals"]["games"], 10);
}

TEST_F(Season, Challenges_earn_stars_by_time) {
    MatchSummary summary;
    summary.practice = "barehand";
    struct Case { bool success; double seconds; int best; double best_time; };
    // The rows build on one another in the same record. Five seconds is still two stars and 4.9 is
    // three. A failure counts as an attempt but leaves no time, and a slower success later lowers
    // neither the stars nor the best time.
    for (const Case& c : {Case{false, 1.0, 0, 0.0},
                          {true, 9.0, 1, 9.0},
                          {true, 5.0, 2, 5.0},
                          {true, 4.9, 3, 4.9},
                          {true, 20.0, 3, 4.9}}) {
        summary.success = c.success;
        summary.play_seconds = c.seconds;
        ASSERT_TRUE(season.record_challenge(summary));
        const Json& record = season.data["records"]["barehand"];
        EXPECT_EQ(record["best"], c.best) << c.seconds;
        EXPECT_EQ(record["best_time"], c.best_time) << c.seconds;
    }
    EXPECT_EQ(season.data["records"]["barehand"]["attempts"], 5);
    EXPECT_EQ(season.data["records"]["barehand"]["wins"], 4);
    summary.practice = "";
    EXPECT_FALSE(season.record_challenge(summary));
}

TEST_F(Season, A_failed_save_changes_nothing) {
    season.start("팀");
    season.bind_match("m", "P");
    const Json before = season.data;
    const BlockedSave blocked(season.path);
    const auto result = season.finish_match(match("m", 1, 0));
    // A match that is refused gives no result at all, while a failed save gives one that carries
    // the error. The pending match must survive, so that finishing can be tried again.
    EXPECT_EQ(result->error, "기록 저장 공간을 확인해 주세요");
    EXPECT_EQ(season.data, before);
}

TEST_F(Season, A_file_that_cannot_be_true_is_set_aside) {
    season.start("팀");
    play(2);
    // Leaves a pending match in the data, so that its fields can be damaged too.
    season.bind_match("m", "P");
    const Json sound = season.data;
    const auto load = [&](const std::string& text) {
        engine::files::write_whole(season.path, text);
        return season.load_progress();
    };
    Json newer = sound;
    newer["from_later"] = {{"kept", 1.0}};
    newer["round"] = 2.0;
    ASSERT_TRUE(load(json::write(newer))) << "whole reals and unknown keys";
    // Binding saves the season again, which shows that the unknown key is written back and not
    // merely tolerated on loading.
    ASSERT_TRUE(season.bind_match("n", "P"));
    EXPECT_EQ(json::parse(saved_text(season.path)).value()["from_later"], newer["from_later"]);

    // Each entry breaks one rule of a season with two rounds played. Some clash only with other
    // fields: round 1 disagrees with the matches played, home 1 in fixture 0 makes club 1 play
    // twice in that round, and away 4 in fixture 29 makes club 4 meet itself. Others leave their
    // range, such as club 6, four stars, or two wins in one attempt.
    const std::pair<const char*, Json> damages[] = {
        {"/version", 2},
        {"/version", "1"},
        {"/season", 0},
        {"/round", 11},
        {"/round", 1},
        {"/round", 2.5},
        {"/role", "DH"},
        {"/xp", -1},
        {"/xp", true},
        {"/team", nullptr},
        {"/fixtures", Json::array()},
        {"/fixtures", Json::object()},
        {"/fixtures/0", 5},
        {"/fixtures/0/played", false},
        {"/fixtures/6/played", true},
        {"/fixtures/0/home", 1},
        {"/fixtures/0/home", 6},
        {"/fixtures/29/away", 4},
        {"/fixtures/3/home_score", -1},
        {"/pending/round", 1},
        {"/pending/match_id", ""},
        {"/pending/season", 2},
        {"/history/0/xp", "x"},
        {"/history/0", Json::array()},
        {"/totals/hits", nullptr},
        {"/totals", 1},
        {"/records", Json::array()},
        {"/records", {{"x", {{"attempts", 1}, {"wins", 1}, {"best", 4}, {"best_time", 1}}}}},
        {"/records", {{"x", {{"attempts", 1}, {"wins", 2}, {"best", 3}, {"best_time", 1}}}}}};
    for (const auto& [place, value] : damages) {
        // Starting from the sound season each time keeps the damages from hiding one another.
        Json damaged = sound;
        damaged[Json::json_pointer(place)] = value;
        const std::string text = json::write(damaged);
        EXPECT_FALSE(load(text)) << place << value;
        EXPECT_EQ(text_set_aside(season.path), text);
    }
    for (const std::string& text : {std::string("[]"), std::string(), json::write(sound).substr(0, 900),
                                    std::string(2'000'001, ' ')}) {
        EXPECT_FALSE(load(text));
        EXPECT_EQ(season.last_error, "선수 생활 기록을 확인할 수 없어 원본을 보존했습니다");
        // The object still held a season before this load, and a failed load must not leave it in
        // play.
        EXPECT_EQ(season.opponent(), "시즌 종료");
        EXPECT_TRUE(season.start("x")) << "and another begins";
        // The new season was saved under the same path, and the copy set aside must still be the
        // rejected text.
        EXPECT_EQ(text_set_aside(season.path), text);
    }
}
