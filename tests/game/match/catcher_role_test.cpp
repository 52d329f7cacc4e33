// The user behind the plate of a whole match.
#include "scripts/match/catcher_role.h"

#include <gtest/gtest.h>

#include <deque>

#include "scripts/ball/flat.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/catcher_actions.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;

}  // namespace

TEST(CatcherRole, PlaysOnAfterAThirdStrikeThatHeDropped) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 5;
    match.start_match("C");
    Catching& rig = match.stage.catching;
    ScriptedPlayer player(match, 5, {});
    // At most 20 s for the sign; the assertion below catches a match that has not come to the
    // pitch by then.
    for (int i = 0; i < 1200 && match.phase != MatchPhase::pitch; ++i) {  // he gives the sign
        player.step(STEP);
        match.advance(STEP);
    }
    ASSERT_EQ(match.phase, MatchPhase::pitch);
    match.rules.strikes = 2;
    // Down the middle, and he holds the mitt elsewhere.
    match.controls->mitt_stick({1, -1});
    Batting& batting = match.stage.batting;
    // The ball has to be in the air first, because its release point is the start of the new path.
    for (Patience wait; wait(!match.active_ball->live);) match.advance(STEP);
    const DVec3 from = match.active_ball->state.p;
    // The pitch is replaced by one aimed over the plate, so that it is a strike whatever the
    // pitcher had planned.
    match.active_ball->state =
        pitch_physics::state(from, pitch_physics::aim_velocity(from, {-0.1, 0.8, 0}, 36, 0), 0);
    for (int i = 0; i < 240 && match.phase == MatchPhase::pitch; ++i) {
        // Set again on each step so that the batter does not swing, even if a swing is planned
        // during the flight.
        batting.pitch.swing_at = INFINITY;
        match.advance(STEP);
    }
    ASSERT_EQ(match.phase, MatchPhase::live);
    EXPECT_EQ(rig.phase, Catching::Phase::loose);
    EXPECT_TRUE(match.catcher->ball_to_fetch());
    // The third strike got away from the mitt, so it is no out yet.
    EXPECT_EQ(match.rules.outs, 0);
    bool had_it = false;
    for (int i = 0; i < 60 * 25 && match.phase == MatchPhase::live; ++i) {
        player.step(STEP);
        match.advance(STEP);
        // Once he has had the ball he must not be sent after it again, so had_it stays true even
        // after he has thrown it.
        had_it = had_it || match.field->holds(slots::CATCHER);
        EXPECT_FALSE(had_it && match.catcher->ball_to_fetch());
    }
    EXPECT_TRUE(had_it);
    EXPECT_EQ(match.phase, MatchPhase::between);
}

// Else nobody would ever say what that ball was.
TEST(CatcherRole, HasAPopUpOnTheFlyAlsoWhereHeBendsForIt) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 5;
    match.start_match("C");
    ScriptedPlayer player(match, 5, {});
    // The script plays the user's part up to a live pitch; from there the test acts for him.
    for (Patience wait; wait(match.phase != MatchPhase::pitch || !match.active_ball->live);) {
        player.step(STEP);
        match.advance(STEP);
    }
    Batting& batting = match.stage.batting;
    const DVec3 from(0.2, 0.3, 0.5), up(0, 2.6, 0.1);
    // From 0.3 m at 2.6 m/s the ball rises about 0.34 m, to 0.64, and is back at 0.3 after some
    // 0.53 s: there is little time, and it stays low enough that he must bend.
    batting.ball->launch(from, up);
    batting.phase = Batting::Phase::batted;
    batting.moves_ball = false;
    // Told last, when the ball already flies and batting no longer moves it, so that whoever
    // listens finds the hit complete.
    batting.ball_struck.emit({from, up, 88});
    while (match.phase == MatchPhase::live && match.phase_age < 15) {
        // The button is pressed again on each step until the ball has been touched.
        if (!match.field->play.touched) match.controls->recover();
        match.advance(STEP);
    }
    EXPECT_EQ(match.rules.outs, 1);
    EXPECT_EQ(match.phase, MatchPhase::between);
}

TEST(CatcherRole, APitcherInTroubleMissesWhatHeAsksFor) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    // Plays eight pitches and gives the largest distance between the called and the planned
    // target. Both runs start from the same seed, so the pressure is what sets them apart.
    const auto farthest_off = [&](double pressure) {
        match.seed = 5;
        match.start_match("C");
        ScriptedPlayer player(match, 5, {});
        double farthest = 0;
        MatchPhase before = match.phase;
        for (int pitches = 0; pitches < 8;) {
            // Written anew on each step, so that nothing the match does to it in between can last.
            match.pitcher_book->defending().pressure = pressure;
            player.step(STEP);
            match.advance(STEP);
            // True on the step where the phase turns to pitch, so a pitch that lasts many steps
            // counts once.
            const bool winds_up = match.phase == MatchPhase::pitch && before != MatchPhase::pitch;
            before = match.phase;
            if (!winds_up) continue;
            ++pitches;
            const DVec2 thrown = match.stage.batting.pitcher->planned().target;
            farthest = std::max(farthest, glm::distance(thrown, match.pitchcom->signs.called.target));
        }
        return farthest;
    };
    EXPECT_EQ(farthest_off(0), 0);
    EXPECT_GT(farthest_off(PitcherState::MAX_PRESSURE), 0.1);
}

// Behind a home run he is up, and nobody runs through his eyes.
TEST(CatcherRole, MakesWayForWhoComesHome) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("C");
    match.enter(MatchPhase::award);
    Node3D& other = *match.field->actors[slots::FIRST];
    // The other man starts about 0.32 m away and is not moved himself; within 40 steps, 0.67 s,
    // the catcher's camera has to get more than 0.45 m away from him.
    other.set_world_position(match.catcher->position() + Vec3(0.1f, 0, -0.3f));
    for (int i = 0; i < 40; ++i) match.catcher->advance(STEP);
    EXPECT_GT(flat_distance(match.catcher->camera()->world_position(), other.world_position()), 0.45);
}

namespace {

// The user catches, and a friend's device plays the match.
struct Guest : MatchPartner {
    // The partner is set before the match starts, so that it is there from the first step on.
    explicit Guest(DemoMatch& shown) : match(shown) {
        match.coop = this;
        match.start_match("C");
    }
    ~Guest() override {
        // Taken out before leaving, so that the match does not call a partner who is being
        // destroyed. For the same reason a Guest is declared after its match and goes before it.
        match.coop = nullptr;
        match.leave();
    }
    bool is_host() const override { return false; }
    void new_plate() override {}
    void before_step(double) override {}
    void after_ball(const Vec3&) override {}
    bool set() const override { return true; }
    bool settled() const override { return true; }
    void finish() override {}
    // Kept in order, so that a test can see what would have gone to the friend.
    void event(Event event) override { told.push_back(event); }
    void toggle_pause() override {}
    Wait wait() const override { return {}; }
    void close() override {}

    DemoMatch& match;
    std::vector<Event> told;
};

}  // namespace

TEST(CatcherRole, IsNotPulledBackByWhatAFriendsDeviceSaysLate) {
    constexpr int LATE = 36;  // steps
    BareMatch bare;
    DemoMatch& match = bare.match();
    Guest guest(match);
    ASSERT_EQ(match.mode, UserMode::catching);
    match.enter(MatchPhase::live);
    match.controls->set_move({1, 0});
    // What this device did, oldest first; it is given back late, as if it came from the other one.
    std::deque<CatcherRole::Deeds> there;
    Vec3 before = match.catcher->position();
    for (int step = 0; step < 240; ++step) {
        if (step == 120) match.controls->set_move({0, 0});
        match.advance_replica(STEP);
        there.push_back(match.catcher->deeds());
        there.back().phase = Catching::Phase::loose;
        // Every eighth step brings word, and it is 35 steps old, nearly 0.6 s. During the walk it
        // tells of a place well behind him, and for a while after the stop as well.
        if (there.size() > LATE && step % 8 == 0) match.catcher->follow(there[there.size() - LATE]);
        // 0.13 m in a step is 7.8 m/s, enough for running; a pull back to the old place in one go
        // would show as a jump.
        EXPECT_LT(glm::distance(match.catcher->position(), before), 0.13f) << step;
        before = match.catcher->position();
    }
    EXPECT_GT(glm::length(before), 3);
    // The other one knows better, in the end.
    CatcherRole::Deeds elsewhere = match.catcher->deeds();
    // The same word, 0.8 m aside, comes 30 times in 4 s: a difference that stays has to win over
    // his own place in the end.
    elsewhere.place += Vec3(0.8f, 0, 0);
    for (int step = 0; step < 240; ++step) {
        match.advance_replica(STEP);
        if (step % 8 == 0) match.catcher->follow(elsewhere);
    }
    EXPECT_LT(glm::distance(match.catcher->position(), elsewhere.place), 0.1f);
}

TEST(CatcherRole, WaitsWithACockedArmUntilTheThrowLeavesOnAFriendsDevice) {
    using Phase = Catching::Phase;
    BareMatch bare;
    DemoMatch& match = bare.match();
    Guest guest(match);
    match.enter(MatchPhase::live);
    // The ball is put in his hand on both sides: here in the field's account, and below in the
    // deeds that come from the friend.
    match.field->play.possession = slots::CATCHER;
    const Catching& rig = match.stage.catching;
    CatcherRole::Deeds there = match.catcher->deeds();
    there.phase = Phase::held;
    there.caught = 1;
    match.catcher->follow(there);
    match.advance_replica(STEP);
    EXPECT_EQ(rig.phase, Phase::held);
    match.controls->throw_begin();
    match.advance_replica(STEP);
    match.controls->throw_release();
    // Button down and button up reach the partner once each and in this order.
    EXPECT_EQ(guest.told, (std::vector{MatchPartner::Event::throw_begin, MatchPartner::Event::throw_release}));
    for (int step = 0; step < 120; ++step) {
        // The throw begins there 40 steps later than here, 0.67 s; until then the deeds still say
        // held.
        const int begun = step - 40;  // there
        if (begun >= 0) there.phase = begun * STEP < catcher_actions::RELEASE ? Phase::transfer : Phase::throwing;
        there.throw_sample = std::max(0.0, begun * STEP);
        if (step % 6 == 0) match.catcher->follow(there);
        match.advance_replica(STEP);
        // Late word of a held ball must not undo a throw that has been begun here.
        EXPECT_TRUE(rig.throws()) << step;
        // He may leave the transfer only after the throw there is past the cocked arm; until then
        // he waits.
        EXPECT_TRUE(rig.phase == Phase::transfer || there.throw_sample > catcher_actions::COCK) << step;
    }
    EXPECT_EQ(rig.phase, Phase::throwing);
}
