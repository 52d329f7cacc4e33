/*
 * Checks that a saved match comes back unchanged, and that neither saving nor reading lets through
 * a match that cannot go on. The tests start from under_way, which plays pitches through
 * MatchRules and so gets a rules state the engine can reach. From there they read it back, save it
 * with one field spoilt and see what stays on disk, or decode the saved bytes, change a key and
 * write them past the checks of save.
 */
#include "scripts/referee/match_checkpoint.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>

#include "engine/io/files.h"
#include "scripts/profile/demo_profile.h"
#include "support/saved_file.h"

using engine::List;
using engine::Record;
using engine::Value;

namespace {

// A match in its second inning: a run in, a man on first, one ball to the batter.
MatchCheckpoint under_way() {
    MatchCheckpoint match;
    MatchRules rules;
    double clock = 0;
    // The first batter hits a home run, which completes a plate; from then on the pitches are
    // caught swings, so the batters strike out until half_serial reaches 3. The clock grows inside
    // the call, so no two events share a time.
    while (rules.half_serial < 3) {
        rules.begin_pitch();
        if (rules.completed_plates > 0) {
            rules.pitch(PitchCall::swing, true, clock += 1);
        } else if (rules.start_live_ball() > 0) {
            rules.home_run(clock += 1);
        }
        rules.end_play();
    }
    // Five balls: four walk a man to first, the fifth leaves one ball on the next batter.
    for (int balls = 0; balls < 5; ++balls) {
        rules.begin_pitch();
        rules.pitch(PitchCall::ball, true, clock += 1);
        rules.end_play();
    }
    match.rules = rules;
    match.role = "SS";
    match.character = "veteran_catcher";
    match.match_id = "1700000000000000_42";
    match.difficulty = 2;
    match.stamina = 61.5;
    match.age = 512.25;
    match.rng_state = -7'000'000'000'000'000'001;
    match.pitch_count = 44;
    match.completed_frames = 30735;
    match.pitch_release_serial = 45;
    match.user = {.hits = 2, .home_runs = 1, .runs = 1, .catches = 3, .putouts = 2, .plate_appearances = 4,
                  .best_exit_speed = 151.5, .highlights = {"1회  홈런", "2회  호수비"}, .counted_batters = {},
                  .credited_hits = {3, 12}, .credited_runs = {3}};
    match.pitchers[1].start_game(4);
    match.pitchers[1].record_pitch("1", 4);
    match.pitchers[1].record_outcome("9", PlateOutcome::strikeout);
    match.pitcher_hits = {3, 12};
    PitcherRecovery recovery;
    recovery.sync_half(3, true);
    match.pitcher_recovery = recovery.snapshot();
    match.grip_mode = "short";
    match.dugout_return = {{4.5f, 0.0f, -3.25f}, {0.5f, -2.0f, 0.0f}};
    return match;
}

// counted_batters is not among the compared totals. The ASSERT near the end leaves this helper,
// not the calling test; it guards the two dereferences after it.
void expect_same(const MatchCheckpoint& read, const MatchCheckpoint& saved) {
    EXPECT_TRUE(read.rules == saved.rules);
    EXPECT_EQ(read.role, saved.role);
    EXPECT_EQ(read.character, saved.character);
    EXPECT_EQ(read.match_id, saved.match_id);
    EXPECT_EQ(
        std::tie(read.difficulty, read.stamina, read.age, read.rng_state, read.pitch_count, read.completed_frames),
        std::tie(saved.difficulty, saved.stamina, saved.age, saved.rng_state, saved.pitch_count,
                 saved.completed_frames));
    const auto totals = [](const UserTotals& user) {
        return std::tie(user.hits, user.home_runs, user.runs, user.catches, user.putouts, user.plate_appearances,
                        user.best_exit_speed, user.highlights, user.credited_hits, user.credited_runs);
    };
    EXPECT_EQ(totals(read.user), totals(saved.user));
    for (size_t team : {0, 1}) EXPECT_EQ(read.pitchers[team].snapshot(), saved.pitchers[team].snapshot());
    EXPECT_EQ(read.pitcher_hits, saved.pitcher_hits);
    EXPECT_EQ(read.pitcher_recovery, saved.pitcher_recovery);
    EXPECT_EQ(read.pitch_release_serial, saved.pitch_release_serial);
    EXPECT_EQ(read.grip_mode, saved.grip_mode);
    ASSERT_TRUE(read.dugout_return);
    EXPECT_EQ(read.dugout_return->position, saved.dugout_return->position);
    EXPECT_EQ(read.dugout_return->view, saved.dugout_return->view);
}

TEST(MatchCheckpoint, ComesBackAsItWasSaved) {
    TemporaryFolder folder;
    EXPECT_FALSE(MatchCheckpoint::read()) << "a new player";
    const MatchCheckpoint match = under_way();
    ASSERT_TRUE(match.save());
    const std::optional<MatchCheckpoint> read = MatchCheckpoint::read();
    ASSERT_TRUE(read);
    expect_same(*read, match);
    MatchCheckpoint::clear();
    EXPECT_FALSE(MatchCheckpoint::read());
}

TEST(MatchCheckpoint, TellsTheResultOfAMatchThatIsOver) {
    TemporaryFolder folder;
    MatchCheckpoint match = under_way();
    match.role = "P";
    // A finished match may be saved with three outs; one that is still going on is refused with
    // them, as a later test shows.
    match.rules.finished = true;
    match.rules.outs = 3;
    match.rules.winner = MatchScene::TEAM;
    match.rules.score = {2, 5};
    ASSERT_TRUE(match.save());
    const MatchSummary summary = MatchCheckpoint::read()->summary();
    EXPECT_EQ(summary.outcome, "win");
    EXPECT_EQ(summary.match_id, match.match_id);
    // The 5 stands first although it is the second entry of score.
    EXPECT_EQ(summary.score_text, "5 : 2");
    EXPECT_EQ(summary.hits, 2);
    EXPECT_EQ(summary.pitcher_career->strikeouts, 1);
}

TEST(MatchCheckpoint, EveryPlayableCharacterIsKept) {
    TemporaryFolder folder;
    MatchCheckpoint match = under_way();
    for (const std::string_view character : DemoProfile::playable_character_ids()) {
        match.character = character;
        EXPECT_TRUE(match.save()) << character;
    }
}

TEST(MatchCheckpoint, AMatchThatCannotGoOnLeavesTheOldOneAlone) {
    TemporaryFolder folder;
    const MatchCheckpoint match = under_way();
    ASSERT_TRUE(match.save());
    // True where save refuses and the earlier file is still whole. The copy gets role CF first, so
    // a save that wrote over the file would show by its role.
    const auto refused = [&](const std::function<void(MatchCheckpoint&)>& spoil) {
        MatchCheckpoint other = match;
        other.role = "CF";
        spoil(other);
        const bool saved = other.save();
        const auto kept = MatchCheckpoint::read();
        return !saved && kept && kept->role == "SS";
    };
    EXPECT_TRUE(refused([](MatchCheckpoint& it) { it.rules.live = true; }));
    EXPECT_TRUE(refused([](MatchCheckpoint& it) { it.rules.outs = 3; }));
    EXPECT_TRUE(refused([](MatchCheckpoint& it) { it.match_id.clear(); }));
    EXPECT_TRUE(refused([](MatchCheckpoint& it) { it.dugout_return->view.y = NAN; }));
    // Set up last, after the refusals that come from the contents. Here the match is left as it is
    // and the write fails, yet the old file must still be readable.
    const BlockedSave blocked(MatchCheckpoint::path());
    EXPECT_TRUE(refused([](MatchCheckpoint&) {})) << "the disk does not take it";
}

// One key, spoilt, and the whole file is none.
TEST(MatchCheckpoint, WhatCannotBeBelievedReadsAsNone) {
    TemporaryFolder folder;
    ASSERT_TRUE(under_way().save());
    engine::Bytes bytes;
    ASSERT_EQ(engine::files::read(MatchCheckpoint::path(), bytes), engine::Error::ok);
    const std::optional<Value> whole = engine::decode(bytes);
    ASSERT_TRUE(whole && MatchCheckpoint::read());
    const Record& sound = whole->record();
    // Writes straight to the file, past the checks in save, so the refusal tested is that of read.
    const auto write = [](const engine::Bytes& data) { engine::files::write_whole(MatchCheckpoint::path(), data); };

    struct Spoilt {
        std::vector<Record::Key> path;
        Value value;
    };
    // Runners are kept under their numeric id, so the paths below need the id of a man who exists.
    const int64_t batter = sound.at("rules").record().at("active_batter").whole();
    // The values are wrong in type, in range or in what they refer to. A side has nine slots, 0 to
    // 8, so 9 fails in batting_order and in slot; 99 on a base is no runner of this match.
    const std::vector<Spoilt> cases = {
        {{"version"}, 2}, {{"rules"}, 1}, {{"stats"}, List()}, {{"role"}, "DH"}, {{"character"}, "somebody"},
        {{"match_id"}, ""}, {{"grip_mode"}, "middle"}, {{"highlights"}, "1회"}, {{"credited_hits"}, List()},
        {{"pitcher_hits"}, 3}, {{"pitchers"}, List{Record()}}, {{"pitchers"}, List{Record(), Record()}},
        {{"dugout_position"}, 1.0}, {{"dugout_view"}, engine::DVec3(0, INFINITY, 0)},
        {{"rules", "outs"}, 3}, {{"rules", "live"}, true}, {{"rules", "inning"}, 0}, {{"rules", "half"}, 2},
        {{"rules", "score"}, List{1}}, {{"rules", "batting_order"}, List{0, 9}}, {{"rules", "bases"}, List{99, -1, -1}},
        {{"rules", "active_batter"}, 99}, {{"rules", "_third_out"}, 0}, {{"rules", "line_score"}, List{List{1}, 2}},
        {{"rules", "runners", batter, "id"}, 99}, {{"rules", "runners", batter, "slot"}, 9},
        {{"rules", "runners", batter, "missed"}, 0}, {{"rules", "runners", batter, "score_time"}, Value()},
    };
    for (const Spoilt& spoilt : cases) {
        // A fresh copy for each case, so that one value is wrong at a time.
        Value damaged = sound;
        // Walks down the path by pointer, so the assignment after the loop lands in damaged
        // itself. For rules/outs it steps to the rules record, then to outs. A step through
        // something that is no record stops the test before the null is used.
        Value* at = &damaged;
        std::string name;
        for (const Record::Key& key : spoilt.path) {
            if (const std::string* text = std::get_if<std::string>(&key)) name += "/" + *text;
            Record* const part = at->as<Record>();
            ASSERT_TRUE(part) << name;
            at = &(*part)[key];
        }
        *at = spoilt.value;
        write(engine::encode(damaged));
        EXPECT_FALSE(MatchCheckpoint::read()) << name;
    }

    for (const size_t kept : {size_t(0), size_t(1), bytes.size() / 2, bytes.size() - 1}) {
        write(engine::Bytes(bytes.begin(), bytes.begin() + long(kept)));
        EXPECT_FALSE(MatchCheckpoint::read()) << kept << " bytes of " << bytes.size();
    }
    write(engine::encode(Value("a text of somebody else")));
    EXPECT_FALSE(MatchCheckpoint::read());
    // The sound file stands at the front, filled up to one byte more than LARGEST.
    engine::Bytes grown = bytes;
    grown.resize(MatchCheckpoint::LARGEST + 1);
    write(grown);
    EXPECT_FALSE(MatchCheckpoint::read());
    // With the sound bytes back the match reads again, so the refusals came from the contents and
    // not from something an earlier read left behind.
    write(bytes);
    EXPECT_TRUE(MatchCheckpoint::read());
}

// Missing keys are made good where wrong ones are refused: highlights of the wrong type fail in
// the test above, absent highlights pass here.
TEST(MatchCheckpoint, AFileThatLacksKeysGoesOn) {
    TemporaryFolder folder;
    ASSERT_TRUE(under_way().save());
    engine::Bytes bytes;
    engine::files::read(MatchCheckpoint::path(), bytes);
    Record lean = engine::decode(bytes)->record();
    for (const char* key : {"highlights", "pitchers", "pitch_release_serial", "grip_mode", "pitcher_recovery"}) {
        lean.erase(key);
    }
    lean["role"] = "C";
    // This character and the difficulty below are replaced by read, not refused: they come out as
    // catcher and 2.
    lean["character"] = "photo_174_90";
    lean["difficulty"] = 7;
    engine::files::write_whole(MatchCheckpoint::path(), engine::encode(lean));
    const std::optional<MatchCheckpoint> read = MatchCheckpoint::read();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->character, "catcher");
    EXPECT_EQ(read->difficulty, 2);
    // The saved serial was 45 and the pitch count 44, so equality shows that a missing serial is
    // taken from pitch_count.
    EXPECT_EQ(read->pitch_release_serial, read->pitch_count);
}

}  // namespace
