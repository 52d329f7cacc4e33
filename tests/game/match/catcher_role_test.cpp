// People behind the plate of a whole match: the user, and a friend whose hands come from afar while the user pitches.
#include "scripts/match/catcher_role.h"

#include <gtest/gtest.h>

#include <deque>

#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_partner.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/scripted_player.h"
#include "scripts/match/throw_control.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;

// What a friend's device sends, some twenty times a second.
struct Record {
    Vec2 move{0.0f}, look{0.0f}, aim{0, 0.72f};
    bool block = false;
    std::optional<PitchSign> sign{};  // that he gives the pitcher
    std::vector<std::pair<int, MatchPartner::Event>> events{};
};

// The friend on the host's side: a second catcher with a throw of his own, fed by the list of records.
struct Friend : MatchPartner {
    explicit Friend(DemoMatch& played) : match(played) {
        hands.rig.show_whole(true);
        match.coop = this;
        match.kind = MatchKind::coop;
    }
    ~Friend() override { match.coop = nullptr; }
    bool is_host() const override { return true; }
    void new_plate() override {
        if (match.user_team_bats()) {
            if (hands.rig.active) hands.stop();
            match.field->take_position(slots::CATCHER, nullptr);
            return;
        }
        hands.begin(match.plate.goes_on);
        match.field->take_position(slots::CATCHER, &hands);
        throwing.take(slots::CATCHER);
    }
    void before_step(double dt) override {
        if (match.user_team_bats()) return;
        for (; !records.empty() && records.front().first <= match.age; records.pop_front())
            take(records.front().second);
        throwing.advance(dt, false);
        hands.advance(dt);
    }
    void take(const Record& record) {
        hands.move_input = record.move;
        hands.set_view({record.look.y, record.look.x, 0});
        hands.rig.aim = record.aim;
        hands.block(record.block);
        PitchSigns& signs = match.pitchcom->signs;
        if (record.sign && match.phase == MatchPhase::ready && !signs.confirmed) {
            signs.choose_kind(record.sign->kind);
            signs.choose_target(record.sign->target);
            signs.confirm_call();
        }
        for (const auto& [id, event] : record.events) {
            if (id <= last_event) continue;  // the same records come twice
            last_event = id;
            if (event == Event::recover) hands.recover();
            if (event == Event::throw_begin) throwing.begin();
            if (event == Event::throw_release) throwing.release();
            if (event == Event::throw_cancel) throwing.cancel();
        }
    }
    void after_ball(const Vec3& ball_before) override { hands.after_ball(ball_before); }
    bool settled() const override { return hands.settled() && !throwing.throw_holding; }
    void finish() override { match.enter(MatchPhase::finished); }
    void event(Event) override {}
    void toggle_pause() override {}
    void close() override {}

    DemoMatch& match;
    CatcherRole hands{*match.field, match.stage.batting, match.stage.catching};
    ThrowControl throwing{*match.field};
    std::deque<std::pair<double, Record>> records;  // by the instant at which they arrive
    int last_event = 0;
};

// What he does on his own device, from what he is shown there.
struct FriendsDevice {
    void look(const DemoMatch& match) {
        const Catching& rig = there.hands.rig;
        Record now;
        if (match.phase == MatchPhase::ready) now.sign = {0, {0.15, 0.8}};
        if (match.phase == MatchPhase::pitch && match.active_ball->live) {
            const double at = rig.body->world_position().z - 0.76;
            const DVec3 point = pitch_physics::crossing_state(match.active_ball->state, at).point;
            now.aim = Vec2(point);
            now.block = point.y < 0.3;
        }
        if (match.phase == MatchPhase::live && match.field->holds(slots::CATCHER)) {
            const ThrowChoice choice = match.field->throws.choose();
            if (choice.base > 0 && choice.receiver != slots::CATCHER) base = choice.base;
            const Vec3 way = Vec3(BAGS[size_t(std::max(base, 1))]) - rig.body->world_position();
            now.look = {float(yaw_of(way.x, way.z)), 0};
            if (base > 0 && match.age > pressed_at + 2) press(MatchPartner::Event::throw_begin, match.age);
            else if (base > 0 && !let_go && match.age > pressed_at + 0.6)
                press(MatchPartner::Event::throw_release, pressed_at);
        } else {
            base = 0;
        }
        now.events = sent;
        for (const double late : {0.05, 0.1}) there.records.push_back({match.age + late, now});
    }
    void press(MatchPartner::Event event, double at) {
        let_go = event == MatchPartner::Event::throw_release;
        pressed_at = at;
        sent.push_back({int(sent.size()) + 1, event});
        ++throws;
    }
    Friend& there;
    std::vector<std::pair<int, MatchPartner::Event>> sent{};
    int base = 0, throws = 0;
    bool let_go = true;
    double pressed_at = -10;
};

}  // namespace

TEST(CatcherRole, PlaysOnAfterAThirdStrikeThatHeDropped) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 5;
    match.start_match("C");
    Catching& rig = match.stage.catching;
    ScriptedPlayer player(match, 5, {});
    for (int i = 0; i < 1200 && match.phase != MatchPhase::pitch; ++i) {  // he gives the sign
        player.step(STEP);
        match.advance(STEP);
    }
    ASSERT_EQ(match.phase, MatchPhase::pitch);
    match.rules.strikes = 2;
    // Down the middle, and he holds the mitt elsewhere.
    match.controls->mitt_stick({1, -1});
    Batting& batting = match.stage.batting;
    for (Patience wait; wait(!match.active_ball->live);) match.advance(STEP);
    const DVec3 from = match.active_ball->state.p;
    match.active_ball->state =
        pitch_physics::state(from, pitch_physics::aim_velocity(from, {-0.1, 0.8, 0}, 36, 0), 0);
    for (int i = 0; i < 240 && match.phase == MatchPhase::pitch; ++i) {
        batting.pitch.swing_at = INFINITY;
        match.advance(STEP);
    }
    ASSERT_EQ(match.phase, MatchPhase::live);
    EXPECT_EQ(rig.phase, Catching::Phase::loose);
    EXPECT_EQ(match.rules.outs, 0);
    bool had_it = false;
    for (int i = 0; i < 60 * 25 && match.phase == MatchPhase::live; ++i) {
        player.step(STEP);
        match.advance(STEP);
        had_it = had_it || match.field->holds(slots::CATCHER);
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
    for (Patience wait; wait(match.phase != MatchPhase::pitch || !match.active_ball->live);) {
        player.step(STEP);
        match.advance(STEP);
    }
    Batting& batting = match.stage.batting;
    const DVec3 from(0.2, 0.3, 0.5), up(0, 2.6, 0.1);
    batting.ball->launch(from, up);
    batting.phase = Batting::Phase::batted;
    batting.moves_ball = false;
    batting.ball_struck.emit({from, up, 88});
    while (match.phase == MatchPhase::live && match.phase_age < 15) {
        if (!match.field->play.touched) match.controls->recover();
        match.advance(STEP);
    }
    EXPECT_EQ(match.rules.outs, 1);
    EXPECT_EQ(match.phase, MatchPhase::between);
}

TEST(CatcherRole, CatchesForAFriendWhoPitches) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 11;
    match.start_match("P");
    Friend partner(match);
    partner.new_plate();
    FriendsDevice device{partner};
    ScriptedPlayer player(match, 11, {});
    const Catching& rig = match.stage.catching;
    int pitches = 0;
    bool threw = false;
    MatchPhase before = match.phase;
    for (int step = 0; pitches < 15 && match.age < 600; ++step) {
        if (step % 3 == 0 && !match.user_team_bats()) device.look(match);
        player.step(STEP);
        match.advance(STEP);
        // The first ball in play is put into his mitt: he throws it to a base.
        const bool runs = match.phase == MatchPhase::live && !match.user_team_bats() && match.phase_age > 0.4;
        if (runs && match.batted() && match.field->play.possession < 0 && !match.field->play.touched && !threw)
            match.field->receive(slots::CATCHER, match.field->in_flight());
        threw = threw || match.field->play.last_thrower == slots::CATCHER;
        pitches += !match.user_team_bats() && match.phase == MatchPhase::pitch && before != match.phase;
        before = match.phase;
        ASSERT_TRUE(is_finite(rig.body->world_position()));
    }
    EXPECT_EQ(pitches, 15);
    EXPECT_GE(rig.caught, 4);  // the others were hit
    EXPECT_LE(rig.missed, 1);
    EXPECT_TRUE(threw);
}
