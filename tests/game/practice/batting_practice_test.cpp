// Batting practice as it is played: pitch after pitch, every one comes to an end, and what was hit is judged.
#include "scripts/practice/batting_practice.h"

#include <map>

#include "scripts/practice/batting_hud.h"
#include "scripts/practice/batting_practice_hud.h"
#include "support/practice_park.h"

using namespace engine;
using Phase = Batting::Phase;

namespace {

struct BattingPark : PracticePark {
    void SetUp() override {
        ASSERT_TRUE(stadium->runtime_ready);
        practice = enter<BattingPractice>(Kind::batting);
    }
    // s before the ball is there at which he swings; none: he lets it pass.
    void pitch(std::optional<double> early) {
        ASSERT_TRUE(practice->next_pitch());
        for (int left = 1200; left > 0 && !practice->rig.can_choose(); --left) {
            const Batting& rig = practice->rig;
            if (early && rig.phase == Phase::incoming && rig.clock > rig.pitch.arrival_clock - *early)
                practice->rig.swing();
            step();
        }
        ASSERT_TRUE(practice->rig.can_choose()) << "the play never ends: " << practice->result;
    }
    BattingPractice* practice = nullptr;
};

}  // namespace

TEST_F(BattingPark, EveryPitchIsJudgedAndNothingHangs) {
    std::map<std::string, int> results;
    Random random(7);
    practice->practice_center = false;
    const char* many = std::getenv("PITCHES");
    for (int i = 0; i < (many ? std::atoi(many) : 40); ++i) {
        practice->kind_select = i % 3 ? BattingPractice::MIXED_KIND : 0;
        practice->game_pace = i % 2;
        if (i % 8 == 7) pitch({});
        else pitch(0.13 + random.normal(0, 0.03));
        ++results[practice->result];
    }
    for (const auto& [name, count] : results) RecordProperty("result_" + name, count);
    EXPECT_GT(results["안타"], 2);
    EXPECT_GT(results["아웃"], 2);
    EXPECT_GT(results["파울"], 0);
    EXPECT_GT(results["스트라이크"] + results["볼"], 0);
    EXPECT_EQ(results["타구"] + results["땅볼"] + results["뜬공"] + results["라인드라이브"], 0) << "left open";
    EXPECT_EQ(practice->hits, results["안타"] + results["홈런"]);
    EXPECT_EQ(practice->outs, results["아웃"]);
    if (many)
        for (const auto& [name, count] : results) std::printf("%s %d\n", name.c_str(), count);
}

TEST_F(BattingPark, FingerMouseAndKeysPlayAPitch) {
    auto& screen = *practice->find_first<BattingPracticeHud>();
    auto& bat = *practice->find_first<BattingHud>();
    const std::pair<std::function<void(bool)>, std::function<void(bool)>> hands[] = {
        {[&](bool down) { touch(0, *screen.next, down); }, [&](bool down) { touch(0, *bat.swing, down); }},
        {[&](bool down) { click(*screen.next, down); }, [&](bool down) { click(*bat.swing, down); }},
        {[&](bool down) { key(Key::enter, down); }, [&](bool down) { key(Key::space, down); }}};
    for (const auto& [next, swing] : hands) {
        const int total = practice->total;
        next(true);
        next(false);
        EXPECT_EQ(practice->total, total + 1);
        while (practice->rig.phase != Phase::incoming) step();
        swing(true);
        swing(false);
        EXPECT_TRUE(practice->rig.stroke.swung);
        for (int left = 1200; left > 0 && !practice->rig.can_choose(); --left) step();
        step(2);
    }
    key(Key::escape);
    EXPECT_FALSE(practice->active());
}
