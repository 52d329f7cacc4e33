/*
 * Checks the book kept for the pitchers and what is made of it: the figures, the pulses of a
 * strikeout and the text on the park's board. Most tests call the rules directly, in the order
 * begin_pitch(), pitch(), end_play(), and then read the state that the logged events left behind.
 * One plays a whole match instead and compares the book with the tally and the events.
 */
#include "scripts/match/pitcher_book.h"

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/ui/label3d.h"
#include "scripts/platform/haptics.h"
#include "support/bare_match.h"

using namespace engine;

namespace {

// bare is declared before match, because members are set up in that order and match refers into
// it.
struct Book : testing::Test {
    BareMatch bare;
    DemoMatch& match = bare.match();
    void begin(const char* role = "") {
        match.seed = 2;
        match.start_match(role);
    }
    PitcherState& pitcher() { return match.pitcher_book->defending(); }
    // Moves the match's age on by 0.1 s and returns it, so each ruling has a later time than the
    // one before.
    double tick() { return match.age += 0.1; }
};

TEST_F(Book, WritesDownWhatTheRefereeLogs) {
    begin();
    match.rules.begin_pitch();
    match.rules.pitch(PitchCall::strike, true, tick());
    match.rules.end_play();
    // With the called strike above, these two make three: one strikeout and the first out.
    for (int strikes = 0; strikes < 2; ++strikes) {
        match.rules.begin_pitch();
        match.rules.pitch(PitchCall::swing, true, tick());
        match.rules.end_play();
    }
    EXPECT_EQ(pitcher().strikeouts, 1);
    EXPECT_EQ(pitcher().outs_recorded, 1);
    for (int men = 0; men < 2; ++men) {
        // Each man needs a plate of his own. Four balls walk him, and after two men first and
        // second are taken with one out, as an infield fly requires.
        match.rules.begin_plate();
        for (int balls = 0; balls < 4; ++balls) {
            match.rules.begin_pitch();
            match.rules.pitch(PitchCall::ball, true, tick());
            match.rules.end_play();
        }
    }
    EXPECT_EQ(pitcher().walks, 2);

    // An infield fly is an out until it drifts foul.
    match.rules.begin_pitch();
    match.rules.start_live_ball();
    ASSERT_TRUE(match.rules.declare_infield_fly(tick()));
    EXPECT_EQ(pitcher().outs_recorded, 2);
    // The foul takes back the out just written down, so the book falls from 2 to 1.
    match.rules.foul_ball(tick());
    EXPECT_EQ(pitcher().outs_recorded, 1);
}

// Three pulses, unless the match is paused meanwhile.
TEST_F(Book, AStrikeoutIsFeltOnAPhone) {
    int pulses = 0;
    device().build = Device::Build::android;
    // Counts pulses instead of shaking a phone, and reports success each time.
    device().vibrate = [&](const Device::Pulse&) { return ++pulses > 0; };
    haptics::set_enabled(true);
    begin();
    const auto strike_out = [&] {
        match.rules.begin_plate();
        for (int strikes = 0; strikes < 3; ++strikes) {
            // Checked before each of the three pitches, so neither of the first two strikes may be
            // felt. It also requires the counter to be zero when strike_out() is called.
            EXPECT_EQ(pulses, 0);
            match.rules.begin_pitch();
            match.rules.pitch(PitchCall::swing, true, tick());
            match.rules.end_play();
        }
    };
    strike_out();
    for (int frame = 0; frame < 60; ++frame) match.frame_step(1.0 / 60);
    // Reads the three pulses and clears the counter in one go, ready for the second strikeout.
    EXPECT_EQ(std::exchange(pulses, 0), 3);
    strike_out();
    // Pausing and going on at once drops the pulses still due: after a further second of frames
    // only one has been felt.
    match.toggle_pause();
    match.toggle_pause();
    for (int frame = 0; frame < 60; ++frame) match.frame_step(1.0 / 60);
    EXPECT_EQ(pulses, 1);
    // The device is shared by the whole program, so the phone and its counter must not outlive
    // this test; the callback refers to a local variable.
    device() = {};
}

TEST_F(Book, CountsWhatAWholeMatchBrought) {
    match_run::Order order{.seed = 5};
    const match_run::Report report = bare.play(order);
    const std::array<PitcherState, 2>& states = match.pitcher_book->states;
    EXPECT_EQ(states[0].total_pitches + states[1].total_pitches, report.tally.pitches);
    EXPECT_EQ(states[0].strikeouts + states[1].strikeouts, report.tally.strikeouts);
    EXPECT_EQ(states[0].walks + states[1].walks, report.tally.walks);
    // Runs count against the other side's pitcher: what team 0 scores stands with states[1].
    for (const size_t team : {0, 1}) EXPECT_EQ(states[1 - team].runs_allowed, match.rules.score[team]);
    int outs = 0;
    for (const RulesEvent& event : match.rules.events)
        outs += event.event == Ruling::out && !event.out.fourth_out_appeal;
    EXPECT_EQ(states[0].outs_recorded + states[1].outs_recorded, outs);
}

TEST_F(Book, TheParksBoardShowsTheScore) {
    // The board has to hang in the park before the match begins, since begin() is what gives it
    // the MatchScoreboard label.
    Node& board = match.parent()->find("Bounds")->make<Node3D>("PracticeScoreboard");
    begin();
    const auto* text = dynamic_cast<Label3D*>(board.find("MatchScoreboard"));
    ASSERT_TRUE(text);
    match.rules.begin_pitch();
    match.rules.pitch(PitchCall::ball, true, tick());
    // The ball is on the board at once, before end_play(). The pitch count stays at 0, because a
    // ruling alone does not raise it.
    EXPECT_EQ(text->text(), "1회 초\nAWAY  0     HOME  0\nB 1    S 0    O 0\n투구수  0");
    match.rules.end_play();

    // What was thrown stands there once it is over, though somebody leaves his base meanwhile.
    const int runner = match.rules.start_live_ball();
    match.rules.touch_base(runner, 1, tick());
    match.rules.end_play();
    match.rules.begin_plate();
    match.rules.begin_pitch();
    match.pitcher_book->last_pitch = "직구  142 km/h";
    // Leaving a base is logged as an event too, but it must not bring up the text of a pitch that
    // has no ruling yet. The call on the next line but one does.
    ASSERT_TRUE(match.rules.leave_base(runner, tick()));
    EXPECT_TRUE(text->text().ends_with("투구수  0"));
    match.rules.pitch(PitchCall::strike, true, tick());
    EXPECT_TRUE(text->text().ends_with("\n직구  142 km/h"));
    match.leave();
    EXPECT_FALSE(dynamic_cast<Node3D*>(board.find("LiveBoardFace"))->visible);
}

}  // namespace
