/*
 * Checks the state a pitcher carries through a game: pressure and its effect on control, the level
 * of his signature pitch, his counts, his card, and saving. Events come in with an id, and an id
 * repeated within one kind of event is refused, so telling an event twice changes nothing.
 * snapshot and restore carry those ids along with the counts.
 */
#include "scripts/referee/pitcher_state.h"

#include <limits>

#include <gtest/gtest.h>

#include "engine/io/record.h"

namespace {

TEST(Pitcher, PressureFollowsWhatHappens) {
    PitcherState pitcher;
    pitcher.start_game(1);
    // Hits in a row add 9, 15 and 21. The walk breaks the row, so the next hit adds 9 again, from
    // 45 to 54. The last hit would make 111 and stops at 100.
    const struct {
        PlateOutcome outcome;
        double pressure;
    } plates[] = {
        {PlateOutcome::hit, 9},       {PlateOutcome::hit, 24},  {PlateOutcome::hit, 45},
        {PlateOutcome::walk, 45},     {PlateOutcome::hit, 54},  {PlateOutcome::hit_by_pitch, 70},
        {PlateOutcome::strikeout, 66}, {PlateOutcome::hit, 75}, {PlateOutcome::hit, 90},
        {PlateOutcome::hit, 100},
    };
    int plate = 0;
    for (const auto& p : plates) {
        EXPECT_TRUE(pitcher.record_outcome(std::to_string(++plate), p.outcome, 0));
        EXPECT_DOUBLE_EQ(pitcher.pressure, p.pressure) << plate;
    }
    EXPECT_FALSE(pitcher.record_outcome("1", PlateOutcome::hit));
    EXPECT_TRUE(pitcher.record_stolen_base("1"));
    pitcher.pressure = 50;
    // Twenty seconds with false as the second argument: the heartbeat settles at 110 for pressure
    // 50 and the pressure stays. Without that argument ten seconds take 4.5 off.
    for (int i = 0; i < 400; ++i) pitcher.advance(0.05, false);
    EXPECT_DOUBLE_EQ(pitcher.heartbeat, 110.0);
    EXPECT_DOUBLE_EQ(pitcher.pressure, 50.0);
    pitcher.advance(10.0);
    EXPECT_DOUBLE_EQ(pitcher.pressure, 45.5);
    pitcher.advance(std::numeric_limits<double>::quiet_NaN());
    EXPECT_DOUBLE_EQ(pitcher.pressure, 45.5);
}

TEST(Pitcher, PressureSpreadsHisPitches) {
    PitcherState pitcher;
    engine::Random random(1);
    EXPECT_EQ(pitcher.launch_modifiers(0, random).extra_error, engine::DVec2(0));
    EXPECT_EQ(random.state(), engine::Random(1).state()) << "no draw without pressure";
    // The spreads are given to four places, which the tolerance allows for.
    const struct {
        double pressure, spread;
    } cases[] = {{25, 0.0146}, {50, 0.0373}, {75, 0.0644}, {100, 0.095}};
    for (const auto& c : cases) {
        pitcher.pressure = c.pressure;
        EXPECT_NEAR(pitcher.control_spread(), c.spread, 0.00006);
    }
}

TEST(Pitcher, TheSignaturePitchGrowsByItsStrikeouts) {
    PitcherState pitcher;
    pitcher.start_game(12);
    for (int i = 0; i < 7; ++i) {
        pitcher.record_pitch("p" + std::to_string(i), 12);
        pitcher.record_outcome("s" + std::to_string(i), PlateOutcome::strikeout);
        // Each strikeout after a pitch of kind 12 raises the level by one; the sixth and seventh
        // leave it at 5.
        EXPECT_EQ(pitcher.signature_level, std::min(i + 1, 5));
    }
    EXPECT_DOUBLE_EQ(pitcher.speed_multiplier(12), 1.03);
    EXPECT_DOUBLE_EQ(pitcher.speed_multiplier(0), 1.0);
    pitcher.start_game(12);
    // This strikeout names kind 3 while the signature is 12, so the level stays where start_game
    // put it.
    pitcher.record_outcome("s", PlateOutcome::strikeout, 3);
    EXPECT_EQ(pitcher.signature_level, 0);
}

TEST(Pitcher, EveryEventCountsOnce) {
    PitcherState pitcher;
    EXPECT_TRUE(pitcher.record_pitch("1", 4));
    EXPECT_FALSE(pitcher.record_pitch("1", 4));
    // A kind must be below KINDS, and an id must have 1 to 200 characters.
    EXPECT_FALSE(pitcher.record_pitch("2", pitch_physics::KINDS));
    EXPECT_FALSE(pitcher.record_pitch("", 1));
    EXPECT_FALSE(pitcher.record_pitch(std::string(201, 'x'), 1));
    EXPECT_TRUE(pitcher.record_pitch(std::string(200, 'x'), 1));
    EXPECT_TRUE(pitcher.record_out("1", 2)) << "another channel";
    EXPECT_FALSE(pitcher.record_out("2", 4));
    // Two runs cannot hold three earned ones.
    EXPECT_FALSE(pitcher.record_runs("1", 2, 3));
    EXPECT_EQ(pitcher.total_pitches, 2);
    EXPECT_EQ(pitcher.outs_recorded, 2);
    EXPECT_FALSE(pitcher.take_back_out("3"));
    EXPECT_TRUE(pitcher.take_back_out("1", 2));
    EXPECT_FALSE(pitcher.take_back_out("1", 2));
    EXPECT_EQ(pitcher.outs_recorded, 0);
}

TEST(Pitcher, TheCardTellsTheCareer) {
    PitcherStats career;
    career.pitch_usage[2] = 30;
    career.outs_recorded = 4;
    career.runs_allowed = career.earned_runs = 1;
    PitcherState pitcher;
    pitcher.start_game(2, career);
    pitcher.record_out("a", 3);
    pitcher.record_runs("a", 2, 1);
    for (int i = 0; i < 10; ++i) pitcher.record_pitch(std::to_string(i), 0);
    PitcherIntro intro = pitcher.intro_data("김투수");
    // Career and game are added: 2 earned runs over 4 + 3 = 7 outs give 2 * 27 / 7 = 7.71, and 7
    // outs are two innings and a third, written 2.1. The 30 pitches of kind 2 are 75 percent of
    // 40.
    EXPECT_EQ(intro.era, "7.71");
    EXPECT_EQ(intro.innings, "2.1");
    EXPECT_EQ(intro.runs_allowed, 3);
    ASSERT_EQ(intro.pitch_mix.size(), 2u);
    EXPECT_EQ(intro.pitch_mix[0].name, "커브");
    EXPECT_DOUBLE_EQ(intro.pitch_mix[0].percent, 75.0);
    // No number of earned runs is given here, which leaves the ERA unknown, and the card shows a
    // dash.
    pitcher.record_runs("b", 1);
    EXPECT_EQ(pitcher.intro_data("").era, "—");
}

TEST(Pitcher, ASavedGameComesBack) {
    PitcherStats career;
    career.pitch_usage[5] = 7;
    PitcherState pitcher, back;
    pitcher.start_game(3, career);
    for (int i = 0; i < 40; ++i) pitcher.record_pitch(std::to_string(i), i % 6);
    pitcher.record_outcome("9", PlateOutcome::hit);
    pitcher.advance(3.0);
    engine::Record saved = pitcher.snapshot();
    ASSERT_TRUE(back.restore(*engine::decode(engine::encode(saved))));
    EXPECT_TRUE(back.snapshot() == saved);
    EXPECT_FALSE(back.record_pitch("3", 0));

    // restore puts these right instead of refusing: the pitches come out as 40, NaN becomes 0, a
    // row of 12 shrinks to the one hit recorded, and level 99 is cut to 5.
    saved["total_pitches"] = 50;
    saved["pressure"] = std::numeric_limits<double>::quiet_NaN();
    saved["consecutive_hits"] = 12;
    saved["signature_level"] = 99;
    ASSERT_TRUE(back.restore(saved));
    EXPECT_EQ(back.total_pitches, 40);
    EXPECT_EQ(back.pressure, 0.0);
    EXPECT_EQ(back.consecutive_hits, 1);
    EXPECT_EQ(back.signature_level, 5);

    const engine::Record before = back.snapshot();
    // One of these is enough to refuse the whole record, and the pitcher must then be left as he
    // was before the call.
    const std::pair<const char*, engine::Value> damages[] = {{"version", 2}, {"events", 3}, {"previous_career", "x"}};
    for (const auto& [key, value] : damages) {
        engine::Record bad = saved;
        bad[key] = value;
        EXPECT_FALSE(back.restore(bad)) << key;
    }
    EXPECT_FALSE(back.restore(engine::Value()));
    EXPECT_TRUE(back.snapshot() == before);
}

}  // namespace
