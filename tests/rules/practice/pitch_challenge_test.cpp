/*
 * Plays rounds of ten pitches against PitchChallenge and checks the score of each, the totals and
 * texts of a round, and the best total kept in the settings file. A pitch counts only after
 * start(), and advance() has to follow each record() before the next one counts. A freshly built
 * challenge shows what really reached the file.
 */
#include "scripts/practice/pitch_challenge.h"

#include <gtest/gtest.h>

#include "scripts/platform/settings_store.h"
#include "support/saved_file.h"

// So many centimetres beside the target.
static PitchRecord pitch(const PitchChallenge& challenge, double miss_cm, int bounces = 0) {
    PitchRecord record;
    record.crossed = true;
    // The miss is upwards only and in metres: 20 cm puts the crossing 0.2 above the current
    // target.
    record.crossing = engine::DVec3(challenge.target().x, challenge.target().y + miss_cm / 100.0, 0.0);
    record.bounces = bounces;
    return record;
}

static void throw_ten(PitchChallenge& challenge, double miss_cm, int bounced = 0) {
    challenge.start();
    for (int i = 0; i < 10; ++i) {
        // The comparison gives 1 or 0, so the first `bounced` pitches bounce once each.
        challenge.record(pitch(challenge, miss_cm, i < bounced));
        challenge.advance();
    }
}

TEST(PitchChallenge, Scores_fall_with_the_miss) {
    const TemporaryFolder folder;
    PitchChallenge challenge;
    challenge.record(pitch(challenge, 0));
    EXPECT_TRUE(challenge.results.empty()) << "not started";
    challenge.start();
    challenge.advance();
    EXPECT_EQ(challenge.index, 0) << "nothing thrown";
    struct Case { double miss; int bounces, score; };
    // The score falls by 2.5 a centimetre: 0.5 cm gives 98.75, rounded to 99, and from 40 cm on it
    // stays 0. A bounce scores 0 even on target.
    for (const Case& c : {Case{0.5, 0, 99}, {20, 0, 50}, {40.01, 0, 0}, {90, 0, 0}, {0, 1, 0}}) {
        challenge.record(pitch(challenge, c.miss, c.bounces));
        // A perfect second record for the same pitch would show as 100 if it counted.
        challenge.record(pitch(challenge, 0));
        EXPECT_EQ(challenge.results.back().score, c.score) << c.miss;
        challenge.advance();
    }
    EXPECT_EQ(challenge.results.size(), 5u) << "each pitch counts once";
}

TEST(PitchChallenge, The_best_total_is_kept_beside_other_settings) {
    const TemporaryFolder folder;
    settings_store::update([](engine::SettingsFile& file) { file.set("audio", "volume", 0.5); });
    PitchChallenge challenge;
    throw_ten(challenge, 10, 1);
    EXPECT_TRUE(challenge.finished && !challenge.active);
    EXPECT_EQ(challenge.total_score(), 9 * 75);
    EXPECT_EQ(challenge.summary(), "목표 15cm 이내 9/10   평균 오차 10.0cm\n스트라이크 0   전력 0구   최고 675점");
    EXPECT_EQ(challenge.kind_summary(), "직구 10cm  ·  슬라이더 10cm  ·  커브 10cm  ·  체인지업 10cm");
    EXPECT_EQ(challenge.kind(), 0);
    throw_ten(challenge, 30);
    EXPECT_EQ(PitchChallenge().best, 675);
    EXPECT_EQ(settings_store::read().real("audio", "volume", 0), 0.5);
}

TEST(PitchChallenge, A_best_that_cannot_be_written_lasts_until_the_game_closes) {
    const TemporaryFolder folder;
    PitchChallenge challenge;
    throw_ten(challenge, 30);
    const std::string before = saved_text(settings_store::path());
    {
        const BlockedSave blocked(settings_store::path());
        throw_ten(challenge, 10);
    }
    EXPECT_EQ(challenge.best, 750);
    EXPECT_EQ(saved_text(settings_store::path()), before);
    // This round makes only 250, yet it writes the 750 held in memory since the blocked save.
    throw_ten(challenge, 30);
    EXPECT_EQ(challenge.best, 750);
    EXPECT_EQ(PitchChallenge().best, 750) << "it can be written again";
}
