// Two people in one match, one of them far away: the user pitches, what he gets back is as late as on a real line.
#include "scripts/coop/remote_catcher.h"

#include <gtest/gtest.h>

#include "scripts/ball/bags.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/far_friend.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double STEP = 1.0 / 60;

// The user's team fields, and nobody swings: every pitch is the friend's.
struct Battery {
    explicit Battery(const FarFriend::Habits& habits, int64_t seed = 3) : partner(match, seed, habits) {
        match.seed = seed;
        match.start_match("P");
    }
    ~Battery() { match.leave(); }

    void step(bool pitcher_plays = true) {
        if (match.phase == MatchPhase::ready && match.phase_age == 0) match.rules.balls = match.rules.strikes = 0;
        if (pitcher_plays) pitcher.step(STEP);
        match.stage.batting.pitch.swing_at = INFINITY;
        match.advance(STEP);
    }
    void until(MatchPhase phase) {
        for (Patience wait; wait(match.phase != phase);) step();
    }
    // Somebody has been on that base since before this plate.
    int put_on(int base) {
        const int id = match.rules.start_live_ball();
        for (int next = 1; next <= base; ++next) match.rules.touch_base(id, next, match.age);
        match.rules.end_play();
        match.plate_cycle->new_plate();
        return id;
    }

    BareMatch bare;
    DemoMatch& match = bare.match();
    FarFriend partner;
    ScriptedPlayer pitcher{match, 3, {}};
};

struct Pitches {
    int strikes = 0, caught = 0, dirt = 0, blocked = 0;
};
Pitches pitch(Battery& battery, int count) {
    Pitches all;
    const Catching& rig = battery.match.stage.catching;
    for (int i = 0; i < count; ++i) {
        battery.until(MatchPhase::pitch);
        const int caught = rig.caught, blocked = rig.blocked_count;
        while (battery.match.phase == MatchPhase::pitch) battery.step();
        const bool strike = battery.match.last_call.verdict == Verdict::strike;
        all.strikes += strike;
        all.caught += strike && rig.caught > caught;
        all.dirt += !strike;
        all.blocked += !strike && rig.blocked_count > blocked;
    }
    return all;
}

}  // namespace

TEST(RemoteCatcher, CatchesWhatComesNearHisMittThoughHeSeesItLate) {
    Battery battery({.delay = 0.2});
    const Pitches all = pitch(battery, 60);
    EXPECT_GE(all.strikes, 25);
    EXPECT_GE(all.caught, 0.95 * all.strikes);
}

TEST(RemoteCatcher, BlocksInTheDirtWhenHeWaitsForIt) {
    Battery battery({.delay = 0.3, .calls_dirt = true});
    const Pitches all = pitch(battery, 40);
    EXPECT_GE(all.dirt, 30);
    EXPECT_GE(all.blocked, 0.95 * all.dirt);
}
